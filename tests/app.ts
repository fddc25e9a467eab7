import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ServerType, serve } from '@hono/node-server'
import { type Page, expect, test as base } from '@playwright/test'
import { md5 } from 'js-md5'
import { Book, type Db, type Rights, user } from '../service/books'
import { asSent, testBooks, signIn } from '../service/company'
import { createServer } from '../service/server'
import { appAccount } from '../src/shared/services'
import type { PageName } from '../src/shell/pages'

export { expect } from '@playwright/test'

type Fields = Record<string, string>
type Answer = Record<string, unknown> | ((fields: Fields) => Record<string, unknown>)

/** The day on which tests play, for the services and the app alike. */
export const today = '2026-03-18'

const appPassword = 'test0service0pwd'

/** The app with a service of its own on fresh books: the demonstration company, as of `today`. */
export class App {
  /** Every request that the app has sent, oldest first. */
  readonly requests: (Fields & { service: string })[] = []
  readonly #answers = new Map<string, Answer | number | 'lost'>()
  readonly #held = new Map<string, Promise<void>>()
  /** How many requests wait for their reply. */
  #waiting = 0

  constructor(
    readonly page: Page,
    readonly origin: string,
    readonly db: Db,
    /** The text messages that the service has sent. */
    readonly messages: string[],
  ) {}

  /** Opens a page by its address; signed in as the administrator unless told otherwise. */
  async open(
    name: PageName,
    query: Record<string, string | number> = {},
    as: 'administrator' | 'clerk' | null = 'administrator',
  ) {
    if (as && !(await this.stored('UserInfo'))) await this.store('UserInfo', await this.signIn(as))
    const text = new URLSearchParams(
      Object.entries(query).map(([key, value]) => [key, String(value)]),
    ).toString()
    await this.page.goto(`${this.origin}/pages/${name}/${name}${text && `?${text}`}`)
  }

  /** Asks the service directly, as another client would; what it refuses is an error here. */
  async ask(service: string, action: string, fields: Record<string, unknown> = {}): Promise<any> {
    const session = action === 'Login' ? {} : await this.session()
    const all = { action, appAccount, appPassword, ...session, ...fields }
    const response = await fetch(`${this.origin}/${service}.ashx`, {
      method: 'POST',
      body: new URLSearchParams(asSent(all)),
    })
    const reply = (await response.json()) as Record<string, any>
    if (reply.ReturnValue !== 'true') throw new Error(`${action}: ${reply.ReturnMessage}`)
    return reply
  }

  async signIn(as: 'administrator' | 'clerk' = 'administrator') {
    const { name, password } = signIn[as]
    const { UserInfo } = await this.ask('UserService', 'Login', { loginName: name, password: md5(password) })
    return UserInfo
  }

  #session?: { userId: number; encryptKey: string; book_id: number }
  async session() {
    if (!this.#session) {
      const { UserId, encryptKey, book_id } = await this.signIn()
      this.#session = { userId: UserId, encryptKey, book_id }
    }
    return this.#session
  }

  /** From now on the clerk has these rights and no others. */
  async restrictClerk(rights: Rights) {
    const { userId, book_id } = await this.session()
    const book = new Book(this.db, book_id, { user: { id: userId, name: '' }, now: `${today} 09:00:00` })
    const company = new Book(this.db, book.company, book.actor)
    company.patch(user, company.first(user, { user_name: signIn.clerk.name })!.id, {
      rights: { [book_id]: rights },
    })
  }

  /** Answers an action of the app in the service's place. */
  answer(action: string, answer: Answer) {
    this.#answers.set(action, answer)
  }
  refuse(action: string, ReturnMessage: string, more: object = {}) {
    this.answer(action, { ReturnValue: 'false', ReturnMessage, ...more })
  }
  /** The action fails below the service: with a status, or without any answer (0). */
  fail(action: string, status = 0) {
    this.#answers.set(action, status)
  }
  /** The service does what the action asks, and the app never hears of it. */
  lose(action: string) {
    this.#answers.set(action, 'lost')
  }
  /** Lets the service answer the action again. */
  restore(action: string) {
    this.#answers.delete(action)
  }

  /** Keeps the replies to an action back until the result is called. */
  hold(action: string) {
    let arrive = () => {}
    this.#held.set(action, new Promise<void>((done) => (arrive = done)))
    return () => {
      this.#held.delete(action)
      arrive()
    }
  }

  /** What the app has sent for an action, request by request. */
  sent(action: string) {
    return this.requests.filter((request) => request.action === action)
  }

  async stored(key: string): Promise<any> {
    if (!this.page.url().startsWith(this.origin)) await this.page.goto(`${this.origin}/manifest.webmanifest`)
    return this.page.evaluate((name) => JSON.parse(localStorage.getItem(name) ?? 'null'), key)
  }
  async store(key: string, value: unknown) {
    await this.stored(key)
    await this.page.evaluate(
      ([name, text]) => localStorage.setItem(name!, text!),
      [key, JSON.stringify(value)],
    )
  }

  /** Goes on as this user, with the rights that stand here and not in the books. */
  async goOnAs(user: object) {
    await this.store('UserInfo', user)
    this.answer('StartLogin', { UserInfo: user })
  }

  /** The code of the last text message to a number. */
  smsCode(mobile: string) {
    return this.messages.findLast((line) => line.startsWith(`SMS to ${mobile}`))?.slice(-6) ?? ''
  }

