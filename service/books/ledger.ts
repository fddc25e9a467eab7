import type { Book } from './book'
import { round } from './fields'
import { inLedger } from './names'
import { slice, type Page, type Range } from './query'

/** Which balance: all of a ledger, one item's, one party's, or that of a party's item. */
export interface Purse {
  item?: number
  party?: number
  /** As if this record did nothing. */
  without?: number
}
export interface Balance {
  /** Charges taken off. */
  amount: number
  charge: number
  quantity: number
}

const narrowing = { item: 'item = @item', party: 'party = @party', without: 'record <> @without' }
const narrowed = (purse: Purse) =>
  (['item', 'party', 'without'] as const)
    .filter((name) => purse[name] !== undefined)
    .map((name) => ` and ${narrowing[name]}`)
    .join('')
const sums =
  'yuan(total(amount - charge)) as amount, yuan(total(charge)) as charge, units(total(quantity)) as quantity'

/** The balance of a ledger as the records now stand, or as it stood at the end of a day. */
export function balance(book: Book, ledger: string, purse: Purse = {}, until?: string): Balance {
  inLedger(ledger)
  const day = until ? " and date <= @until || '~'" : ''
  const [sum] = book.ask<Balance>(
    `select ${sums} from effects where book = @book and ledger = @ledger${narrowed(purse)}${day}`,
    { ledger, ...purse, ...(until && { until }) },
  )
  return sum!
}

/** What a balance came to with a record, whatever was entered later for an earlier day. */
export function balanceAfter(
  book: Book,
  ledger: string,
  purse: Purse,
  { date, record }: { date: string; record: number },
): Balance {
  inLedger(ledger)
  const [sum] = book.ask<Balance>(
    `select ${sums} from effects where book = @book and ledger = @ledger${narrowed(purse)}
       and (date, record) <= (@date, @upTo)`,
    { ledger, ...purse, date, upTo: record },
  )
  return sum!
}

/** The balances of a ledger by item or by party, those of 0 included where something once moved. */
export function balances(
  book: Book,
  ledger: string,
  by: 'item' | 'party',
  purse: Purse = {},
): Map<number, Balance> {
  inLedger(ledger)
  // Of one item its own rows are read (+), not those of all parties in their order.
  const group = by === 'party' && purse.item ? '+party' : by
  const rows = book.ask<Balance & { of: number }>(
    `select ${by} as of, ${sums} from effects where book = @book and ledger = @ledger${narrowed(purse)} group by ${group}`,
    { ledger, ...purse },
  )
  return new Map(rows.map(({ of, ...sum }) => [of, sum]))
}

export interface Flow {
  record: number
  /** The record's kind, and whom it was with. */
  kind: string
  payee_name: string
  date: string
  item: number
  party: number
  flow: number
  amount: number
  charge: number
  quantity: number
}

/** By date either way, or the last record entered first. */
const orders = {
  date: 'e.date, e.record',
  '-date': 'e.date desc, e.record desc',
  '-record': 'e.record desc',
}

/** Leaves out what records have moved that a user may not see. What is left of a debt or an account is whole. */
export const ofSeen = (book: Book): string =>
  book.isNarrow ? ' and exists (select 1 from records where records.id = record)' : ''

/** What the records that now stand do to a ledger, one row for each balance that a record touches. */
export function flows(
  book: Book,
  ledger: string,
  asked: Purse & { flow?: number; date?: Range; order?: keyof typeof orders; page: Page },
): { rows: Flow[]; count: number } {
  const { date = {}, flow = 0, order = '-date', page, ...purse } = asked
  const where = `book = @book and ledger = @ledger${narrowed(purse)}${flow ? ' and flow = @flow' : ''}
    and date >= @from and date <= @to || '~'${ofSeen(book)}`
  const values = { ledger, flow, from: date.from ?? '', to: date.to || '9999', ...purse }
  const { size, offset } = slice(page)
  const rows = book.ask<Flow>(
    `select e.record, r.kind, coalesce(r.fields ->> '$.payee_name', '') as payee_name, e.date, e.item, e.party, e.flow,
       yuan(e.amount) as amount, yuan(e.charge) as charge, units(e.quantity) as quantity
     from (select * from effects e where ${where} order by ${orders[order]} limit @size offset @offset) e
     cross join records r on r.id = e.record order by ${orders[order]}`,
    { ...values, size, offset },
  )
  return {
    rows,
    ...book.ask<{ count: number }>(`select count(*) as count from effects where ${where}`, values)[0]!,
  }
}

export interface Change {
  item: number
  party: number
  flow: number
  amount: number
  charge: number
  quantity: number
  record: number
  operation: string
  time: string
  /** What the item's balance, and the whole ledger's, came to with this change. */
  balance: number
  total_balance: number
}

/** The changes of a ledger's balances as they happened, newest first: all, or those that one record has made. */
export function changes(
  book: Book,
  ledger: string,
  asked: { item?: number; flow?: number; record?: number; time?: Range; page: Page },
): { rows: Change[]; count: number } {
  const { item = 0, flow = 0, record = 0, time = {}, page } = asked
  const tests = ['book = @book', 'ledger = @ledger']
  if (item) tests.push('item = @item')
  if (flow) tests.push('flow = @flow')
  if (record) tests.push('record = @record')
  if (time.from) tests.push('time >= @from')
  if (time.to) tests.push("time <= @to || '~'")
  const where = tests.join(' and ') + ofSeen(book)
  const { size, offset } = slice(page)
  const values = { ledger, item, flow, record, from: time.from ?? '', to: time.to ?? '' }
  const rows = book.ask<Change & { id: number }>(
    `select id, item, party, flow, yuan(amount) as amount, yuan(charge) as charge, units(quantity) as quantity,
       record, operation, time, yuan(balance) as balance, yuan(total_balance) as total_balance
     from movements where ${where} order by id desc limit @size offset @offset`,
    { ...values, size, offset },
  )
  const [{ count }] = book.ask<{ count: number }>(
    `select count(*) as count from movements where ${where}`,
    values,
  ) as [{ count: number }]
  const total = totals(book, ledger)
  return { rows: rows.map(({ id, ...row }) => ({ ...row, ...total(id) })), count }
}

/** What a ledger came to with a movement: for whom not all of it is, the sum of what is. */
function totals(book: Book, ledger: string): (movement: number) => { total_balance?: number } {
  if (!book.isNarrow) return () => ({})
  const items = book.ask<{ item: number }>(
    'select distinct item from effects where book = @book and ledger = @ledger',
    { ledger },
  )
  const left = (item: number, movement: number) =>
    book.ask<{ balance: number }>(
      `select yuan(balance) as balance from movements
       where book = @book and ledger = @ledger and item = @item and id <= @movement order by id desc limit 1`,
      { ledger, item, movement },
    )[0]?.balance ?? 0
  return (movement) => ({
    total_balance: round(items.reduce((sum, { item }) => sum + left(item, movement), 0)),
  })
}
