import { createHash, randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { refuse } from './refusal'

// What is kept of a password takes long to work out, on purpose. Within a transaction everybody would wait for it. So
// an action that needs a hash breaks off, the hash is worked out beside, and the action begins anew. Rooms needn't know
// of it: what an action tells and discards waits for its end.

interface Sheet {
  hashes: Map<string, Buffer>
  /** Of what is to be kept, in the order in which the action asks. */
  salts: Buffer[]
  asked: number
  /** What the last secret that was tried has come to. */
  fits?: boolean
  /** How many seconds whoever asks has to wait. */
  pause: number
}
/** What has been worked out for the action that runs. Without a sheet it works everything out itself. */
let sheet: Sheet | undefined

class NotWorkedOut extends Error {
  constructor(
    readonly secret: string,
    readonly salt: Buffer,
    /** Which secret this is a try at; none where a new one is to be kept. */
    readonly tried?: string,
  ) {
    super('This hash is worked out outside the transaction.')
  }
}
const entry = (secret: string, salt: Buffer) => `${salt.toString('hex')} ${secret}`

function hashOf(secret: string, salt: Buffer, tried?: string): Buffer {
  if (!sheet) return scryptSync(secret, salt, 32)
  if (sheet.pause) refuse(`密码错误次数过多,请${sheet.pause}秒后再试`, { is_paused: 1 })
  const hash = sheet.hashes.get(entry(secret, salt))
  if (!hash) throw new NotWorkedOut(secret, salt, tried)
  return hash
}

/** What is kept of a secret: its salted hash. */
export function hashSecret(secret: string): string {
  const salt = sheet ? (sheet.salts[sheet.asked++] ??= randomBytes(16)) : randomBytes(16)
  return `${salt.toString('hex')}:${hashOf(secret, salt).toString('hex')}`
}

/** Where nothing is kept under a name, nothing fits, and finding that out takes as long. */
export function secretFits(secret: string, kept?: string, name = ''): boolean {
  const [salt = '', hash = ''] = (kept ?? `${'0'.repeat(32)}:${'0'.repeat(64)}`).split(':')
  const worked = hashOf(secret, Buffer.from(salt, 'hex'), kept ? salt : `no ${name}`)
  const fits = timingSafeEqual(worked, Buffer.from(hash, 'hex'))
  if (sheet) sheet.fits = fits
  return fits
}

/**
 * Who tries a secret from an address, whatever else the request says, has the tries looked at one by one, and after some
 * wrong ones has to wait for the next.
 */
interface Trier {
  turn: Promise<unknown>
  wrong: number
  free: number
  forgotten: number
}
/** By a hash of what tells them apart: a stranger may choose any name, however long. */
export type Triers = Map<string, Trier>
const minute = 60_000
const most = { triers: 100_000, waiting: 200 }

function trierOf(triers: Triers, name: string): Trier {
  const hash = createHash('sha256').update(name).digest('base64')
  const trier = triers.get(hash) ?? { turn: Promise.resolve(), wrong: 0, free: 0, forgotten: 0 }
  triers.delete(hash)
  triers.set(hash, trier) // the last of them
  trier.forgotten = Date.now() + 15 * minute
  for (const [key, { forgotten }] of triers)
    if (forgotten < Date.now() || triers.size > most.triers) triers.delete(key)
    else break
  return trier
}
function judge(trier: Trier, fits: boolean): void {
  trier.wrong = fits ? 0 : trier.wrong + 1
  if (trier.wrong >= 5) trier.free = Date.now() + Math.min(1000 * 2 ** (trier.wrong - 5), minute)
}

/**
 * A few hashes at a time, the newest question first: who comes during a flood of names needn't wait for its end. Whoever has
 * waited longest is turned away when there are too many.
 */
const waiting: ((isTurn: boolean) => void)[] = []
let places = 3

async function workOut({ secret, salt }: NotWorkedOut): Promise<Buffer> {
  if (places) places--
  else {
    if (waiting.length >= most.waiting) waiting.shift()!(false)
    const isTurn = await new Promise<boolean>((next) => waiting.push(next))
    if (!isTurn) refuse('当前登录人数过多,请稍后再试')
  }
  return new Promise((done, fail) =>
    scrypt(secret, salt, 32, (error, hash) => {
      const next = waiting.pop()
      if (next) next(true)
      else places++
      if (error) fail(error)
      else done(hash)
    }),
  )
}

/** Runs an action that may need hashes, for whoever asks from an address. Nobody else waits while they are worked out. */
export async function withSecrets<T>(triers: Triers, address: string, action: () => T): Promise<T> {
  const mine: Sheet = { hashes: new Map(), salts: [], asked: 0, pause: 0 }
  const run = () => {
    sheet = mine
    mine.asked = 0
    try {
      return { result: action() }
    } catch (error) {
      if (error instanceof NotWorkedOut) return error
      throw error
    } finally {
      sheet = undefined
    }
  }
  let outcome = run()
  let trier: Trier | undefined
  let next = () => {}
  try {
    while (!('result' in outcome)) {
      if (outcome.tried && !trier) {
        trier = trierOf(triers, `${address} ${outcome.tried}`)
        const { turn } = trier
        trier.turn = new Promise<void>((done) => (next = done))
        await turn
        const left = trier.free - Date.now()
        if (left <= minute) mine.pause = Math.ceil(Math.max(0, left) / 1000) // else the clock was set back
      }
      if (!mine.pause) mine.hashes.set(entry(outcome.secret, outcome.salt), await workOut(outcome))
      outcome = run()
    }
    if (trier && !mine.pause && mine.fits !== undefined) judge(trier, mine.fits)
    return outcome.result
  } finally {
    next()
  }
}
