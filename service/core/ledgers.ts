import type { Book } from './book'
import { sql, type Db } from './database'
import { formatAmount } from './fields'
import { Refusal, refuse } from './refusal'

/** The tables `effects` and `movements` store amounts in cents, and quantities in millionths. */
export const centsPerYuan = 100
export const millionthsPerUnit = 1_000_000

// A ledger may have a rule for its balances, such as "not below 0". `transact` checks all changed balances before it
// commits: within a transaction, a balance may break its rule for a moment.

/** A balance that a transaction has changed, in yuan and units. */
export interface CheckedBalance {
  /** The balance after the transaction. */
  now: BalanceState
  /** The balance before the transaction. */
  before: BalanceState
  item: number
  party: number
  /** The book with all its records, also those that the user can't see. */
  book: Book
}
interface BalanceState {
  amount: number
  /** The part of `amount` that the item's own record has posted, such as the original amount of a debt. */
  originalAmount: number
  quantity: number
}
/**
 * Returns the message that refuses the transaction, or undefined if the balance is allowed. A balance that breaks the rule
 * already must be allowed to get better.
 */
export type BalanceRule = (balance: CheckedBalance) => string | undefined

/** For ledgers without a rule. */
export const anyBalance = undefined

interface Ledger {
  rule?: BalanceRule
  /**
   * The record that decides who sees a balance. A user who sees this record sees the whole balance, whatever has changed it.
   * - `item`: the debt, the account, the product
   * - `party`: such as the employee who holds an advance
   * - `record`: each record that has posted to the ledger. For ledgers that list events: their balances mean nothing, so
   *   changes of these aren't logged.
   */
  owner: 'item' | 'party' | 'record'
  /** Returns whether costs of goods depend on the quantities in this ledger. Its items are products. */
  determinesCosts?(book: Book): boolean
  /** The values that `flow` may have in this ledger. Any, if left out. */
  flows?: number[]
  /** Updates what depends on a balance. Runs after a record has changed the balance of an item. */
  updateDependents?(item: number, book: Book): void
}
/** All ledgers by name. */
export const ledgers = new Map<string, Ledger>()

/**
 * Defines a ledger. A ledger contains balances of one type: 'receivable' contains the open amount of each receivable.
 * - `rule`: refuses forbidden balances, such as negative ones. By default, every balance is allowed.
 * - `options.owner`: the record that users must be able to see in order to see a balance. By default 'item', such as the
 *   receivable.
 */
export function defineLedger(
  name: string,
  rule?: BalanceRule,
  options: Partial<Omit<Ledger, 'rule'>> = {},
): void {
  if (ledgers.has(name)) throw new Error(`There are two ledgers named ${name}.`)
  ledgers.set(name, { rule, owner: 'item', ...options })
}

/**
 * Returns a rule for `defineLedger` that refuses to lower a balance below 0. If a balance is already negative, it can't be
 * lowered further.
 * - `message`: the text of the refusal, or a function that returns this text.
 */
export const notBelow0 =
  (message: string | ((balance: CheckedBalance) => string)): BalanceRule =>
  (balance) => {
    const { now, before } = balance
    const isBroken =
      (now.amount < 0 && now.amount < before.amount) || (now.quantity < 0 && now.quantity < before.quantity)
    if (isBroken) return typeof message === 'string' ? message : message(balance)
  }

/** Returns how much of a debt is settled beyond its amount. With a party that doesn't owe it, that's all of it. */
const overSettledAmount = ({ amount, originalAmount }: BalanceState) => {
  const settled = amount - originalAmount
  return originalAmount * settled > 0
    ? Math.abs(settled)
    : Math.max(0, Math.abs(settled) - Math.abs(originalAmount))
}

/**
 * Returns a rule for `defineLedger` that refuses to settle more than the amount of a debt. There are two cases:
 * - More is settled than the open amount. The message contains `title`, the name of the debt, such as "应收款".
 * - The debt is lowered below its settled amount. `loweredMessage` returns the message. Its parameter `settled` is the
 *   settled amount as a text.
 */
export const notOverSettled =
  (
    title: string,
    loweredMessage = (settled: string) => `该${title}已核销${settled},请先撤回核销记录`,
  ): BalanceRule =>
  ({ now, before }) => {
    if (overSettledAmount(now) <= overSettledAmount(before)) return
    const settled = Math.abs(before.amount - before.originalAmount)
    return now.originalAmount === before.originalAmount
      ? `金额不能大于${title}余额${formatAmount(before.amount)}`
      : loweredMessage(formatAmount(settled))
  }

/** A balance to check before the commit, with the sum of its changes in this transaction as they are stored. */
interface PendingCheck {
  book: Book
  ledger: string
  item: number
  party: number
  amount: number
  originalAmount: number
  quantity: number
}
/** What is left to do before the current transaction ends. */
const pendingWork = new WeakMap<Db, { updates: Map<string, () => void>; checks: Map<string, PendingCheck> }>()

/**
 * Schedules the check of a changed balance by the rule of its ledger. The check runs at the end of the current transaction.
 * Call this function for each posting. It does nothing outside `transact`, or if the ledger has no rule.
 * - `recordId`: the record that has made the posting, or 0 if this record was deleted.
 * - `change.ledger`: the name of the ledger.
 * - `change.item`: the id of the debt, account, product or member whose balance has changed.
 * - `change.party`: the id of the counterparty, employee or warehouse on the other side, or 0.
 * - `change.amount`: the change in cents, before the handling charge `change.charge` is subtracted.
 * - `change.quantity`: the change in millionths.
 */
