import { randomInt } from 'node:crypto'
import { type Db, type RequestFields, refuse, sessions } from '../../core'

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
  // What seems to lie ahead is from before the clock was set back.
  const times = (all.get(mobile) ?? []).filter((time) => time > now - 60 * minute && time <= now)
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

/** Requests that have proven their number: they may begin anew (see core/passwordHashing.ts), their code doesn't. */
const proven = new WeakSet<RequestFields>()

/** How many wrong codes were tried for each number on a day. */
const wrong = new WeakMap<Db, { day: string; tries: Map<string, number> }>()

/**
 * Refuses whoever has not typed the code of the last message to this number. It serves once. Who goes on guessing, with one
 * message after the other, guesses in vain until the next day.
 */
export function proveNumber(
  { db, now }: { db: Db; now: string },
  code_type: number,
  mobile: string,
  fields: RequestFields,
): void {
  if (proven.has(fields)) return
  const day = now.slice(0, 10)
  const today = wrong.get(db)?.day === day ? wrong.get(db)! : { day, tries: new Map<string, number>() }
  wrong.set(db, today)
  const tries = today.tries.get(mobile) ?? 0
  if (tries >= 10) refuse('该手机号今天输错验证码次数过多,请明天再试')
  const key = keyOf(code_type, mobile, fields.verifyinstanceid)
  const isAsked = codesOf(db).has(key)
  if (!tryCode(db, key, fields.verifycode)) {
    // Where no message has gone out there is nothing to guess, and nobody to keep out.
    if (isAsked) today.tries.set(mobile, tries + 1)
    refuse('验证码错误或已失效,请核对后再试,或重新获取')
  }
  codesOf(db).delete(key)
  today.tries.delete(mobile)
  proven.add(fields)
}

/** The administrator who signs in under a number. Whoever hasn't proven to hold it isn't told whose it is. */
export function provenAdministrator(
  around: { db: Db; now: string },
  code_type: number,
  mobile: string,
  fields: RequestFields,
): sessions.Person {
  proveNumber(around, code_type, mobile, fields)
  const person = sessions.personByName(around.db, mobile, around.now)
  if (person?.user.user_type !== 1) refuse('该手机号码不是主账号')
  sessions.requireActiveUser(person)
  return person
}
