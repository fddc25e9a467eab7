import { appInfo } from '@/shell/device/appInfo'
import { overlay, toast } from '@/shell/messages'
import { replacePage, topPage } from '@/shell/pages'
import { withCodes } from './codes'
import { appAccount, appPassword } from './services'
import { getBookId, getEncryptKey, getGlobalUserInfo } from './session'

/** A flat record; every value travels as text, an absent one not at all. */
export type Fields = Record<string, unknown>

/** What a service answers. */
export interface Reply {
  ReturnValue: string
  ReturnMessage: string
  ReturnData?: string
  RecordCount?: number | string
  [payload: string]: any
}

export interface Completion {
  data: Reply
  statusCode: number
  header: Headers
}

/** The failure of a request that brought no usable answer. */
export class RequestFailure extends Error {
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

async function complete(request: Promise<Response>): Promise<Completion> {
  const response = await request.catch(() => {
    throw new RequestFailure('网络连接失败,请检查网络')
  })
  if (response.status !== 200) throw new RequestFailure(`服务异常(${response.status})`, response.status)
  const data = await response
    .text()
    .then((text) => JSON.parse(text, withCodes))
    .catch(() => null)
  if (!data || typeof data !== 'object') throw new RequestFailure('服务返回异常', response.status)
  return { data, statusCode: response.status, header: response.headers }
}

const send = (address: string, fields: Fields) =>
  complete(fetch(address, { method: 'POST', body: encode(fields) }))

/** Posts the fields with the client fields that every service asks for. */
export function postHttp(address: string, fields: Fields) {
  const { platform, version } = appInfo()
  Object.assign(fields, { appAccount, appPassword, apptype: platform === 'ios' ? 5 : 3, version })
  return send(address, fields)
}

/** The few requests that carry the app's account and nothing else of the client. */
export const postDirect = (address: string, fields: Fields) =>
  send(address, { ...fields, appAccount, appPassword })
export const getDirect = (address: string, fields: Fields) =>
  complete(fetch(`${address}?${encode({ ...fields, appAccount, appPassword })}`))

export interface AskOptions {
  /** Blocks the screen while asking: true, or the text to show. */
  overlay?: boolean | string
  /** Adds the session; without one the sign-in page takes the page's place and nothing is sent. */
  session?: boolean
  via?: typeof postHttp
  /**
   * For what must not happen twice: until the app hears that it was done, every try carries the same key, by which
   * the service knows it again.
   */
  once?: { save_key?: string }
  /** A refusal shows its message; 'silent' nothing; a function makes it the page's to handle. */
  refused?: 'toast' | 'silent' | ((reply: Reply) => void)
  /** A failed request shows its error; 'silent' nothing; a text that text; a function makes it the page's. */
  failed?: 'toast' | 'silent' | (string & {}) | ((error: RequestFailure) => void)
}

export const sessionFields = () => ({
  userId: getGlobalUserInfo()?.UserId,
  encryptKey: getEncryptKey(),
  book_id: getBookId(),
})
const asker = () => Object.values(sessionFields()).join()

/**
 * Asks a service for one action. The reply when it is granted; null when it was refused or failed,
 * which the user then knows already.
 */
export async function ask(address: string, action: string, fields: Fields = {}, options: AskOptions = {}) {
  const { session = true, via = postHttp, once, refused = 'toast', failed = 'toast' } = options
  if (session && !getGlobalUserInfo()) {
    if (topPage()?.name !== 'login') replacePage('login')
    return null
  }
  const source = topPage()?.name
  const before = asker()
  const lift = options.overlay ? overlay(options.overlay === true ? undefined : options.overlay) : () => {}
  if (once) once.save_key ??= crypto.getRandomValues(new Uint32Array(4)).join('')
  try {
    const { data } = await via(address, { action, ...(session && sessionFields()), ...fields, ...once })
    lift()
    if (session && asker() !== before) return null // the user has left the book or the company meanwhile
    if (data.ReturnValue === 'true') {
      if (once) once.save_key = undefined
      return data
    }
    if (typeof refused === 'function') refused(data)
    else if (refused === 'toast') toast(data.ReturnMessage)
  } catch (error) {
    lift()
    if (!(error instanceof RequestFailure)) throw error
    console.error('request fail', error.message, `pages/${source}/${source}`)
    if (typeof failed === 'function') failed(error)
    else if (failed !== 'silent') toast(failed === 'toast' ? error.message : failed)
  }
  return null
}
