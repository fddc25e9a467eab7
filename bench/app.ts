import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ServerType, serve } from '@hono/node-server'
import { type Browser, type Page, chromium } from '@playwright/test'
import vue from '@vitejs/plugin-vue'
import { Hono } from 'hono'
import { serveStatic } from '@hono/node-server/serve-static'
import { compress } from 'hono/compress'
import { build } from 'vite'
import { findBrowser } from '../scripts/browser.mjs'
import { createTestBooks } from '../service/sampleData'
import { createServer } from '../service/server'
import type { Measurement } from './measurements'

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** Measures in a browser how soon pages can be used and how much code they load. */
export async function measureApp(runs: number, rows: number): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  await build({
    configFile: false,
    root: new URL('./baseline', import.meta.url).pathname,
    logLevel: 'warn',
    plugins: [vue()],
    build: { outDir: folder, emptyOutDir: true },
  })
  const today = new Date().toISOString().slice(0, 10)
  const app = await listen(
    createServer(createTestBooks(today), { today, files: folder, dist: process.env.DIST }),
  )
  const baseline = await listen(new Hono().use(compress()).use(serveStatic({ root: folder })))
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    return await measure(browser, app.address, baseline.address, runs, rows)
  } finally {
    await browser.close()
    app.server.close()
    baseline.server.close()
    rmSync(folder, { recursive: true })
  }
}

async function measure(
  browser: Browser,
  app: string,
  baseline: string,
  runs: number,
  rows: number,
): Promise<Measurement[]> {
  const session = await signIn(browser, app)
  const empty: Opening = { address: baseline, selector: 'button' }
  const form: Opening = { address: app, selector: '[data-page=login] button[type=submit]' }
  const home: Opening = {
    address: `${app}/pages/index/index`,
    selector: '[data-page=index] section[aria-label=常用功能] button',
    session,
  }
  // The pages take turns, so that other load on the machine affects all three alike.
  const times: Record<'empty' | 'form' | 'home', number[]> = { empty: [], form: [], home: [] }
  let sizes = { empty: 0, form: 0, home: 0 }
  for (let run = 0; run <= runs; run++) {
    const [a, b, c] = [await open(browser, empty), await open(browser, form), await open(browser, home)]
    sizes = { empty: a.size, form: b.size, home: c.size }
    if (!run) continue // the first run fills caches
    times.empty.push(a.time)
    times.form.push(b.time)
    times.home.push(c.time)
  }
  const baselineTime = median(times.empty)
  const list = await scrollBills(browser, app, session, rows)
  return [
    { name: 'empty page of the same libraries', value: baselineTime, unit: 'ms' },
    { name: 'to a usable sign-in form', value: median(times.form), unit: 'ms', target: 1.5 * baselineTime },
    { name: 'to a usable home tab', value: median(times.home), unit: 'ms' },
    { name: 'code of the empty page, compressed', value: sizes.empty / 1024, unit: 'KB' },
    { name: 'code before the sign-in form, compressed', value: sizes.form / 1024, unit: 'KB', target: 150 },
    { name: 'code before the home tab, compressed', value: sizes.home / 1024, unit: 'KB' },
    {
      name: 'opening a page',
      value: await openSettings(browser, app, session, runs),
      unit: 'ms',
      target: 100,
    },
    { name: `longest frame, scrolling ${rows} rows`, value: list.frame, unit: 'ms', target: 50 },
    { name: `memory with ${rows} rows`, value: list.memory, unit: 'MB' },
  ]
}

interface Opening {
  address: string
  /** Selector of an element that is there once the page can be used. */
  selector: string
  /** The user that the app has stored. Without one, no user is signed in. */
  session?: string
}

/**
 * Opens a page with an empty cache. Returns the time until it can be used, in ms, and the size of the code loaded by then.
 */
