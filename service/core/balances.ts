import type { Book } from './book'
import { requireLedger } from './declarations'
import { round } from './fields'
import { parsePage, type Page, type Range } from './query'

/** Selects a balance: that of one item, one party or both. An empty filter is the whole ledger. */
export interface BalanceFilter {
  /** Id of the record whose balance it is: the account, debt, product or member. */
  item?: number
  /** Id of the counterparty, employee or warehouse. */
  party?: number
  /** Id of a record whose effects don't count, such as the one that is being changed. */
  without?: number
  /** Last day that counts, by the dates of the records. '' or undefined: all days. */
  until?: string
  /** Last day that counts, by the time at which the records were entered. '' or undefined: all days. */
  enteredUntil?: string
}
export interface Balance {
  /** Money in yuan, or points. Charges are already subtracted. */
  amount: number
  charge: number
  quantity: number
}

const filterConditions: Record<keyof BalanceFilter, string> = {
  item: 'item = @item',
  party: 'party = @party',
  without: 'record <> @without',
  until: "date <= @until || '~'",
  // `main.records` also contains what the user can't see, like the balance.
  enteredUntil: "exists (select 1 from main.records where id = record and add_time <= @enteredUntil || '~')",
}
const filterSql = (filter: BalanceFilter) =>
  (Object.keys(filterConditions) as (keyof BalanceFilter)[])
    .filter((name) => filter[name] !== undefined)
    .map((name) => ` and ${filterConditions[name]}`)
    .join('')
const balanceColumns =
  'yuan(total(amount - charge)) as amount, yuan(total(charge)) as charge, units(total(quantity)) as quantity'

/**
 * Returns the balance of one item or party in a ledger. With an empty `filter`, returns the balance of the whole ledger.
 * Reports for a period pass its last day as `until`: their balances include everything before the period, and nothing after it.
 *
 *     balance(book, 'stock', { item: productId, party: warehouseId }).quantity
 */
export function balance(book: Book, ledger: string, filter: BalanceFilter = {}): Balance {
  requireLedger(ledger)
  const [sum] = book.query<Balance>(
    `select ${balanceColumns} from effects where book = @book and ledger = @ledger${filterSql(filter)}`,
    { ledger, ...filter },
  )
  return sum!
}

/**
 * Returns a balance that includes one record and all earlier records, but no later ones. Records are in the order of their
 * dates, and on the same date in the order of their ids. `date` and `record` are the date and the id of the record.
 */
export function balanceAfter(
  book: Book,
  ledger: string,
  filter: BalanceFilter,
  { date, record }: { date: string; record: number },
): Balance {
  requireLedger(ledger)
  const [sum] = book.query<Balance>(
    `select ${balanceColumns} from effects where book = @book and ledger = @ledger${filterSql(filter)}
       and (date, record) <= (@date, @upTo)`,
    { ledger, ...filter, date, upTo: record },
  )
  return sum!
}

/** Returns the balance of each item or party in a ledger, by its id. Balances that have become 0 are included. */
export function balancesBy(
  book: Book,
  ledger: string,
  groupBy: 'item' | 'party',
  filter: BalanceFilter = {},
): Map<number, Balance> {
  requireLedger(ledger)
  // For one item, the + keeps SQLite from scanning the whole index by party, only to get the groups in order.
  const group = groupBy === 'party' && filter.item ? '+party' : groupBy
  const rows = book.query<Balance & { of: number }>(
    `select ${groupBy} as of, ${balanceColumns} from effects where book = @book and ledger = @ledger${filterSql(filter)} group by ${group}`,
    { ledger, ...filter },
  )
  return new Map(rows.map(({ of, ...sum }) => [of, sum]))
}

export interface EffectRow {
  record: number
  /** Kind of the record. */
  kind: string
  /** Name of the record's counterparty, or ''. */
  payee_name: string
  date: string
  item: number
  party: number
  flow: number
  amount: number
  charge: number
  quantity: number
}

const effectOrders = {
  date: 'e.date, e.record',
  '-date': 'e.date desc, e.record desc',
}

/**
 * Returns an SQL condition that leaves out postings of records that the user can't see, for queries that list or add up
 * postings. The balance of a visible item doesn't need it: it always counts all of its postings.
 */
export const visiblePostingsOnly = (book: Book): string =>
  book.isRestricted ? ' and exists (select 1 from visible_ids where id = record)' : ''

/**
 * Returns one page of the postings (effects) in a ledger, newest first, and the number of all that match. `flow` is the code
 * of one sort of posting. Postings of records that the user can't see are left out.
 */
