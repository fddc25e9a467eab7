import { appInfo } from '@/shell/device/appInfo'
import { showOverlay, toast } from '@/shell/messages'
import { replacePage, topPage } from '@/shell/pages'
import { normalizeReplyField } from './normalizeReplyField'
import type { Flag } from '@/shared/flagNames'
import { trackSave } from './pendingSaves'
import { areOpenPagesOfCurrentSession, readSession } from './pageOwners'
import type { ActionName, ReplyOf } from './replies'
import { appAccount, appPassword, clientTypes } from '@/shared/services'
import { getBookId, getEncryptKey, getGlobalUserInfo } from './session'

/** Fields of a request. They are sent as form fields: objects as JSON, undefined ones not at all. */
export type Fields = Record<string, unknown>

/** A reply of a service. `ReturnValue` is 'true' if the action succeeded; otherwise `ReturnMessage` says why not. */
export interface Reply {
  ReturnValue: string
  ReturnMessage: string
  ReturnData?: string
  RecordCount?: number | string
  [payload: string]: any
}

/** `ReturnMessage` of a refusal while the service is being upgraded. */
export const upgradeCode = '50001'

/** The reply to an action that succeeded. */
export type SuccessReply<Payload> = Payload & Pick<Reply, 'ReturnValue' | 'ReturnMessage'>

export interface HttpReply {
  data: Reply
  statusCode: number
  header: Headers
}

/** Thrown if a request brings no valid reply. `statusCode` is missing if the service couldn't be reached. */
export class RequestError extends Error {
  constructor(
    message: string,
    readonly statusCode?: number,
  ) {
    super(message)
  }
}

const encode = (fields: Fields) =>
  new URLSearchParams(
    Object.entries(fields)
      .filter(([, value]) => value !== undefined)
      .map(([key, value]) => [
        key,
        typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? ''),
      ]),
  )

async function readReply(request: Promise<Response>): Promise<HttpReply> {
  const response = await request.catch(() => {
    throw new RequestError('网络连接失败,请检查网络')
  })
  if (response.status !== 200) throw new RequestError(`服务异常(${response.status})`, response.status)
  const data = await response
    .text()
    .then(parseReply)
    .catch(() => null)
  if (!data || typeof data !== 'object') throw new RequestError('服务返回异常', response.status)
  return { data, statusCode: response.status, header: response.headers }
}

/** Parses a reply, with codes and ids as numbers. Throws if the text is no JSON. */
function parseReply(text: string) {
  const reply = JSON.parse(text, normalizeReplyField)
  // Some reports contain their figures as JSON in the field `data`.
  const hasFiguresAsText = String(reply?.data).startsWith('{')
  return hasFiguresAsText ? { ...reply, ...JSON.parse(reply.data, normalizeReplyField) } : reply
}

const post = (url: string, fields: Fields) => readReply(fetch(url, { method: 'POST', body: encode(fields) }))

/**
 * Sends `fields` to a service as a POST request. Resolves with an object whose `data` is the reply, even if the service
 * refuses.
 * - Adds the app's account and version to `fields`.
 * - Throws a `RequestError` if there is no valid reply.
 */
export function postHttp(url: string, fields: Fields) {
  const { platform, version } = appInfo()
  const apptype = platform === 'ios' ? clientTypes.iphone : clientTypes.android
  Object.assign(fields, { appAccount, appPassword, apptype, version })
  return post(url, fields)
}

// A few actions expect only the account of the app, without platform and version.

export const postWithAppAccount = (url: string, fields: Fields) =>
  post(url, { ...fields, appAccount, appPassword })
export const getWithAppAccount = (url: string, fields: Fields) =>
  readReply(fetch(`${url}?${encode({ ...fields, appAccount, appPassword })}`))

/**
 * Makes a save safe to retry. All tries are sent with the same key until one of them succeeds, and the service runs the save
 * only once per key. Pass the same object for each try: `callService` updates it.
 */
export interface IdempotencyState {
  /** The idempotency key. Created by the first try, and removed after a success. */
  save_key?: string
  /** Whether the last try has had no reply. The service may have run it nevertheless. */
  isReplyLost?: boolean
  /** Reload flags to raise if the app learns of the success only later. */
  flags?: Flag[]
}

