import type { Book } from './book'
import { sql, type Db } from './database'
import { requireLedger } from './declarations'
import { round } from './fields'
import type { Effect } from './kind'
import { updateCachedBalances } from './ledgerFields'
import { centsPerYuan, ledgers, millionthsPerUnit, scheduleBalanceCheck } from './ledgers'

// The effects of a record are its postings to the ledgers. The table `effects` holds the current ones. The table
// `movements` logs every change of a balance, except in ledgers that only list events.

type StoredEffect = Required<Effect>

/**
 * Adds the SQL functions `yuan` and `units`, which convert stored whole numbers to amounts and quantities. Convert sums
 * instead of single numbers, to avoid rounding errors: `yuan(total(amount))`, `units(total(quantity))`.
 */
export function registerUnitFunctions(db: Db): void {
  const divideBy = (scale: number) => (sum: number | null) => (sum === null ? null : sum / scale)
  db.function('yuan', { deterministic: true }, divideBy(centsPerYuan))
  db.function('units', { deterministic: true }, divideBy(millionthsPerUnit))
}

const measures = ['amount', 'charge', 'quantity'] as const
const balanceKey = (row: StoredEffect) => `${row.ledger} ${row.item} ${row.party} ${row.flow}`

function toStoredEffect(effect: Effect): StoredEffect {
  const { ledger, item = 0, party = 0, flow = 0, amount = 0, charge = 0, quantity = 0 } = effect
  requireLedger(ledger, flow)
  return {
    ledger,
    item,
    party,
    flow,
    amount: round(amount * centsPerYuan, 0),
    charge: round(charge * centsPerYuan, 0),
    quantity: round(quantity * millionthsPerUnit, 0),
  }
}

/** Merges the effects on the same balance and flow, and leaves out those that add up to 0. */
function sumByBalance(rows: StoredEffect[]): Map<string, StoredEffect> {
  const sums = new Map<string, StoredEffect>()
  for (const row of rows) {
    const sum = sums.get(balanceKey(row))
    if (sum) for (const measure of measures) sum[measure] += row[measure]
    else sums.set(balanceKey(row), { ...row })
  }
  for (const [key, row] of sums) if (measures.every((measure) => row[measure] === 0)) sums.delete(key)
  return sums
}

/**
 * Why a record is posted again, as the log of movements shows it. '删除' (deleted) and '撤销' (revoked) are logged only if
 * the record has no effects left. '重算' is a recalculation of all records.
 */
export type PostingReason = '删除' | '撤销' | '重算'

interface PostingContext {
  book: Book
  record: number
  date: string
  user_id: number
  time: string
  /** Ledgers in which the record keeps its postings. */
  lockedLedgers?: Set<string>
}

interface PostedChanges {
  hasNewEffects: boolean
  /** First day with another quantity, by the ids of products. Only in ledgers that determine what goods cost. */
  goodsMovedSince: Map<number, string>
}

/**
 * Replaces the postings of a record in the ledgers with `effects`, and returns what has changed. Each change of a balance is
 * logged with one of these operations:
 * - '新增' (added): the record had no postings before.
 * - '修改' (changed): the record had postings before, and still has some.
 * - `reason`: the record has no postings any more.
 * With the `reason` '重算' (recalculated), every change is logged as '重算', and the balance rules aren't checked.
 */