export function listEffects(
  book: Book,
  ledger: string,
  options: BalanceFilter & { flow?: number; date?: Range; order?: keyof typeof effectOrders; page: Page },
): { rows: EffectRow[]; count: number } {
  const { date = {}, flow = 0, order = '-date', page, ...filter } = options
  const where = `book = @book and ledger = @ledger${filterSql(filter)}${flow ? ' and flow = @flow' : ''}
    and date >= @from and date <= @to || '~'${visiblePostingsOnly(book)}`
  const values = { ledger, flow, from: date.from ?? '', to: date.to || '9999', ...filter }
  const { size, offset } = parsePage(page)
  const rows = book.query<EffectRow>(
    `select e.record, r.kind, coalesce(r.fields ->> '$.payee_name', '') as payee_name, e.date, e.item, e.party, e.flow,
       yuan(e.amount) as amount, yuan(e.charge) as charge, units(e.quantity) as quantity
     from (select * from effects e where ${where} order by ${effectOrders[order]} limit @size offset @offset) e
     cross join records r on r.id = e.record order by ${effectOrders[order]}`,
    { ...values, size, offset },
  )
  return {
    rows,
    ...book.query<{ count: number }>(`select count(*) as count from effects where ${where}`, values)[0]!,
  }
}

export interface BalanceChange {
  item: number
  party: number
  flow: number
  amount: number
  charge: number
  quantity: number
  record: number
  operation: string
  time: string
  /** Balance of the item after this change. */
  balance: number
  /** Balance of the whole ledger after this change, or of the items that the user can see. */
  total_balance: number
}

/**
 * Returns one page of the log of balance changes in a ledger, newest first. `count` is the number of changes on all pages.
 * The log also has postings that were changed or deleted later. To leave these out, use `listEffects`.
 * - `item`: only changes of this record's balance, such as that of an account
 * - `record`: only changes made by this record, such as a bill
 * - `flow`: only postings with this code, such as one of `debtFlows`
 * - `time`: only changes that were saved in this period
 */
export function listBalanceChanges(
  book: Book,
  ledger: string,
  options: { item?: number; flow?: number; record?: number; time?: Range; page: Page },
): { rows: BalanceChange[]; count: number } {
  const { item = 0, flow = 0, record = 0, time = {}, page } = options
  const conditions = ['book = @book', 'ledger = @ledger']
  if (item) conditions.push('item = @item')
  if (flow) conditions.push('flow = @flow')
  if (record) conditions.push('record = @record')
  if (time.from) conditions.push('time >= @from')
  if (time.to) conditions.push("time <= @to || '~'")
  const where = conditions.join(' and ') + visiblePostingsOnly(book)
  const { size, offset } = parsePage(page)
  const values = { ledger, item, flow, record, from: time.from ?? '', to: time.to ?? '' }
  const rows = book.query<BalanceChange & { id: number }>(
    `select id, item, party, flow, yuan(amount) as amount, yuan(charge) as charge, units(quantity) as quantity,
       record, operation, time, yuan(balance) as balance, yuan(total_balance) as total_balance
     from movements where ${where} order by id desc limit @size offset @offset`,
    { ...values, size, offset },
  )
  const [{ count }] = book.query<{ count: number }>(
    `select count(*) as count from movements where ${where}`,
    values,
  ) as [{ count: number }]
  const totalAfter = visibleTotals(book, ledger)
  return { rows: rows.map(({ id, ...row }) => ({ ...row, ...totalAfter(id) })), count }
}

/**
 * Returns a function that gives `total_balance` after a movement, for a user who can't see all items: the sum of those
 * that he sees. For others it gives nothing, and the stored total counts.
 */
function visibleTotals(book: Book, ledger: string): (movement: number) => { total_balance?: number } {
  if (!book.isRestricted) return () => ({})
  const items = book.query<{ item: number }>(
    'select id as item from records where id in (select item from main.effects where book = @book and ledger = @ledger)',
    { ledger },
  )
  const balanceAt = (item: number, movement: number) =>
    book.query<{ balance: number }>(
      `select yuan(balance) as balance from movements
       where book = @book and ledger = @ledger and item = @item and id <= @movement order by id desc limit 1`,
      { ledger, item, movement },
    )[0]?.balance ?? 0
  return (movement) => ({
    total_balance: round(items.reduce((sum, { item }) => sum + balanceAt(item, movement), 0)),
  })
}