export interface CallOptions {
  /** Shows the loading overlay during the call. A string is shown as its text. */
  overlay?: boolean | string
  /** Whether the action needs a session, which is the default. Without one, the sign-in page opens and nothing is sent. */
  session?: boolean
  /** Function that sends the request. `postHttp` by default. */
  via?: typeof postHttp
  /** For saves: makes them safe to retry, and makes sure that the user learns the result. */
  idempotency?: IdempotencyState
  /** If the service refuses: 'toast' (default) shows its message, 'silent' nothing. A function handles the refusal itself. */
  refused?: 'toast' | 'silent' | ((reply: Reply) => void)
  /**
   * If there is no valid reply: 'toast' (default) shows the error, 'silent' nothing, any other string is shown itself. A
   * function handles the error itself.
   */
  failed?: 'toast' | 'silent' | (string & {}) | ((error: RequestError) => void)
}

/** Options for a call that shows no message, whether the service refuses or can't be reached. */
export const silent = { refused: 'silent', failed: 'silent' } as const

/** Number of requests that have brought no valid reply since the app was started. A refusal is a valid reply. */
export let failedRequestCount = 0

/** Returns the request fields that identify the current user and book. `callService` adds them to each request. */
export const sessionFields = () => ({
  userId: getGlobalUserInfo()?.UserId,
  encryptKey: getEncryptKey(),
  book_id: getBookId(),
})

/**
 * Calls an action of a service, such as `callService(UserServiceUrl, 'GetUserInfo', { id })`, and resolves with the reply.
 * Resolves with null in these cases:
 * - The service refuses or can't be reached. The user gets a message, unless `options` say otherwise.
 * - Nobody is signed in. The sign-in page opens.
 */
export async function callService<Address extends string, Action extends string>(
  url: Address,
  action: ActionName<Address, Action>,
  fields?: Fields,
  options?: CallOptions,
): Promise<SuccessReply<ReplyOf<Address, Action>> | null>
export async function callService(
  url: string,
  action: string,
  fields: Fields = {},
  options: CallOptions = {},
): Promise<Reply | null> {
  const { session = true, via = postHttp, idempotency, refused = 'toast', failed = 'toast' } = options
  if (session && !getGlobalUserInfo()) {
    if (topPage()?.name !== 'login') replacePage('login')
    return null
  }
  const handleRefusal = (reply: Reply) => {
    if (typeof refused === 'function') refused(reply)
    else if (refused === 'toast') toast(reply.ReturnMessage)
    return null
  }
  if (session && !areOpenPagesOfCurrentSession())
    return handleRefusal({
      ReturnValue: 'false',
      ReturnMessage: '其他窗口已切换账号或账本,请回到首页后重新打开本页',
    })

  const pageName = topPage()?.name
  const sessionBefore = readSession()
  const hideOverlay = options.overlay
    ? showOverlay(options.overlay === true ? undefined : options.overlay)
    : () => {}
  if (idempotency) idempotency.save_key ??= crypto.getRandomValues(new Uint32Array(4)).join('')
  try {
    const request = via(url, {
      action,
      ...(session && sessionFields()),
      ...fields,
      ...(idempotency && { save_key: idempotency.save_key }),
    })
    if (idempotency && session) trackSave(idempotency.save_key!, idempotency.flags ?? [], request)
    const { data } = await request
    hideOverlay()
    const hasSucceeded = data.ReturnValue === 'true'
    if (idempotency) idempotency.isReplyLost = false
    if (idempotency && hasSucceeded) idempotency.save_key = undefined
    const hasSwitchedSession = session && readSession() !== sessionBefore
    if (hasSwitchedSession) {
      // The user has switched the book or the account meanwhile. Only the result of a save still matters.
      if (idempotency) toast(hasSucceeded ? '切换前提交的内容已保存' : data.ReturnMessage)
      return null
    }
    return hasSucceeded ? data : handleRefusal(data)
  } catch (error) {
    hideOverlay()
    if (!(error instanceof RequestError)) throw error
    failedRequestCount++
    if (idempotency) idempotency.isReplyLost = true
    console.error('request fail', error.message, `pages/${pageName}/${pageName}`)
    if (typeof failed === 'function') failed(error)
    else if (failed !== 'silent') toast(failed === 'toast' ? error.message : failed)
    return null
  }
}
