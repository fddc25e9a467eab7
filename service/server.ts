import { mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { compress } from 'hono/compress'
import { Hono, type Context as Http } from 'hono'
import { appAccount } from '../src/shared/services'
import type { Action, Actions, Context, OpenContext } from './actions'
import { Refusal, refuse, sessions, transact, type Db, type Request } from './books'
import { type Triers, withSecrets } from './books/secrets'
import { contextOf } from './context'
import { askedFrom, brief, door, homeward, inspect } from './door'
import { keepDay } from './due'
import { arriving, drop, type Form, FormFault, largest, placeOf, readForm } from './form'
import { rooms } from './rooms'
import { once } from './saves'
import { seenAfter } from './seen'
import { smallPicture } from './smallPictures'

export interface ServerOptions {
  /** Fixes the day, as '2026-03-15'; the clock runs on. */
  today?: string
  /** What clients have to name; without one nothing is asked. */
  appPassword?: string
  /** Where uploaded files are kept. */
  files?: string
  /** The built app. */
  dist?: string
  /** Passes what the app asks of services on to this host instead of answering it. */
  host?: string
  /** Names besides the machine's own under which it is asked. */
  hosts?: string[]
  log?: (line: string) => void
}

/** What may be asked by an address alone, as a link or a picture of another page does: it changes no record. */
const byAddress = [
  'AppService.UpdateApp',
  'UserService.GetGraphicVerificationCode',
  'StockService.SelectProductByBarcode',
]

/** The built app and its services on one port. */
export function createServer(db: Db, options: ServerOptions = {}): Hono {
  const { files = join(tmpdir(), `books-${process.pid}`), hosts = [], log = console.log } = options
  const dist = options.dist || 'dist'
  mkdirSync(files, { recursive: true })
  const triers: Triers = new Map()
  const app = new Hono()
  app.use(door(hosts, log))

  if (options.host) {
    const passOn = (http: Http) => forward(http, options.host!)
    for (const path of [
      '/:service{\\w+\\.ashx}',
      '/files/*',
      '/amap/*',
      '/manual/*',
      '/download/*',
      '/cashshare/*',
    ])
      app.all(path, passOn)
  }

  app.on(['GET', 'POST'], '/:service{\\w+\\.ashx}', async (http) => {
    const service = http.req.param('service').replace('.ashx', '')
    let form: Form | undefined
    let reply = ''
    if (http.req.method === 'GET' && !byAddress.includes(`${service}.${http.req.query('action')}`))
      return http.text('请使用POST提交', 405)
    try {
      const admit = ({ userId, encryptKey }: Request) =>
        void sessions.signedIn(db, userId, encryptKey, clock(options.today).now)
      form =
        http.req.method === 'GET' ? { fields: http.req.query() } : await readForm(http.req.raw, files, admit)
      const { fields, file } = form
      const time = clock(options.today)
      keepDay({ ...time, db, log })
      const [answered, told, discarded] = await withSecrets(triers, askedFrom(http, hosts), () => {
        // What it does outside the books waits for its end: an action may begin anew.
        const told: string[] = []
        const discarded: string[] = []
        const around = {
          ...time,
          db,
          file,
          log: (line: string) => void told.push(line),
          discard: (paths: string[]) => void discarded.push(...paths),
        }
        return [answer(db, service, fields, around, options.appPassword), told, discarded] as const
      })
      for (const line of told) log(line)
      reply = JSON.stringify(answered, homeward)
      if (answered.ReturnValue === 'true') drop(discarded, files)
      return http.body(reply, 200, { 'Content-Type': 'application/json' })
    } catch (error) {
      if (error instanceof FormFault) return http.text(error.message, error.status)
      if (error instanceof Refusal) return http.json(refused(error))
      log(`${brief(`${service} ${form?.fields.action}`)}: ${error instanceof Error ? error.stack : error}`)
      return http.text('服务异常', 500)
    } finally {
      // Only a file whose place the reply tells belongs to somebody.
      if (form?.file && !reply.includes(form.file.path)) drop([form.file.path], files)
    }
  })

  app.use('/files/*', async (http, next) => {
    await next()
    if (http.res.ok) {
      // Its name is never given to another.
      http.header('Cache-Control', 'private, max-age=31536000, immutable')
      // What iPhones film plays there by its type; other browsers save it.
      if (http.req.path.endsWith('.mov')) http.header('Content-Type', 'video/quicktime')
    }
    // A stored file is shown or saved, never run.
    http.header('X-Content-Type-Options', 'nosniff')
    // Browsers play no video under such a policy, and run nothing that is sent as one.
    if (!/^(video|audio)\//.test(http.res.headers.get('Content-Type') ?? ''))
      http.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox")
  })
  app.get('/files/:name{[\\w.]+}', async (http, next) => {
    if (http.req.query('small') === undefined) return next()
    const { name } = http.req.param()
    const small = await smallPicture(placeOf(name, files))
    return small ? http.body(small, 200, { 'Content-Type': 'image/jpeg' }) : http.redirect(`/files/${name}`)
  })
  app.use('/files/*', serveStatic({ root: files, rewriteRequestPath: (path) => path.replace('/files', '') }))
  // The map pages keep the addresses under which the real services have theirs.
  const asPage = (path: string) => path.replace(/aspx$/, 'html')
  app.use('/amap/*', serveStatic({ root: dist, rewriteRequestPath: asPage }))
  // A built file's name changes with its content.
  const lasts = (_: string, { req, header }: Http) =>
    void (req.path.startsWith('/assets/') && header('Cache-Control', 'public, max-age=31536000, immutable'))
  app.use(compress(), serveStatic({ root: dist, precompressed: true, onFound: lasts }))
  app.get('/pages/*', serveStatic({ root: dist, path: 'index.html' }))
  return app
}

const isService = ([name]: [string, unknown]) => name.endsWith('Service')
export const actions = new Map<string, Action>()
for (const room of Object.values(rooms))
  for (const [service, named] of Object.entries(room as Record<string, Actions>).filter(isService))
    for (const [name, action] of Object.entries(named)) {
      const key = `${service}.${name}`
      if (actions.has(key)) throw new Error(`Two rooms answer ${key}.`)
      if (!action.for) throw new Error(`${key} doesn't say whose it is: see actions.ts.`)
      actions.set(key, action)
    }

/** One request to a service, in one transaction: the reply's fields, or what refuses it. */
export function answer(
  db: Db,
  service: string,
  fields: Request,
  around: OpenContext,
  appPassword?: string,
): Record<string, unknown> {
  try {
    if (appPassword && (fields.appAccount !== appAccount || fields.appPassword !== appPassword))
      refuse('应用账号验证失败')
    const action = actions.get(`${service}.${fields.action}`)
    if (!action) {
      around.log(`There is no action ${brief(`${service}.${fields.action}`)}.`)
      refuse('本地服务暂不支持该操作')
    }
    inspect(fields)
    const run = () => {
      if (action.for === 'nobody') return action(fields, around as Context)
      const context = within(db, fields, around)
      const reply = once(context, fields, () => action(fields, context)) as { id?: number } | undefined
      return { ...reply, ...seenAfter(db, fields, reply?.id) }
    }
    return { ReturnValue: 'true', ReturnMessage: '', ...transact(db, run) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return refused(error)
  }
}

const refused = ({ message, payload }: Refusal) => ({
  ReturnValue: 'false',
  ReturnMessage: message,
  ...payload,
})

function within(db: Db, fields: Request, around: OpenContext): Context {
  const person = sessions.signedIn(db, fields.userId, fields.encryptKey, around.now)
  const { id } = sessions.bookOf(person, fields.book_id)
  return contextOf(person, id, around, fields)
}

/** The company's day and time, wherever its machine stands. */
export function clock(day?: string, at = new Date()) {
  const timeZone = process.env.TZ ? undefined : 'Asia/Shanghai'
  // Swedish writes dates and times as the books do.
  const [today = '', time] = at.toLocaleString('sv', { timeZone }).split(' ')
  return { today: day || today, now: `${day || today} ${time}` }
}

async function forward(http: Http, host: string): Promise<Response> {
  const { method, url, raw } = http.req as Http['req'] & { method: string }
  const { pathname, search } = new URL(url)
  const headers = new Headers(raw.headers)
  for (const name of ['host', 'connection', 'transfer-encoding']) headers.delete(name)
  async function* wanted() {
    let read = 0
    for await (const chunk of arriving(raw)) {
      read += chunk.length
      if (read > largest) throw new FormFault(413)
      yield chunk
    }
  }
  const body = method === 'GET' || method === 'HEAD' ? undefined : wanted()
  const asked = { method, headers, body, duplex: 'half' } as unknown as RequestInit
  try {
    const reply = await fetch(host.replace(/\/$/, '') + pathname + search, asked)
    const passed = new Headers(reply.headers)
    for (const name of ['content-encoding', 'content-length', 'transfer-encoding', 'connection'])
      passed.delete(name)
    return new Response(reply.body, { status: reply.status, headers: passed })
  } catch (error) {
    const { cause } = error as Error
    if (cause instanceof FormFault) return http.text(cause.message, cause.status)
    throw error
  }
}
