import { createHash } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { compress } from 'hono/compress'
import { Hono, type Context as Http, type MiddlewareHandler } from 'hono'
import { appAccount } from '../src/shared/services'
import type { Action, Actions, BaseContext, Context } from './actions'
import { Refusal, refuse, sessions, transact, type Db, type RequestFields } from './core'
import { type RateLimits, runWithHashing } from './core/passwordHashing'
import { createContext } from './context'
import { runDailyJobs } from './due'
import { featureModules } from './featureModules'
import { runOnce } from './idempotency'
import { buildSeenField } from './optimisticLocking'
import {
  type ParsedForm,
  RequestBodyError,
  deleteStoredFiles,
  maxRequestSize,
  readBody,
  readForm,
  storedFilePath,
} from './requestBody'
import {
  checkHostAndOrigin,
  getClientAddress,
  replaceForeignPaths,
  toLogLine,
  validateFields,
} from './requestGuard'
import { createThumbnail } from './thumbnails'

export interface ServerOptions {
  /** The date that the service takes for today, such as '2026-03-15'. The time of day remains the real one. */
  today?: string
  /** The client password that each request has to contain. Without one, clients aren't checked. */
  appPassword?: string
  /** Folder of the uploaded files. */
  files?: string
  /** Folder of the built app. */
  dist?: string
  /** Host that gets all requests to services and for files, in place of the local database. */
  upstreamHost?: string
  /** Host names under which the service may be reached, in addition to this machine's own. */
  allowedHosts?: string[]
  log?: (line: string) => void
}

/** Actions that change no record and may be called by GET. Any web page can cause a GET request, by a link or an image. */
const allowedByGet = [
  'AppService.UpdateApp',
  'UserService.GetGraphicVerificationCode',
  'StockService.SelectProductByBarcode',
]

/** Actions that static pages call. Their requests contain no client password, since only the app knows it. */
const allowedWithoutApp = ['UserService.GetSharedRecord']

/** Creates the HTTP server of the built app, the uploaded files and the services (`/FinanceService.ashx`). */
export function createServer(db: Db, options: ServerOptions = {}): Hono {
  const { files = join(tmpdir(), `books-${process.pid}`), allowedHosts = [], log = console.log } = options
  mkdirSync(files, { recursive: true })
  const rateLimits: RateLimits = new Map()
  const app = new Hono()
  app.use(checkHostAndOrigin(allowedHosts, log))

  if (options.upstreamHost) forwardServices(app, options.upstreamHost)

  app.on(['GET', 'POST'], '/:service{\\w+\\.ashx}', async (http) => {
    const service = http.req.param('service').replace('.ashx', '')
    const isGet = http.req.method === 'GET'
    if (isGet && !allowedByGet.includes(`${service}.${http.req.query('action')}`))
      return http.text('请使用POST提交', 405)
    const requireSession = ({ userId, encryptKey }: RequestFields) =>
      void sessions.authenticate(db, userId, encryptKey, clock(options.today).now)
    let form: ParsedForm | undefined
    let reply = ''
    try {
      form = isGet ? { fields: http.req.query() } : await readForm(http.req.raw, files, requireSession)
      const { fields, file } = form
      const time = clock(options.today)
      runDailyJobs({ ...time, db, log })

      const address = getClientAddress(http, allowedHosts)
      const { replyFields, logLines, discardedFiles } = await runWithHashing(rateLimits, address, () => {
        // The action may run several times, see `runWithHashing`: only the effects of the last run count.
        const logLines: string[] = []
        const discardedFiles: string[] = []
        const context = {
          ...time,
          db,
          file,
          log: (line: string) => void logLines.push(line),
          discardFiles: (paths: string[]) => void discardedFiles.push(...paths),
        }
        const replyFields = answer(db, service, fields, context, options.appPassword)
        return { replyFields, logLines, discardedFiles }
      })
      for (const line of logLines) log(line)
      reply = JSON.stringify(replyFields, replaceForeignPaths)
      if (replyFields.ReturnValue === 'true') deleteStoredFiles(discardedFiles, files)
      return http.body(reply, 200, { 'Content-Type': 'application/json' })
    } catch (error) {
      if (error instanceof RequestBodyError) return http.text(error.message, error.status)
      if (error instanceof Refusal) return http.json(toRefusalReply(error))
      log(
        `${toLogLine(`${service} ${form?.fields.action}`)}: ${error instanceof Error ? error.stack : error}`,
      )
      return http.text('服务异常', 500)
    } finally {
      // An upload is kept only if the action has returned its path.
      if (form?.file && !reply.includes(form.file.path)) deleteStoredFiles([form.file.path], files)
    }
  })

  serveUploadedFiles(app, files)
  serveApp(app, options.dist || 'dist')
  return app
}

