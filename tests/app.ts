import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ServerType, serve } from '@hono/node-server'
import { type Page, expect, test as base } from '@playwright/test'
import { md5 } from 'js-md5'
import { Book, type Db, type Rights, user } from '../service/core'
import { toFormFields, createTestBooks, signIn } from '../service/sampleData'
import { createServer } from '../service/server'
import { appAccount } from '../src/shared/services'
import type { PageName } from '../src/shell/pages'

export { expect } from '@playwright/test'

type Fields = Record<string, string>
type StubbedReply = Record<string, unknown> | ((fields: Fields) => Record<string, unknown>)

/** The current day in all tests, for the service and the app. */
export const today = '2026-03-18'

const appPassword = 'test0service0pwd'

/** The app in a browser, with its own service and a new database: the sample company on the day `today`. */
export class App {
  /** All requests that the app has sent, oldest first. */
  readonly requests: (Fields & { service: string })[] = []
  readonly #stubs = new Map<string, StubbedReply | number | 'lost'>()
  readonly #heldReplies = new Map<string, Promise<void>>()
  /** Number of requests without a reply so far. */
  #pendingRequests = 0

  constructor(
    readonly page: Page,
    readonly origin: string,
    readonly db: Db,
    /** Text messages that the service has sent. */
    readonly messages: string[],
  ) {}

  /** Opens a page by its URL. Signs in as the administrator first, as the clerk, or with null without signing in. */
  async open(
    name: PageName,
    query: Record<string, string | number> = {},
    { as = 'administrator' }: { as?: 'administrator' | 'clerk' | null } = {},
  ) {
    if (as && !(await this.stored('UserInfo'))) await this.store('UserInfo', await this.signIn(as))
    const text = new URLSearchParams(
      Object.entries(query).map(([key, value]) => [key, String(value)]),
    ).toString()
    await this.page.goto(`${this.origin}/pages/${name}/${name}${text && `?${text}`}`)
  }