export function scheduleBalanceCheck(
  book: Book,
  recordId: number,
  change: { ledger: string; item: number; party: number; amount: number; charge: number; quantity: number },
): void {
  const { ledger, item, party, quantity } = change
  const checks = pendingWork.get(book.db)?.checks
  if (!checks || !ledgers.get(ledger)?.rule) return
  const key = `${book.id} ${ledger} ${item} ${party}`
  const sum = checks.get(key) ?? { book, ledger, item, party, amount: 0, originalAmount: 0, quantity: 0 }
  const amount = change.amount - change.charge
  sum.amount += amount
  // What a debt's own record posts is its original amount. All other postings settle it.
  if (recordId === item) sum.originalAmount += amount
  sum.quantity += quantity
  checks.set(key, sum)
}

type BalanceKey = Pick<PendingCheck, 'book' | 'ledger' | 'item' | 'party'>

/** Reads a balance as it is stored. A further SQL condition may leave out some records. */
const readBalance = ({ book, ledger, item, party }: BalanceKey, condition = '') =>
  sql(
    book.db,
    `select total(amount - charge) as amount, total(amount - charge) filter (where record = item) as originalAmount,
       total(quantity) as quantity
     from effects where book = ? and ledger = ? and item = ? and party = ? ${condition}`,
  ).get(book.id, ledger, item, party) as BalanceState

/** Returns the message for a change that the rule of the ledger doesn't allow, or undefined if it is allowed. */
function findViolation(
  { book, ledger, item, party }: BalanceKey,
  now: BalanceState,
  before: BalanceState,
): string | undefined {
  const inYuan = ({ amount, originalAmount, quantity }: BalanceState) => ({
    amount: amount / centsPerYuan,
    originalAmount: originalAmount / centsPerYuan,
    quantity: quantity / millionthsPerUnit,
  })
  return ledgers.get(ledger)?.rule?.({
    now: inYuan(now),
    before: inYuan(before),
    item,
    party,
    book: book.withHiddenRecords,
  })
}

function findPendingViolation(check: PendingCheck): string | undefined {
  // A balance that hasn't changed can't have become worse. Goods that are sold and leave at once are reserved for a moment only.
  if (!check.amount && !check.originalAmount && !check.quantity) return
  const now = readBalance(check)
  const before = {
    amount: now.amount - check.amount,
    originalAmount: now.originalAmount - check.originalAmount,
    quantity: now.quantity - check.quantity,
  }
  return findViolation(check, now, before)
}

/** Returns whether a balance would break its rule without some records. `recordIds` is an SQL query for their ids. */
export const wouldBreakRuleWithout = (balance: BalanceKey, recordIds: string) =>
  !!findViolation(balance, readBalance(balance, `and record not in (${recordIds})`), readBalance(balance))

/**
 * Runs a function in a database transaction, and returns its result. If a changed balance breaks the rule of its ledger,
 * everything is rolled back and a refusal is thrown. Inner transactions leave this check to the outer one.
 */
export const transact = <T>(db: Db, run: () => T): T =>
  db.inTransaction ? run() : db.transaction(() => runChecked(db, run)).immediate()

/** Runs an update at the end of `transact`, once for each `key`. Outside of it, and in dry runs and cost updates, it runs immediately. */
export function runBeforeCommit(db: Db, key: string, update: () => void): void {
  const pending = pendingWork.get(db)
  if (pending) pending.updates.set(key, update)
  else runChecked(db, update)
}

/** Runs the updates that `runBeforeCommit` has scheduled so far. Call it before you read what they calculate. */
export function runScheduledUpdates(db: Db): void {
  const updates = pendingWork.get(db)?.updates
  if (!updates) return
  for (const [key, update] of updates) {
    update()
    updates.delete(key) // What an update changes doesn't schedule it again.
  }
}

/** Runs a change and its updates within a transaction. Refuses it if a changed balance breaks the rule of its ledger. */
export function runChecked<T>(db: Db, run: () => T): T {
  const updates = new Map<string, () => void>()
  const checks = new Map<string, PendingCheck>()
  pendingWork.set(db, { updates, checks })
  try {
    const result = run()
    runScheduledUpdates(db)
    for (const check of checks.values()) {
      const message = findPendingViolation(check)
      if (message) refuse(message)
    }
    return result
  } finally {
    pendingWork.delete(db)
  }
}

/**
 * Runs a change for which the rules of `defineLedger` aren't checked. If `run` refuses, undoes what it has written, and returns
 * the text of the refusal.
 */
export function runUnchecked(db: Db, run: () => unknown): string | undefined {
  const pending = pendingWork.get(db)
  pendingWork.delete(db)
  try {
    db.transaction(run)()
  } catch (error) {
    if (error instanceof Refusal) return error.message
    throw error
  } finally {
    if (pending) pendingWork.set(db, pending)
  }
}

const rollback = new Error('Rolls back a dry run.')

/**
 * Tries out a change without saving anything. Returns the text of the refusal if `run` throws one, otherwise undefined. The
 * rules of `defineLedger` aren't checked.
 */
export function dryRun(db: Db, run: () => unknown): string | undefined {
  try {
    return runUnchecked(db, () => {
      run()
      throw rollback
    })
  } catch (error) {
    if (error !== rollback) throw error
  }
}