/** Sends all requests to services and for files on to another host. */
function forwardServices(app: Hono, host: string): void {
  const paths = ['/:service{\\w+\\.ashx}', '/files/*', '/amap/*', '/manual/*', '/download/*', '/cashshare/*']
  for (const path of paths) app.all(path, (http) => forwardRequest(http, host))
}

/** Serves the uploaded files, and thumbnails of pictures: `/files/0a1b.png?small`. */
function serveUploadedFiles(app: Hono, files: string): void {
  app.use('/files/*', async (http, next) => {
    await next()
    if (http.res.ok) {
      // A file never changes: each upload gets a new name.
      http.header('Cache-Control', 'private, max-age=31536000, immutable')
      // iPhones need this type to play their own videos. Browsers that can't play them download the file.
      if (http.req.path.endsWith('.mov')) http.header('Content-Type', 'video/quicktime')
    }
    // Uploaded files must never run as scripts or pages of this origin.
    http.header('X-Content-Type-Options', 'nosniff')
    // Videos don't play under this policy, and iPhones show PDFs empty. With `nosniff`, nothing of these types can run.
    if (!/^(video|audio)\/|\/pdf$/.test(http.res.headers.get('Content-Type') ?? ''))
      http.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox")
  })
  app.get('/files/:name{[\\w.]+}', async (http, next) => {
    if (http.req.query('small') === undefined) return next()
    const { name } = http.req.param()
    const thumbnail = await createThumbnail(storedFilePath(name, files))
    return thumbnail
      ? http.body(thumbnail, 200, { 'Content-Type': 'image/jpeg' })
      : http.redirect(`/files/${name}`)
  })
  app.use('/files/*', serveStatic({ root: files, rewriteRequestPath: (path) => path.replace('/files', '') }))
}

/** Lets pages run only the scripts of the app, and keeps other sites from showing them in a frame. */
const protectPages: MiddlewareHandler = async (http, next) => {
  await next()
  http.header('X-Content-Type-Options', 'nosniff')
  if (!http.res.headers.get('Content-Type')?.startsWith('text/html')) return
  // After an update, a cached page would load assets that are gone.
  http.header('Cache-Control', 'no-cache')
  const html = await http.res.clone().text()
  const hashes = Array.from(
    html.matchAll(/<script>(.*?)<\/script>/gs),
    ([, code]) => `'sha256-${createHash('sha256').update(code!).digest('base64')}'`,
  ).join(' ')
  const policy = `script-src 'self' ${hashes}; object-src 'none'; base-uri 'none'; frame-ancestors 'self'`
  http.header('Content-Security-Policy', policy)
}

/** Serves the built app from the folder `dist`. */
function serveApp(app: Hono, dist: string): void {
  app.use(compress(), protectPages)
  // The app requests the map pages as .aspx, as the remote services name them.
  const toHtmlPath = (path: string) => path.replace(/aspx$/, 'html')
  app.use('/amap/*', serveStatic({ root: dist, rewriteRequestPath: toHtmlPath }))
  // The names of built assets contain a hash of their content.
  const cacheAssets = (_: string, { req, header }: Http) =>
    void (req.path.startsWith('/assets/') && header('Cache-Control', 'public, max-age=31536000, immutable'))
  app.use(serveStatic({ root: dist, precompressed: true, onFound: cacheAssets }))
  app.get('/pages/*', serveStatic({ root: dist, path: 'index.html' }))
}

const isService = ([name]: [string, unknown]) => name.endsWith('Service')
/** All actions by service and name, such as 'FinanceService.SaveIncome'. */
export const actions = new Map<string, Action>()
for (const module of Object.values(featureModules))
  for (const [service, serviceActions] of Object.entries(module as Record<string, Actions>).filter(isService))
    for (const [name, action] of Object.entries(serviceActions)) {
      const key = `${service}.${name}`
      if (actions.has(key)) throw new Error(`Two modules in features/ define the action ${key}. Remove one.`)
      if (!action.access)
        throw new Error(
          `The action ${key} lacks an access rule. Create it by a function of service/actions.ts.`,
        )
      actions.set(key, action)
    }