export function postEffects(
  context: PostingContext,
  effects: Effect[],
  reason: PostingReason,
): PostedChanges {
  const { record, date, user_id, time, lockedLedgers } = context
  const { db, id: book } = context.book
  const posted = sql(
    db,
    'select ledger, item, party, flow, amount, charge, quantity, date from effects where record = ?',
  ).all(record) as (StoredEffect & { date: string })[]
  const before = sumByBalance(posted)
  const after = sumByBalance(effects.map(toStoredEffect))
  const goodsMovedSince = new Map<number, string>()
  if (!before.size && !after.size) return { hasNewEffects: false, goodsMovedSince }

  const operation = describeChange({ hadPostings: before.size > 0, hasPostings: after.size > 0 }, reason)
  const formerDate = posted[0]?.date ?? date
  const hasNewDate = formerDate !== date
  const since = (formerDate < date ? formerDate : date).slice(0, 10)
  const remove = sql(
    db,
    `delete from effects where record = @record and ledger = @ledger and item = @item and party = @party and flow = @flow`,
  )
  const insert = sql(
    db,
    `insert into effects (record, book, ledger, item, party, flow, amount, charge, quantity, date)
     values (@record, @book, @ledger, @item, @party, @flow, @amount, @charge, @quantity, @date)`,
  )
  let hasNewEffects = false
  for (const key of new Set([...before.keys(), ...after.keys()])) {
    const old = before.get(key)
    const now = after.get(key)
    const change = calculateChange(old, now)
    if (lockedLedgers?.has(change.ledger)) continue
    const isSame = measures.every((measure) => change[measure] === 0)
    if (isSame && !hasNewDate) continue
    hasNewEffects = true
    if (old) remove.run({ ...old, record })
    if (now) insert.run({ ...now, record, book, date })
    const { owner, determinesCosts, updateDependents } = ledgers.get(change.ledger)!
    // The opening stock of a product has always been there.
    if ((change.quantity || hasNewDate) && determinesCosts?.(context.book))
      goodsMovedSince.set(change.item, change.item === record ? '' : since)
    if (isSame) continue
    if (owner !== 'record') addMovement(db, { ...change, book, record, operation, user_id, time })
    updateCachedBalances(context.book, change)
    if (reason === '重算') continue
    scheduleBalanceCheck(context.book, record, change)
    updateDependents?.(change.item, context.book.withHiddenRecords)
  }
  return { hasNewEffects, goodsMovedSince }
}

/** Returns what a record posts now less what it has posted before, for one balance. At least one of the two exists. */
function calculateChange(old: StoredEffect | undefined, now: StoredEffect | undefined): StoredEffect {
  const change = { ...(now ?? old!) }
  for (const measure of measures) change[measure] = (now?.[measure] ?? 0) - (old?.[measure] ?? 0)
  return change
}

function describeChange(
  { hadPostings, hasPostings }: { hadPostings: boolean; hasPostings: boolean },
  reason: PostingReason,
): string {
  if (reason === '重算') return reason
  if (!hadPostings) return '新增'
  return hasPostings ? '修改' : reason
}

type Movement = StoredEffect & {
  book: number
  record: number
  operation: string
  user_id: number
  time: string
}

/** Logs a change of a balance, with the new balances of its item and of the whole ledger. */
function addMovement(db: Db, movement: Movement): void {
  const { book, ledger, item, amount, charge } = movement
  const findLast = (column: 'balance' | 'total_balance', where: string, ...values: unknown[]) =>
    (sql(db, `select ${column} from movements where ${where} order by id desc limit 1`)
      .pluck()
      .get(...values) as number | undefined) ?? 0
  const balanceBefore = findLast('balance', 'book = ? and ledger = ? and item = ?', book, ledger, item)
  const totalBefore = findLast('total_balance', 'book = ? and ledger = ?', book, ledger)
  sql(
    db,
    `insert into movements (book, ledger, item, party, flow, amount, charge, quantity, record, operation, user_id, time,
       balance, total_balance)
     values (@book, @ledger, @item, @party, @flow, @amount, @charge, @quantity, @record, @operation, @user_id, @time,
       @balance, @total_balance)`,
  ).run({
    ...movement,
    balance: balanceBefore + amount - charge,
    total_balance: totalBefore + amount - charge,
  })
}

/**
 * Recalculates the balance after each entry in `movements`, the log of balance changes. Call it after entries were deleted.
 * Without a `bookId`, all books are recalculated.
 */
export function recalculateRunningBalances(db: Db, bookId = 0): void {
  sql(
    db,
    `update movements set balance = sums.balance, total_balance = sums.total
     from (select id, sum(amount - charge) over (partition by book, ledger, item order by id) as balance,
       sum(amount - charge) over (partition by book, ledger order by id) as total
       from movements where @book in (book, 0)) sums
     where sums.id = movements.id
       and (movements.balance <> sums.balance or movements.total_balance <> sums.total)`,
  ).run({ book: bookId })
}
