import { createHash, randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto'
import { refuse } from './refusal'

// Hashes passwords and other secrets, and limits how often one can be guessed.
//
// A hash is slow on purpose, and actions run in synchronous transactions: hashing there would block all users. So
// `runWithHashing` lets an action run until it needs a hash, rolls it back, computes the hash in the background and runs the
// action again. Actions needn't care, as long as they have no effects outside of the database but `log` and `discardFiles`.

/** State of one call of `runWithHashing`, for all runs of its action. */
interface HashingRun {
  /** The hashes that have been computed, by `hashKey`. */
  hashes: Map<string, Buffer>
  /** Salts for new secrets, in the order in which the action hashes them. They have to be the same in each run. */
  salts: Buffer[]
  /** How many of the salts the current run has used. */
  usedSalts: number
  /** Result of the last verification. */
  isVerified?: boolean
  /** Seconds that the client has to wait after too many failures. */
  waitSeconds: number
}
/** Set while an action runs within `runWithHashing`. Otherwise hashes are computed at once, as in tests and seed data. */
let currentRun: HashingRun | undefined

/** Thrown to interrupt an action that needs a hash. */
class HashPending extends Error {
  constructor(
    readonly secret: string,
    readonly salt: Buffer,
    /** Identifies the secret that is checked, to count wrong guesses. Not set for a new secret. */
    readonly target?: string,
  ) {
    super('This hash has to be computed outside of the transaction.')
  }
}
const hashKey = (secret: string, salt: Buffer) => `${salt.toString('hex')} ${secret}`

function getHash(secret: string, salt: Buffer, target?: string): Buffer {
  if (!currentRun) return scryptSync(secret, salt, 32)
  if (currentRun.waitSeconds) refuse(`密码错误次数过多,请${currentRun.waitSeconds}秒后再试`, { is_paused: 1 })
  const hash = currentRun.hashes.get(hashKey(secret, salt))
  if (!hash) throw new HashPending(secret, salt, target)
  return hash
}

/** Hashes a secret, and returns the hash to store. Check secrets against this hash with `verifySecret`. */
export function hashSecret(secret: string): string {
  const salt = currentRun ? (currentRun.salts[currentRun.usedSalts++] ??= randomBytes(16)) : randomBytes(16)
  return `${salt.toString('hex')}:${getHash(secret, salt).toString('hex')}`
}

/**
 * Returns whether a secret is right, by `storedHash`, the result of `hashSecret`.
 * - For an unknown user, leave out `storedHash` and pass the `loginName` that was entered. The result is false, and the
 *   attempt takes as long as one for a known user.
 * - After several wrong secrets within `runWithHashing`, throws a refusal for up to a minute, even if the secret is right.
 */
export function verifySecret(secret: string, storedHash?: string, loginName = ''): boolean {
  const [salt = '', hash = ''] = (storedHash ?? `${'0'.repeat(32)}:${'0'.repeat(64)}`).split(':')
  const computed = getHash(secret, Buffer.from(salt, 'hex'), storedHash ? salt : `no ${loginName}`)
  const isVerified = timingSafeEqual(computed, Buffer.from(hash, 'hex'))
  if (currentRun) currentRun.isVerified = isVerified
  return isVerified
}

/** Limits the attempts to guess one secret from one address. They are checked one after the other. */
interface RateLimit {
  /** Resolves when the last attempt so far has been checked. */
  lastAttempt: Promise<unknown>
  /** Failed attempts since the last successful one. */
  failures: number
  blockedUntil: number
  expiresAt: number
}
/** By a hash of address and secret: the login name in it may be of any length. The one used last is the last in the map. */
export type RateLimits = Map<string, RateLimit>
const minute = 60_000
const maxCounts = { rateLimits: 100_000, queued: 200 }

/** Returns the rate limit for an address and a secret, and deletes those that have expired. */
function getRateLimit(rateLimits: RateLimits, name: string): RateLimit {
  const key = createHash('sha256').update(name).digest('base64')
  const rateLimit = rateLimits.get(key) ?? {
    lastAttempt: Promise.resolve(),
    failures: 0,
    blockedUntil: 0,
    expiresAt: 0,
  }
  rateLimits.delete(key)
  rateLimits.set(key, rateLimit) // moves it to the end
  rateLimit.expiresAt = Date.now() + 15 * minute
  // The map is in the order of use, so the expired ones come first.
  for (const [oldKey, { expiresAt }] of rateLimits)
    if (expiresAt < Date.now() || rateLimits.size > maxCounts.rateLimits) rateLimits.delete(oldKey)
    else break
  return rateLimit
}

/**
 * Counts an attempt in the rate limit. From the fifth failure on, the client has to wait: a second, then twice as long each
 * time, up to a minute.
 */
function countAttempt(rateLimit: RateLimit, isVerified: boolean): void {
  rateLimit.failures = isVerified ? 0 : rateLimit.failures + 1
  if (rateLimit.failures >= 5)
    rateLimit.blockedUntil = Date.now() + Math.min(1000 * 2 ** (rateLimit.failures - 5), minute)
}

/**
 * Requests that wait for a free slot to compute a hash. The newest is served first, so that a user can sign in during a
 * flood of attempts. If the queue is full, the oldest is refused.
 */
const queue: ((outcome: { isServed: boolean }) => void)[] = []
let freeSlots = 3

async function computeHash({ secret, salt }: HashPending): Promise<Buffer> {
  if (freeSlots) freeSlots--
  else {
    if (queue.length >= maxCounts.queued) queue.shift()!({ isServed: false })
    const { isServed } = await new Promise<{ isServed: boolean }>((resolve) => queue.push(resolve))
    if (!isServed) refuse('当前登录人数过多,请稍后再试')
  }
  return new Promise((resolve, reject) =>
    scrypt(secret, salt, 32, (error, hash) => {
      const serveNext = queue.pop()
      if (serveNext) serveNext({ isServed: true })
      else freeSlots++
      if (error) reject(error)
      else resolve(hash)
    }),
  )
}

/**
 * Runs `action`, and resolves with its result. `action` may call `hashSecret` and `verifySecret` without blocking other
 * requests.
 * - Each new hash interrupts `action` with an error, and `action` runs again from the start. So `action` must not catch
 *   unknown errors, and has to make its changes in a transaction.
 * - `address`: the client's address. After several wrong secrets for one user, further attempts for this user from this
 *   address are refused for up to a minute.
 * - `rateLimits`: counts the wrong secrets. Pass the same map to all calls.
 */
export async function runWithHashing<T>(
  rateLimits: RateLimits,
  address: string,
  action: () => T,
): Promise<T> {
  const state: HashingRun = { hashes: new Map(), salts: [], usedSalts: 0, waitSeconds: 0 }
  const run = () => {
    currentRun = state
    state.usedSalts = 0
    try {
      return { result: action() }
    } catch (error) {
      if (error instanceof HashPending) return error
      throw error
    } finally {
      currentRun = undefined
    }
  }
  let outcome = run()
  let rateLimit: RateLimit | undefined
  let finishAttempt = () => {}
  try {
    while (!('result' in outcome)) {
      if (outcome.target && !rateLimit) {
        rateLimit = getRateLimit(rateLimits, `${address} ${outcome.target}`)
        // Waits for earlier attempts, since they may block this one. Later attempts wait until this one is finished.
        const { lastAttempt } = rateLimit
        rateLimit.lastAttempt = new Promise<void>((resolve) => (finishAttempt = resolve))
        await lastAttempt
        const left = rateLimit.blockedUntil - Date.now()
        // More than a minute is left only if the clock was set back.
        if (left <= minute) state.waitSeconds = Math.ceil(Math.max(0, left) / 1000)
      }
      // A blocked attempt needs no hash: the next run refuses it.
      if (!state.waitSeconds)
        state.hashes.set(hashKey(outcome.secret, outcome.salt), await computeHash(outcome))
      outcome = run()
    }
    if (rateLimit && !state.waitSeconds && state.isVerified !== undefined)
      countAttempt(rateLimit, state.isVerified)
    return outcome.result
  } finally {
    finishAttempt()
  }
}
