import { appInfo } from '@/shell/device/appInfo'
import { overlay, toast } from '@/shell/messages'
import { replacePage, topPage } from '@/shell/pages'
import { withCodes } from './codes'
import type { Flag } from '@/shared/flagNames'
import { keepSave } from './openSaves'
import { isOurs } from './owner'
import type { Known, ReplyOf } from './replies'
import { appAccount, appPassword } from '@/shared/services'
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

/** What a granted action answers. */
export type Answer<Payload> = Payload & Pick<Reply, 'ReturnValue' | 'ReturnMessage'>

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
    .then((text) => {
      const reply = JSON.parse(text, withCodes)
      // Some reports send their figures as a text of its own.
      return String(reply?.data).startsWith('{') ? { ...reply, ...JSON.parse(reply.data, withCodes) } : reply
    })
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

/**
 * What must not happen twice: until the app hears that it was done, every try carries the same key, by which the service
 * knows it again.
 */
export interface Once {
  save_key?: string
  /** The last try has had no reply. */
  lost?: boolean
  /** The reload flags that a success raises, should the app hear of it only later. */
  flags?: Flag[]
}

export interface AskOptions {
  /** Blocks the screen while asking: true, or the text to show. */
  overlay?: boolean | string
  /** Adds the session; without one the sign-in page takes the page's place and nothing is sent. */
  session?: boolean
  via?: typeof postHttp
  /** Makes it a save, which does not happen twice and whose outcome is never passed over. */
  once?: Once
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
export async function ask<Address extends string, Action extends string>(
  address: Address,
  action: Known<Address, Action>,
  fields?: Fields,
  options?: AskOptions,
): Promise<Answer<ReplyOf<Address, Action>> | null>
export async function ask(
  address: string,
  action: string,
  fields: Fields = {},
  options: AskOptions = {},
): Promise<Reply | null> {
  const { session = true, via = postHttp, once, refused = 'toast', failed = 'toast' } = options
  if (session && !getGlobalUserInfo()) {
    if (topPage()?.name !== 'login') replacePage('login')
    return null
  }
  const refuse = (reply: Reply) => {
    if (typeof refused === 'function') refused(reply)
    else if (refused === 'toast') toast(reply.ReturnMessage)
    return null
  }
  if (session && !isOurs())
    return refuse({
      ReturnValue: 'false',
      ReturnMessage: '其他窗口已切换账号或账本,请回到首页后重新打开本页',
    })

  const source = topPage()?.name
  const before = asker()
  const lift = options.overlay ? overlay(options.overlay === true ? undefined : options.overlay) : () => {}
  if (once) once.save_key ??= crypto.getRandomValues(new Uint32Array(4)).join('')
  try {
    const request = via(address, {
      action,
      ...(session && sessionFields()),
      ...fields,
      ...(once && { save_key: once.save_key }),
    })
    if (once && session) keepSave(once.save_key!, once.flags ?? [], request)
    const { data } = await request
    lift()
    const granted = data.ReturnValue === 'true'
    if (once) once.lost = false
    if (once && granted) once.save_key = undefined
    if (session && asker() !== before) {
      // The user has left the book or the company meanwhile, where only the outcome of a save still counts.
      if (once) toast(granted ? '切换前提交的内容已保存' : data.ReturnMessage)
      return null
    }
    return granted ? data : refuse(data)
  } catch (error) {
    lift()
    if (!(error instanceof RequestFailure)) throw error
    if (once) once.lost = true
    console.error('request fail', error.message, `pages/${source}/${source}`)
    if (typeof failed === 'function') failed(error)
    else if (failed !== 'silent') toast(failed === 'toast' ? error.message : failed)
    return null
  }
}
