import { randomInt } from 'node:crypto'
import { type Db, type Request, refuse, sessions } from '../../books'

// A picture code keeps machines from sending text messages, a code in a message proves that somebody holds the
// number. Both are kept in memory for some minutes: a refused action would take back what it has written of a
// wrong try.

interface Code {
  code: string
  /** How often it may still be tried. */
  left: number
  until: number
  /** The one number that a solved picture sends messages to. */
  mobile?: string
}
const minute = 60_000
const codes = new WeakMap<Db, Map<string, Code>>()

function codesOf(db: Db) {
  const all = codes.get(db) ?? new Map<string, Code>()
  codes.set(db, all)
  // The oldest come first.
  for (const [key, { until }] of all)
    if (until < Date.now()) all.delete(key)
    else break
  return all
}

/** When a number was sent its last messages. */
const sent = new WeakMap<Db, Map<string, number[]>>()

/**
 * A number gets a few messages at once and then one now and again, whoever asks for them and with however many pictures:
 * nobody floods it, or keeps its holder waiting for long.
 */
export function needRest(db: Db, mobile: string): void {
  const all = sent.get(db) ?? new Map<string, number[]>()
  sent.set(db, all)
  const now = Date.now()
  const times = (all.get(mobile) ?? []).filter((time) => time > now - 60 * minute)
  const rest = times.length < 5 ? 0 : times.at(-1)! + 12 * minute - now
  if (rest > 0) refuse(`该手机号刚收到多条验证码短信,请${Math.ceil(rest / minute)}分钟后再获取`)
  all.set(mobile, [...times, now])
}

export function newCode(db: Db, key: string, digits: number): string {
  const code = String(randomInt(10 ** digits)).padStart(digits, '0')
  codesOf(db).set(key, { code, left: 5, until: Date.now() + 10 * minute })
  return code
}

/** The code when it was typed right. Every question uses up one of its tries. */
export function tryCode(db: Db, key: string, typed: string | undefined): Code | undefined {
  const kept = codesOf(db).get(key)
  return kept && kept.left-- > 0 && kept.code === typed ? kept : undefined
}

/** What the newest picture shows, for tests that cannot look at it. */
export const pictureCode = (db: Db) =>
  [...codesOf(db)].findLast(([key]) => key.startsWith('picture'))?.[1].code ?? ''

/** What a message is asked for: registration 1, recovery 2, cancellation 3, a new number 4, clearing a book 5. */
export const keyOf = (code_type: number | string | undefined, mobile: string, verifyinstanceid = '') =>
  JSON.stringify([Number(code_type), mobile, verifyinstanceid])

/** Requests that have proven their number: they may begin anew (see books/secrets.ts), their code doesn't. */
const proven = new WeakSet<Request>()

/** Refuses whoever has not typed the code of the last message to this number. It serves once. */
export function proveNumber(db: Db, code_type: number, mobile: string, fields: Request): void {
  if (proven.has(fields)) return
  const key = keyOf(code_type, mobile, fields.verifyinstanceid)
  if (!tryCode(db, key, fields.verifycode)) refuse('验证码错误或已失效,请核对后再试,或重新获取')
  codesOf(db).delete(key)
  proven.add(fields)
}

/** The administrator who signs in under a number. Whoever hasn't proven to hold it isn't told whose it is. */
export function provenAdministrator(
  db: Db,
  code_type: number,
  mobile: string,
  fields: Request,
  now: string,
): sessions.Person {
  proveNumber(db, code_type, mobile, fields)
  const person = sessions.personByName(db, mobile, now)
  if (person?.user.user_type !== 1) refuse('该手机号码不是主账号')
  sessions.needOpen(person)
  return person
}
