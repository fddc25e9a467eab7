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
import { testBooks } from '../service/company'
import { createServer } from '../service/server'
import type { Figure } from './figures'

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** What the phone of a customer feels: how soon a page can be used, how much has to come over the line for it. */
export async function measureApp(runs: number, rows: number): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  await build({
    configFile: false,
    root: new URL('./floor', import.meta.url).pathname,
    logLevel: 'warn',
    plugins: [vue()],
    build: { outDir: folder, emptyOutDir: true },
  })
  const today = new Date().toISOString().slice(0, 10)
  const app = await listen(createServer(testBooks(today), { today, files: folder, dist: process.env.DIST }))
  const floor = await listen(new Hono().use(compress()).use(serveStatic({ root: folder })))
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    return await measure(browser, app.address, floor.address, runs, rows)
  } finally {
    await browser.close()
    app.server.close()
    floor.server.close()
    rmSync(folder, { recursive: true })
  }
}

async function measure(
  browser: Browser,
  app: string,
  floor: string,
  runs: number,
  rows: number,
): Promise<Figure[]> {
  const session = await signIn(browser, app)
  const empty: Opening = { address: floor, usable: 'button' }
  const form: Opening = { address: app, usable: '[data-page=login] button[type=submit]' }
  const home: Opening = {
    address: `${app}/pages/index/index`,
    usable: '[data-page=index] section[aria-label=常用功能] button',
    session,
  }
  // One after the other in each round, so that the machine's moods reach all three alike.
  const times: Record<'empty' | 'form' | 'home', number[]> = { empty: [], form: [], home: [] }
  let sizes = { empty: 0, form: 0, home: 0 }
  for (let run = 0; run <= runs; run++) {
    const [a, b, c] = [await open(browser, empty), await open(browser, form), await open(browser, home)]
    sizes = { empty: a.size, form: b.size, home: c.size }
    if (!run) continue // the first warms up
    times.empty.push(a.time)
    times.form.push(b.time)
    times.home.push(c.time)
  }
  const least = median(times.empty)
  const list = await scroll(browser, app, session, rows)
  return [
    { what: 'empty page of the same libraries', value: least, unit: 'ms' },
    { what: 'to a usable sign-in form', value: median(times.form), unit: 'ms', aim: 1.5 * least },
    { what: 'to a usable home tab', value: median(times.home), unit: 'ms' },
    { what: 'code of the empty page, compressed', value: sizes.empty / 1024, unit: 'KB' },
    { what: 'code before the sign-in form, compressed', value: sizes.form / 1024, unit: 'KB', aim: 150 },
    { what: 'code before the home tab, compressed', value: sizes.home / 1024, unit: 'KB' },
    { what: 'opening a page', value: await turn(browser, app, session, runs), unit: 'ms', aim: 100 },
    { what: `longest frame, scrolling ${rows} rows`, value: list.frame, unit: 'ms', aim: 50 },
    { what: `memory with ${rows} rows`, value: list.memory, unit: 'MB' },
  ]
}

interface Opening {
  address: string
  /** The control that shows that the page can be used. */
  usable: string
  session?: string
}

/** Opens an address in a browser that has never seen it: the time until it can be used, the code loaded until then. */
async function open(browser: Browser, { address, usable, session }: Opening) {
  const page = await fresh(browser, session)
  await page.goto(address, { waitUntil: 'commit' })
  const result = await page.evaluate(async (selector) => {
    while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    const time = performance.now()
    const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const code = files.filter(({ name }) => /\.(js|css)$/.test(new URL(name).pathname))
    return { time, size: code.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) }
  }, usable)
  await page.context().close()
  return result
}

/** From the tap to the next page's content, its code already there after a first visit. */
async function turn(browser: Browser, app: string, session: string, runs: number) {
  const page = await fresh(browser, session)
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

/** Scrolls through so many income bills as a thumb would: the longest frame, and the memory that they take. */
async function scroll(browser: Browser, app: string, session: string, count: number) {
  const page = await fresh(browser, session)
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

async function fresh(browser: Browser, session?: string): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  if (session) await context.addInitScript((text) => localStorage.setItem('UserInfo', text), session)
  return context.newPage()
}

async function signIn(browser: Browser, app: string) {
  const page = await fresh(browser)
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