async function open(browser: Browser, { address, selector, session }: Opening) {
  const page = await newPage(browser, session)
  await page.goto(address, { waitUntil: 'commit' })
  const result = await page.evaluate(async (selector) => {
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    const time = performance.now()
    const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const code = files.filter(({ name }) => /\.(js|css)$/.test(new URL(name).pathname))
    return { time, size: code.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) }
  }, selector)
  await page.context().close()
  return result
}

/** Returns how long a page takes to open after a tap, when its code is loaded already. */
async function openSettings(browser: Browser, app: string, session: string, runs: number) {
  const page = await newPage(browser, session)
  await page.goto(`${app}/pages/me/me`)
  const times: number[] = []
  for (let run = 0; run <= runs; run++) {
    await page.locator('[data-page=me] button[title=设置中心]').waitFor()
    const time = await page.evaluate(async () => {
      const start = performance.now()
      document.querySelector<HTMLElement>('[data-page=me] button[title=设置中心]')!.click()
      while (!document.querySelector('[data-page=me_center] .van-cell'))
        await new Promise(requestAnimationFrame)
      return performance.now() - start
    })
    if (run) times.push(time)
    await page.locator('[data-page=me_center] .bar-back').click()
  }
  await page.context().close()
  return median(times)
}

/** Scrolls through a list of income bills. Returns its longest frame, in ms, and the memory in use afterwards, in MB. */
async function scrollBills(browser: Browser, app: string, session: string, count: number) {
  const page = await newPage(browser, session)
  await page.route('**/FinanceService.ashx', async (route) => {
    const fields = new URLSearchParams(route.request().postData() ?? '')
    if (fields.get('action') !== 'GetIncomeList') return route.continue()
    const from = (Number(fields.get('pageIndex')) - 1) * 20
    const IncomeList = Array.from({ length: 20 }, (_, place) => bill(from + place + 1))
    await route.fulfill({ json: { ReturnValue: 'true', ReturnMessage: '', IncomeList, RecordCount: count } })
  })
  await page.goto(`${app}/pages/incomeBill/incomeBill`)
  await page
    .locator('[data-page=incomeBill] [role=link], [data-page=incomeBill] [role=button]')
    .first()
    .waitFor()
  const frame = await page.evaluate(async (count) => {
    const body = document.querySelector('[data-page=incomeBill] .page-body')!
    const rows = body.getElementsByClassName('list-item')
    let [longest, last] = [0, performance.now()]
    const until = last + 120_000
    while (rows.length < count && last < until) {
      body.scrollTop += 400
      await new Promise(requestAnimationFrame)
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }
    return longest
  }, count)
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  await page.context().close()
  return { frame, memory: usedSize / 1024 / 1024 }
}

const bill = (id: number) => ({
  id,
  category_name: '销售收入',
  money: `${id}.50`,
  sponsor_name: '林青',
  income_date: '2026-03-18',
  payee_name: '江南百货',
  detail: '货款',
  status: 3,
  status_cn: '已审核',
  add_time: '2026-03-18 10:00:00',
})

/** Opens a tab in a new browser context, which has no cache and no storage but `session`. */
async function newPage(browser: Browser, session?: string): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  if (session) await context.addInitScript((text) => localStorage.setItem('UserInfo', text), session)
  return context.newPage()
}

async function signIn(browser: Browser, app: string) {
  const page = await newPage(browser)
  await page.goto(app)
  await page.getByPlaceholder('请输入手机号码或账号').fill('13800000001')
  await page.getByPlaceholder('请输入密码').fill('123456')
  await page.getByText('我已阅读并同意').click()
  await page.getByRole('button', { name: '登 录' }).click()
  await page.locator('[data-page=index]').waitFor()
  const session = await page.evaluate(() => localStorage.getItem('UserInfo')!)
  await page.context().close()
  return session
}

async function listen(app: Hono) {
  const server = await new Promise<ServerType>((ready) => {
    const started = serve({ fetch: app.fetch, hostname: '127.0.0.1', port: 0 }, () => ready(started))
  })
  return { server, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}