/**
 * Runs the action that a request names (`fields.action`), and returns the fields of the reply. If the action is refused,
 * `ReturnValue` is 'false' and `ReturnMessage` contains the reason. With `appPassword`, the request has to contain this
 * password.
 */
export function answer(
  db: Db,
  service: string,
  fields: RequestFields,
  base: BaseContext,
  appPassword?: string,
): Record<string, unknown> {
  try {
    const name = `${service}.${fields.action}`
    const isFromApp = fields.appAccount === appAccount && fields.appPassword === appPassword
    if (appPassword && !isFromApp && !allowedWithoutApp.includes(name)) refuse('应用账号验证失败')
    const action = actions.get(name)
    if (!action) {
      base.log(`There is no action ${toLogLine(name)}.`)
      refuse('本地服务暂不支持该操作')
    }
    validateFields(fields)
    const run = () => {
      if (action.access === 'public') return action(fields, base as Context)
      const context = createRequestContext(db, fields, base)
      const reply = runOnce(context, fields, () => action(fields, context)) as { id?: number } | undefined
      return { ...reply, ...buildSeenField(db, fields, reply?.id) }
    }
    return { ReturnValue: 'true', ReturnMessage: '', ...transact(db, run) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return toRefusalReply(error)
  }
}

const toRefusalReply = ({ message, payload }: Refusal) => ({
  ReturnValue: 'false',
  ReturnMessage: message,
  ...payload,
})

/** Refuses a request without a valid session, or for an account book that its user can't open. */
function createRequestContext(db: Db, fields: RequestFields, base: BaseContext): Context {
  const person = sessions.authenticate(db, fields.userId, fields.encryptKey, base.now)
  const { id } = sessions.selectBook(person, fields.book_id)
  return createContext(person, id, base, fields)
}

/**
 * Returns the current date and time: `today` such as '2026-03-15', and `now` such as '2026-03-15 09:00:00'. `day` replaces
 * the date. The time zone is that of `TZ`, by default Shanghai.
 */
export function clock(day?: string, at = new Date()) {
  const { TZ = '' } = process.env
  const timeZone = systemTimeZone.test(TZ) ? undefined : TZ || 'Asia/Shanghai'
  // The Swedish locale formats dates and times as the database stores them.
  const [today = '', time] = at.toLocaleString('sv', { timeZone }).split(' ')
  return { today: day || today, now: `${day || today} ${time}` }
}

/** Matches time zones that have no name, and that only the system knows: files such as :/etc/localtime, and rules such as CST-8. */
const systemTimeZone = /^:|^\/|^(posix|right)\/|^[a-z]{3,}[+-]?\d/i

/** Matches time zones that mean something else than users expect: CST is in America, BST in Bangladesh, UTC+8 in the Pacific. */
const misleadingTimeZone = /^(CST|BST)$|^[a-z]+\+0*[1-9]/i

/** Returns whether a value of `TZ` is a known time zone, and the one that the user expects. */
export function isTimeZone(name: string): boolean {
  if (misleadingTimeZone.test(name)) return false
  if (systemTimeZone.test(name)) return true
  try {
    new Date().toLocaleString('sv', { timeZone: name })
    return true
  } catch {
    return false
  }
}

/** Sends a request on to the same path of another host, and returns the reply. */
async function forwardRequest(http: Http, host: string): Promise<Response> {
  const { method, url, raw } = http.req as Http['req'] & { method: string }
  const { pathname, search } = new URL(url)
  const headers = new Headers(raw.headers)
  for (const name of ['host', 'connection', 'transfer-encoding']) headers.delete(name)
  async function* limitedBody() {
    let read = 0
    for await (const chunk of readBody(raw)) {
      read += chunk.length
      if (read > maxRequestSize) throw new RequestBodyError(413)
      yield chunk
    }
  }
  const body = method === 'GET' || method === 'HEAD' ? undefined : limitedBody()
  const request = { method, headers, body, duplex: 'half' } as unknown as RequestInit
  try {
    const reply = await fetch(host.replace(/\/$/, '') + pathname + search, request)
    // `fetch` has already decompressed the body.
    const replyHeaders = new Headers(reply.headers)
    for (const name of ['content-encoding', 'content-length', 'transfer-encoding', 'connection'])
      replyHeaders.delete(name)
    return new Response(reply.body, { status: reply.status, headers: replyHeaders })
  } catch (error) {
    const { cause } = error as Error
    if (cause instanceof RequestBodyError) return http.text(cause.message, cause.status)
    throw error
  }
}
