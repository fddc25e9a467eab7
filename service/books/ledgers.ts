import type { Book } from './book'
import { sql, type Db } from './database'
import { yuan } from './fields'
import { Refusal, refuse } from './refusal'

/** Effects are whole numbers inside: cents, and millionths of a quantity. */
export const cents = 100
export const millionths = 1_000_000

// What a ledger allows its balances to be. Every booking is held to it, whichever record caused it: once, as the
// transaction ends, for on the way there a balance may well be beside itself.

export interface Held {
  /** As the books stand now, and before the transaction: all of the balance, and what the item itself has booked of it. */
  now: Standing
  before: Standing
  item: number
  party: number
  /** The whole book. */
  book: Book
}
interface Standing {
  amount: number
  own: number
  quantity: number
}
/** Gives the text that refuses the transaction, if something does. What brings a balance nearer to its bounds always passes. */
export type Bounds = (held: Held) => string | undefined

interface Ledger {
  hold?: Bounds
  /**
   * The record that a balance belongs to: whoever sees it sees all of the balance, whatever has moved it. That is its
   * `item`, such as a debt or an account; or its `party`, such as who holds an advance; or, where a ledger tells what
   * happened and not what is left, each `record` that has moved it.
   */
  owner: 'item' | 'party' | 'record'
  /** The flows that its readers know: no other moves it. */
  flows?: number[]
}
/** Every ledger by its name. */
export const ledgers = new Map<string, Ledger>()

/** Declares a ledger, and what its balances may be, if not anything. */
export function ledger(name: string, hold?: Bounds, more: Partial<Omit<Ledger, 'hold'>> = {}): void {
  if (ledgers.has(name)) throw new Error(`There are two ledgers named ${name}.`)
  ledgers.set(name, { hold, owner: 'item', ...more })
}

/** For what somebody holds, such as petty cash or the uses of a package: nobody takes more of it than there is. */
export const notBelow0 =
  (told: string | ((held: Held) => string)): Bounds =>
  (held) => {
    const { now, before } = held
    const beyond = (['amount', 'quantity'] as const).some((of) => now[of] < 0 && now[of] < before[of])
    if (beyond) return typeof told === 'string' ? told : told(held)
  }

/** How much of a debt is settled beyond what there is, or with somebody who doesn't owe it. */
const beyond = ({ amount, own }: Standing) => {
  const settled = amount - own
  return own * settled > 0 ? Math.abs(settled) : Math.max(0, Math.abs(settled) - Math.abs(own))
}

/** For what is owed: the item is the debt's record. Nobody settles more of it than there is, nor that of another party. */
export const debts =
  (title: string, told = (settled: string) => `该${title}已核销${settled},请先撤回核销记录`): Bounds =>
  ({ now, before }) => {
    if (beyond(now) <= beyond(before)) return
    const settled = Math.abs(before.amount - before.own)
    return now.own === before.own ? `金额不能大于${title}余额${yuan(before.amount)}` : told(yuan(settled))
  }

interface Touched {
  book: Book
  ledger: string
  item: number
  party: number
  amount: number
  own: number
  quantity: number
}
const touched = new WeakMap<Db, Map<string, Touched>>()

/** Remembers that a record has moved a balance, to be looked at as the transaction ends. */
export function touch(
  book: Book,
  record: number,
  change: { ledger: string; item: number; party: number; amount: number; charge: number; quantity: number },
): void {
  const { ledger, item, party, quantity } = change
  const held = touched.get(book.db)
  if (!held || !ledgers.get(ledger)?.hold) return
  const key = `${book.id} ${ledger} ${item} ${party}`
  const sum = held.get(key) ?? { book, ledger, item, party, amount: 0, own: 0, quantity: 0 }
  const amount = change.amount - change.charge
  sum.amount += amount
  if (record === item) sum.own += amount
  sum.quantity += quantity
  held.set(key, sum)
}

type Place = Pick<Touched, 'book' | 'ledger' | 'item' | 'party'>

/** A balance as it stands, or as some of the records leave it that have moved it. */
const standingOf = ({ book, ledger, item, party }: Place, but = '') =>
  sql(
    book.db,
    `select total(amount - charge) as amount, total(amount - charge) filter (where record = item) as own,
       total(quantity) as quantity
     from effects where book = ? and ledger = ? and item = ? and party = ? ${but}`,
  ).get(book.id, ledger, item, party) as Standing

function holdTo({ book, ledger, item, party }: Place, now: Standing, before: Standing): string | undefined {
  const standing = ({ amount, own, quantity }: Standing) => ({
    amount: amount / cents,
    own: own / cents,
    quantity: quantity / millionths,
  })
  return ledgers.get(ledger)?.hold?.({
    now: standing(now),
    before: standing(before),
    item,
    party,
    book: book.whole,
  })
}

function hold(touched: Touched): string | undefined {
  const now = standingOf(touched)
  return holdTo(touched, now, {
    amount: now.amount - touched.amount,
    own: now.own - touched.own,
    quantity: now.quantity - touched.quantity,
  })
}

/** Whether a balance would be beyond its bounds without some records: `going` asks for their ids. */
export const needs = (place: Place, going: string) =>
  !!holdTo(place, standingOf(place, `and record not in (${going})`), standingOf(place))

/** Runs a change of the books: it is kept whole, within the bounds of every ledger, or not at all. */
export function transact<T>(db: Db, run: () => T): T {
  if (db.inTransaction) return run()
  return db
    .transaction(() => {
      const held = new Map<string, Touched>()
      touched.set(db, held)
      try {
        const done = run()
        for (const each of held.values()) {
          const told = hold(each)
          if (told) refuse(told)
        }
        return done
      } finally {
        touched.delete(db)
      }
    })
    .immediate()
}

const undone = new Error('Only tried.')

/**
 * What would refuse a change if it were made now; nothing of it is kept. For what is planned: what balances will be by
 * then nobody knows, so their bounds don't count.
 */
export function wouldRefuse(db: Db, run: () => unknown): string | undefined {
  const held = touched.get(db)
  touched.delete(db)
  try {
    db.transaction(() => {
      run()
      throw undone
    })()
  } catch (error) {
    if (error === undone) return
    if (error instanceof Refusal) return error.message
    throw error
  } finally {
    if (held) touched.set(db, held)
  }
}