  /** Lets the app's time jump ahead: past the toast after a save, to the return that follows it. */
  async skip(ms = 2000) {
    await this.page.evaluate(() => 0) // by then the last tap has sent what it sends
    await expect.poll(() => this.#waiting).toBe(0)
    await this.page.clock.fastForward(ms)
    // A Back that comes just as a page closes by itself closes no other.
    if (ms >= 1000) await this.page.clock.fastForward(400)
  }

  /** The page in front, by its name. */
  get top() {
    return this.page.locator('[data-page]:visible')
  }
  /** The short text that the app shows for a moment. */
  get toast() {
    return this.page.locator('.van-toast:visible')
  }

  async watch() {
    const count = (step: number) => (request: { url(): string }) => {
      if (request.url().includes('.ashx')) this.#waiting += step
    }
    this.page.on('request', count(1)).on('requestfinished', count(-1)).on('requestfailed', count(-1))
    await this.page.route('**/*.ashx*', async (route) => {
      const request = route.request()
      const url = new URL(request.url())
      const multipart = request.headers()['content-type']?.startsWith('multipart')
      const fields: Fields = multipart
        ? {
            action:
              /name="action"\r\n\r\n(\w+)/.exec(request.postDataBuffer()?.toString('latin1') ?? '')?.[1] ??
              '',
          }
        : Object.fromEntries(new URLSearchParams(request.postData() ?? url.search))
      this.requests.push({ ...fields, service: url.pathname.slice(1).replace('.ashx', '') })
      await this.#held.get(fields.action!)
      const answer = this.#answers.get(fields.action!)
      if (answer === undefined && process.env.CODES === 'texts') {
        const text = await (await route.fetch()).text()
        return route.fulfill({ body: text.replace(/(?<=":)-?\d+(?=[,}])/g, '"$&"') })
      }
      if (answer === undefined) return route.continue()
      if (answer === 'lost') await route.fetch()
      if (answer === 'lost' || answer === 0) return route.abort()
      if (typeof answer === 'number') return route.fulfill({ status: answer, body: '' })
      const reply = typeof answer === 'function' ? answer(fields) : answer
      await route.fulfill({ json: { ReturnValue: 'true', ReturnMessage: '', ...reply } })
    })
  }
}

/** Some phones end with a browser that doesn't know these, and there a page that calls them stays empty. */
function forgetNewWays() {
  for (const way of ['toSorted', 'toReversed', 'toSpliced', 'with'] as const)
    Reflect.deleteProperty(Array.prototype, way)
}

export const test = base.extend<{ app: App }>({
  app: async ({ page }, use) => {
    const files = mkdtempSync(join(tmpdir(), 'app-test-'))
    const db = testBooks(today)
    const faults: string[] = []
    const messages: string[] = []
    const server = createServer(db, {
      today,
      files,
      dist: process.env.DIST,
      log: (line) => (line.startsWith('SMS') ? messages : faults).push(line),
    })
    const listening = await new Promise<ServerType>((ready) => {
      const started = serve({ fetch: server.fetch, hostname: '127.0.0.1', port: 0 }, () => ready(started))
    })
    const { port } = listening.address() as AddressInfo
    const app = new App(page, `http://127.0.0.1:${port}`, db, messages)
    await page.clock.install({ time: `${today}T10:00:00+08:00` })
    await page.addInitScript(forgetNewWays)
    await app.watch()
    page.on('pageerror', (error) => faults.push(`${error.stack}`))

    await use(app)

    await page.close()
    listening.close()
    db.close()
    rmSync(files, { recursive: true, force: true })
    if (faults.length) throw new Error(`The app or its service stumbled:\n${faults.join('\n')}`)
  },
})

// The steps that most tests take.

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })

/** Opens a page with what the home tab keeps for it: the user's defaults and the book's switches. */
export async function enter(
  app: App,
  name: PageName,
  query: Record<string, string | number> = {},
  profile = {},
) {
  const { VipInfo } = await app.ask('UserService', 'GetCompanyVipInfo')
  const { BookInfo } = await app.ask('UserService', 'GetBookInfo')
  await app.store('vip_info', { ...VipInfo, ...profile })
  await app.store('customDataInfo', BookInfo)
  await app.open(name, query)
}

export async function typeAmount(page: Page, label: string, text: string) {
  await page.getByLabel(label, { exact: true }).fill(text)
  await button(page, '完成').click()
}

/** Signs the administrator in by the form. */
export async function signInByHand({ page, toast }: App) {
  await page.getByPlaceholder('请输入手机号码或账号').fill(signIn.administrator.name)
  await page.getByPlaceholder('请输入密码').fill(signIn.administrator.password)
  await page.getByText('我已阅读并同意').click()
  await page.getByRole('button', { name: '登 录' }).click()
  await expect(toast).toHaveText('登录成功')
}

/** Takes the day that a date row offers. */
export async function pickDay(page: Page, row: string) {
  await button(page, new RegExp(`^${row}`)).click()
  await button(page, '确认').click()
}

export async function expectChecks(
  app: App,
  page: Page,
  act: string,
  steps: [told: string, mend: () => Promise<unknown>][],
) {
  for (const [told, mend] of steps) {
    await button(page, act).click()
    await expect(app.toast).toHaveText(told)
    await mend()
  }
}