  /** Calls an action of the service directly, as another client would. Throws an error if the service refuses. */
  async ask(service: string, action: string, fields: Record<string, unknown> = {}): Promise<any> {
    const session = action === 'Login' ? {} : await this.session()
    const all = { action, appAccount, appPassword, ...session, ...fields }
    const response = await fetch(`${this.origin}/${service}.ashx`, {
      method: 'POST',
      body: new URLSearchParams(toFormFields(all)),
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

  /** Gives the clerk these rights and no others. */
  async restrictClerk(rights: Rights) {
    const { userId, book_id } = await this.session()
    const book = new Book(this.db, book_id, { user: { id: userId, name: '' }, now: `${today} 09:00:00` })
    const company = new Book(this.db, book.companyId, book.actor)
    company.patch(user, company.first(user, { user_name: signIn.clerk.name })!.id, {
      rights: { [book_id]: rights },
    })
  }

  /** Replies to an action instead of the service. */
  answer(action: string, reply: StubbedReply) {
    this.#stubs.set(action, reply)
  }
  /** Refuses an action with a message instead of the service. */
  refuse(action: string, ReturnMessage: string, more: object = {}) {
    this.answer(action, { ReturnValue: 'false', ReturnMessage, ...more })
  }
  /** Makes the requests for an action fail, with an HTTP status or without any reply (0). */
  fail(action: string, status = 0) {
    this.#stubs.set(action, status)
  }
  /** Lets the service run an action, but loses its reply. */
  lose(action: string) {
    this.#stubs.set(action, 'lost')
  }
  /** Lets the service reply to an action again. */
  restore(action: string) {
    this.#stubs.delete(action)
  }

  /** Delays the replies to an action until the returned function is called. */
  hold(action: string) {
    let release = () => {}
    this.#heldReplies.set(action, new Promise<void>((done) => (release = done)))
    return () => {
      this.#heldReplies.delete(action)
      release()
    }
  }

  /** Returns the requests that the app has sent for an action. */
  sent(action: string) {
    return this.requests.filter((request) => request.action === action)
  }

  /** Returns a value from the storage of the app, or null. */
  async stored(key: string): Promise<any> {
    if (!this.page.url().startsWith(this.origin)) await this.page.goto(`${this.origin}/manifest.webmanifest`)
    return this.page.evaluate((name) => JSON.parse(localStorage.getItem(name) ?? 'null'), key)
  }
  /** Puts a value into the storage of the app. */
  async store(key: string, value: unknown) {
    await this.stored(key)
    await this.page.evaluate(
      ([name, text]) => localStorage.setItem(name!, text!),
      [key, JSON.stringify(value)],
    )
  }

  /** Continues with this session, whatever rights the user has in the database. */
  async goOnAs(user: object) {
    await this.store('UserInfo', user)
    this.answer('StartLogin', { UserInfo: user })
  }

  /** Returns the code in the last text message to a phone number. */
  smsCode(mobile: string) {
    return this.messages.findLast((line) => line.startsWith(`SMS to ${mobile}`))?.slice(-6) ?? ''
  }

  /** Moves the app's clock forward, by default past the time for which a form stays open after its save. */
  async skip(ms = 2000) {
    const finishTasks = () => this.page.evaluate(() => 0)
    await finishTasks() // after this the last tap has sent its requests
    await expect
      .poll(async () => {
        const pendingBefore = this.#pendingRequests
        await finishTasks() // after this the app has processed the replies, and sent the requests that follow from them
        return pendingBefore + this.#pendingRequests
      })
      .toBe(0)
    await this.page.clock.fastForward(ms)
    // For 350 ms after a page has closed by itself, the app ignores Back.
    if (ms >= 1000) await this.page.clock.fastForward(400)
  }

  /** The page in front. Its name is in the attribute `data-page`. */
  get top() {
    return this.page.locator('[data-page]:visible')
  }
  get toast() {
    return this.page.locator('.van-toast:visible')
  }

  /** Records the requests of the app, and applies the stubs and delays of the test. */
  async watch() {
    const countRequest = (step: number) => (request: { url(): string }) => {
      if (request.url().includes('.ashx')) this.#pendingRequests += step
    }
    this.page
      .on('request', countRequest(1))
      .on('requestfinished', countRequest(-1))
      .on('requestfailed', countRequest(-1))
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
      await this.#heldReplies.get(fields.action!)
      const stub = this.#stubs.get(fields.action!)
      if (stub === undefined && process.env.CODES === 'texts') {
        const text = await (await route.fetch()).text()
        return route.fulfill({ body: text.replace(/(?<=":)-?\d+(?=[,}])/g, '"$&"') })
      }
      if (stub === undefined) return route.continue()
      if (stub === 'lost') await route.fetch()
      if (stub === 'lost' || stub === 0) return route.abort()
      if (typeof stub === 'number') return route.fulfill({ status: stub, body: '' })
      const reply = typeof stub === 'function' ? stub(fields) : stub
      await route.fulfill({ json: { ReturnValue: 'true', ReturnMessage: '', ...reply } })
    })
  }
}

/** Removes functions that the oldest supported browsers don't have, so that a test fails if the app calls one. */
function removeNewArrayMethods() {
  for (const method of ['toSorted', 'toReversed', 'toSpliced', 'with'] as const)
    Reflect.deleteProperty(Array.prototype, method)
}

const remoteFields = new Set(readFileSync('src/common/remoteFields.txt', 'utf8').split('\n'))
/** Removes the fields that only the local service sends from a reply. */
async function removeLocalFields(response: Response) {
  if (!response.headers.get('Content-Type')?.startsWith('application/json')) return response
  const isIndexOrCustomField = (name: string) => /^(cf_)?\d*$/.test(name)
  const reply = JSON.parse(await response.text(), (name, value) =>
    isIndexOrCustomField(name) || remoteFields.has(name) ? value : undefined,
  )
  return Response.json(reply)
}

export const test = base.extend<{ app: App; sendsLocalFields: boolean }>({
  /** False: the service sends only the fields that the remote services send, too. */
  sendsLocalFields: [true, { option: true }],
  app: async ({ page, sendsLocalFields }, use) => {
    const files = mkdtempSync(join(tmpdir(), 'app-test-'))
    const db = createTestBooks(today)
    const errors: string[] = []
    const messages: string[] = []
    const server = createServer(db, {
      today,
      files,
      dist: process.env.DIST,
      log: (line) => (line.startsWith('SMS') ? messages : errors).push(line),
    })
    const fetch: typeof server.fetch = async (...request) => {
      const response = await server.fetch(...request)
      return sendsLocalFields ? response : removeLocalFields(response)
    }
    const listening = await new Promise<ServerType>((ready) => {
      const started = serve({ fetch, hostname: '127.0.0.1', port: 0 }, () => ready(started))
    })
    const { port } = listening.address() as AddressInfo
    const app = new App(page, `http://127.0.0.1:${port}`, db, messages)
    await page.clock.install({ time: `${today}T10:00:00+08:00` })
    await page.addInitScript(removeNewArrayMethods)
    await app.watch()
    page.on('pageerror', (error) => errors.push(`${error.stack}`))

    await use(app)

    await page.close()
    listening.close()
    db.close()
    rmSync(files, { recursive: true, force: true })
    if (errors.length) throw new Error(`Errors in the app or its service:\n${errors.join('\n')}`)
  },
})

// Steps that many tests need.

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })

/** Opens a page after storing what the home tab stores otherwise: the user's defaults and the settings of the book. */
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

/** Enters an amount and closes the number pad. */
export async function typeAmount(page: Page, label: string, text: string) {
  await page.getByLabel(label, { exact: true }).fill(text)
  await button(page, '完成').click()
}

/** Signs in as the administrator with the form. */
export async function signInByHand({ page, toast }: App) {
  await page.getByPlaceholder('请输入手机号码或账号').fill(signIn.administrator.name)
  await page.getByPlaceholder('请输入密码').fill(signIn.administrator.password)
  await page.getByText('我已阅读并同意').click()
  await page.getByRole('button', { name: '登 录' }).click()
  await expect(toast).toHaveText('登录成功')
}

/** Opens the date picker of a row and confirms the day that it shows. */
export async function pickDay(page: Page, row: string) {
  await button(page, new RegExp(`^${row}`)).click()
  await button(page, '确认').click()
}

/**
 * Expects the checks of a form to fail one after the other. For each step it taps the button `act`, expects the message, and
 * runs the function that corrects the mistake.
 */
export async function expectChecks(
  app: App,
  page: Page,
  act: string,
  steps: [message: string, correct: () => Promise<unknown>][],
) {
  for (const [message, correct] of steps) {
    await button(page, act).click()
    await expect(app.toast).toHaveText(message)
    await correct()
  }
}
