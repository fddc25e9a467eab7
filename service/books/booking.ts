import type { Book } from './book'
import { sql, type Db } from './database'
import { round } from './fields'
import type { Effect } from './kind'
import { cents, millionths, touch } from './ledgers'
import { inLedger } from './names'
import { follow } from './ledgerFields'

type Row = Required<Effect>

/** Questions add up whole numbers, which is exact, and read what that comes to: `yuan(total(amount))`, `units(…)`. */
export function readMeasures(db: Db): void {
  const per = (scale: number) => (sum: number | null) => (sum === null ? null : sum / scale)
  db.function('yuan', { deterministic: true }, per(cents))
  db.function('units', { deterministic: true }, per(millionths))
}

const measures = ['amount', 'charge', 'quantity'] as const
const key = (row: Row) => `${row.ledger} ${row.item} ${row.party} ${row.flow}`

function whole(effect: Effect): Row {
  const { ledger, item = 0, party = 0, flow = 0, amount = 0, charge = 0, quantity = 0 } = effect
  inLedger(ledger, flow)
  return {
    ledger,
    item,
    party,
    flow,
    amount: round(amount * cents, 0),
    charge: round(charge * cents, 0),
    quantity: round(quantity * millionths, 0),
  }
}

/** One row for each balance and flow that is touched, without those that come to nothing. */
function gather(rows: Row[]): Map<string, Row> {
  const sums = new Map<string, Row>()
  for (const row of rows) {
    const sum = sums.get(key(row))
    if (sum) for (const measure of measures) sum[measure] += row[measure]
    else sums.set(key(row), { ...row })
  }
  for (const [name, row] of sums) if (measures.every((measure) => row[measure] === 0)) sums.delete(name)
  return sums
}

/** What takes effects away, or has them worked out anew. */
export type Cause = '删除' | '撤销' | '重算'

interface Booking {
  book: Book
  record: number
  date: string
  user_id: number
  time: string
}

/**
 * Makes the books show these effects of a record; false when they do so already. What differs from its former ones is
 * added to the movements; a record that had none is told as "新增", one that has none left by what took them away.
 */
export function bookEffects(booking: Booking, effects: Effect[], cause: Cause): boolean {
  const { record, date, user_id, time } = booking
  const { db, id: book } = booking.book
  const booked = sql(
    db,
    'select ledger, item, party, flow, amount, charge, quantity, date from effects where record = ?',
  ).all(record) as (Row & { date: string })[]
  const before = gather(booked)
  const after = gather(effects.map(whole))
  if (!before.size && !after.size) return false

  const operation = cause === '重算' ? cause : !before.size ? '新增' : !after.size ? cause : '修改'
  const moved = !!before.size && booked[0]!.date !== date
  const take = sql(
    db,
    `delete from effects where record = @record and ledger = @ledger and item = @item and party = @party and flow = @flow`,
  )
  const put = sql(
    db,
    `insert into effects (record, book, ledger, item, party, flow, amount, charge, quantity, date)
     values (@record, @book, @ledger, @item, @party, @flow, @amount, @charge, @quantity, @date)`,
  )
  let changed = false
  for (const name of new Set([...before.keys(), ...after.keys()])) {
    const [old, now] = [before.get(name), after.get(name)]
    const change = { ...(now ?? old!) }
    for (const measure of measures) change[measure] = (now?.[measure] ?? 0) - (old?.[measure] ?? 0)
    const same = measures.every((measure) => change[measure] === 0)
    if (same && !moved) continue
    changed = true
    if (old) take.run({ ...old, record })
    if (now) put.run({ ...now, record, book, date })
    if (same) continue
    move(db, { ...change, book, record, operation, user_id, time })
    follow(booking.book, change)
    if (cause !== '重算') touch(booking.book, record, change)
  }
  return changed
}

type Movement = Row & { book: number; record: number; operation: string; user_id: number; time: string }

/** Adds a movement, with the balances that it leaves: its item's, and the whole ledger's. */
function move(db: Db, movement: Movement): void {
  const { book, ledger, item, amount, charge } = movement
  const last = (column: 'balance' | 'total_balance', where: string, ...values: unknown[]) =>
    (sql(db, `select ${column} from movements where ${where} order by id desc limit 1`)
      .pluck()
      .get(...values) as number | undefined) ?? 0
  const balance = last('balance', 'book = ? and ledger = ? and item = ?', book, ledger, item)
  const total_balance = last('total_balance', 'book = ? and ledger = ?', book, ledger)
  sql(
    db,
    `insert into movements (book, ledger, item, party, flow, amount, charge, quantity, record, operation, user_id, time,
       balance, total_balance)
     values (@book, @ledger, @item, @party, @flow, @amount, @charge, @quantity, @record, @operation, @user_id, @time,
       @balance, @total_balance)`,
  ).run({
    ...movement,
    balance: balance + amount - charge,
    total_balance: total_balance + amount - charge,
  })
}

/** Works out anew what each movement has left, of one book or of all: some have been taken out. */
export function addUp(db: Db, book = 0): void {
  sql(
    db,
    `update movements set balance = sums.balance, total_balance = sums.total
     from (select id, sum(amount - charge) over (partition by book, ledger, item order by id) as balance,
       sum(amount - charge) over (partition by book, ledger order by id) as total
       from movements where @book in (book, 0)) sums
     where sums.id = movements.id
       and (movements.balance <> sums.balance or movements.total_balance <> sums.total)`,
  ).run({ book })
}
