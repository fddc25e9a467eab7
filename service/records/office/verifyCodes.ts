import { randomInt } from 'node:crypto'
import { userTypes } from '../../../src/shared/users'
import { type Db, type RequestFields, refuse, sessions } from '../../core'

// A picture code keeps programs from sending text messages. A code in a text message proves that the user has the mobile
// number. Both are in memory, not in the database: a refused action rolls back its transaction, and the failed try would be
// lost.

interface Code {
  code: string
  triesLeft: number
  expiresAt: number
  /** Set when a picture code was used: it then sends messages only to this mobile number. */
  mobile?: string
}
const minute = 60_000
const codes = new WeakMap<Db, Map<string, Code>>()

/** Returns the codes that haven't expired, by their keys. */
function validCodes(db: Db) {
  const codesByKey = codes.get(db) ?? new Map<string, Code>()
  codes.set(db, codesByKey)
  // The oldest come first.
  for (const [key, { expiresAt }] of codesByKey)
    if (expiresAt < Date.now()) codesByKey.delete(key)
    else break
  return codesByKey
}

/** Times of the latest messages, by mobile number. */
const messageTimes = new WeakMap<Db, Map<string, number[]>>()

/**
 * Limits text messages to a mobile number: five within an hour, then one every 12 minutes. Call it before each message. It
 * counts the message, or refuses it.
 */
export function limitMessages(db: Db, mobile: string): void {
  const timesByMobile = messageTimes.get(db) ?? new Map<string, number[]>()
  messageTimes.set(db, timesByMobile)
  const now = Date.now()
  // Times in the future are from before the clock was set back.
  const times = (timesByMobile.get(mobile) ?? []).filter((time) => time > now - 60 * minute && time <= now)
  const waitingTime = times.length < 5 ? 0 : times.at(-1)! + 12 * minute - now
  if (waitingTime > 0) refuse(`该手机号刚收到多条验证码短信,请${Math.ceil(waitingTime / minute)}分钟后再获取`)
  timesByMobile.set(mobile, [...times, now])
}

/**
 * Creates and returns a random code of `digits` digits. The code is stored under `key` for ten minutes, and replaces an
 * earlier code with this key.
 */
export function createCode(db: Db, key: string, { digits }: { digits: number }): string {
  const code = String(randomInt(10 ** digits)).padStart(digits, '0')
  validCodes(db).set(key, { code, triesLeft: 5, expiresAt: Date.now() + 10 * minute })
  return code
}

/**
 * Returns the entry stored under `key` if `enteredCode` is correct, else undefined. Each code can be checked five times,
 * whether it was entered correctly or not.
 */
export function tryCode(db: Db, key: string, enteredCode: string | undefined): Code | undefined {
  const stored = validCodes(db).get(key)
  return stored && stored.triesLeft-- > 0 && stored.code === enteredCode ? stored : undefined
}

/** Returns the code that the newest picture shows. For tests only. */
export const latestPictureCode = (db: Db) =>
  [...validCodes(db)].findLast(([key]) => key.startsWith('picture'))?.[1].code ?? ''

/**
 * Returns the key of a code in a text message. `code_type` is its purpose, a code from `messageCodeTypes`.
 * `verifyinstanceid` is chosen by the app.
 */
export const messageCodeKey = (
  code_type: number | string | undefined,
  mobile: string,
  verifyinstanceid = '',
) => JSON.stringify([Number(code_type), mobile, verifyinstanceid])

/**
 * Requests whose code was correct. An action can run twice for one request (see core/passwordHashing.ts), but a code is
 * valid once.
 */
const verifiedRequests = new WeakSet<RequestFields>()

/** Number of wrong codes on a day, by mobile number. */
const wrongCodes = new WeakMap<Db, { day: string; countsByMobile: Map<string, number> }>()

/**
 * Refuses a request if its code from a text message is wrong, expired or already used. `request` contains the code as
 * `verifycode` and the id of the message as `verifyinstanceid`. After ten wrong codes on one day, every code for the mobile
 * number is refused. `code_type` is the purpose of the code, from `messageCodeTypes`.
 */
export function requireMessageCode(
  { db, now }: { db: Db; now: string },
  code_type: number,
  mobile: string,
  request: RequestFields,
): void {
  if (verifiedRequests.has(request)) return
  const day = now.slice(0, 10)
  const latest = wrongCodes.get(db)
  const { countsByMobile } = latest?.day === day ? latest : { countsByMobile: new Map<string, number>() }
  wrongCodes.set(db, { day, countsByMobile })
  const wrongCount = countsByMobile.get(mobile) ?? 0
  if (wrongCount >= 10) refuse('该手机号今天输错验证码次数过多,请明天再试')

  const key = messageCodeKey(code_type, mobile, request.verifyinstanceid)
  const wasSent = validCodes(db).has(key)
  if (!tryCode(db, key, request.verifycode)) {
    // Without a message there is no code to guess, so this doesn't count as a wrong one.
    if (wasSent) countsByMobile.set(mobile, wrongCount + 1)
    refuse('验证码错误或已失效,请核对后再试,或重新获取')
  }

  validCodes(db).delete(key)
  countsByMobile.delete(mobile)
  verifiedRequests.add(request)
}

/**
 * Returns the active administrator whose login name is `mobile`. Refuses the request if there is none, or if the request's
 * code from a text message is wrong. `code_type` is the purpose of the code, see `requireMessageCode`.
 */
export function verifyAdministrator(
  context: { db: Db; now: string },
  code_type: number,
  mobile: string,
  request: RequestFields,
): sessions.Person {
  requireMessageCode(context, code_type, mobile, request)
  const person = sessions.personByName(context.db, mobile, context.now)
  if (person?.user.user_type !== userTypes.administrator) refuse('该手机号码不是主账号')
  sessions.requireActiveUser(person)
  return person
}
