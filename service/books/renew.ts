import { isDeepStrictEqual } from 'node:util'
import { awaited } from './approvals'
import { Book } from './book'
import { type Booked, isBooked } from './booking'
import { sql, type Db } from './database'
import { columns, type Kind, kinds, type Standing } from './kind'
import { opened } from './query'
import { keepPrices } from './prices'
import { nameCodes, noteNamed } from './references'
import { renewSaid } from './said'
import { approvalIn, dayOf, effectsOf, listedOf, type Row, rowOf, stored } from './rows'

interface Awaited {
  record: number
  code: number
  user_id: number
  now: number
}
type Found = Row & { book: number }
const listed = [...columns, 'words'] as const

/**
 * Works out anew what is kept beside the fields of every record, and writes it where that has come to differ. Most
 * records stand as they should: they are read by hundreds, and nothing is written for them.
 */
export function renewAll(db: Db): void {
  // What a product costs is brought to it once all has been read that says so.
  const next = db.prepare(
    `select book, ${opened} from records where id > ? and (kind = 'product') = ? order by id limit 200`,
  )
  const lists = db
    .prepare(
      `select ${listed.join()} from records where id between ? and ? and (kind = 'product') = ? order by id`,
    )
    .raw()
  const effects = db.prepare(
    `select record, ledger, item, party, flow, amount, charge, quantity, date from effects
     where record between ? and ? order by record, rowid`,
  )
  const awaiting = db.prepare('select * from awaited where record between ? and ? order by rowid')
  const bookOf = ({ book }: Found) => new Book(db, book, { user: { id: 0, name: '' }, now: '' })
  const renew = db.transaction((kind: Kind, row: Found) => bookOf(row).renew(kind, row.id))
  for (const products of [0, 1])
    for (let last = 0, rows: Found[]; (rows = next.all(last, products) as Found[]).length;) {
      const span = [last + 1, (last = rows.at(-1)!.id)]
      const booked = byRecord(effects.all(...span) as Booked[])
      const waits = byRecord(awaiting.all(...span) as Awaited[])
      const held = lists.all(...span, products) as unknown[][]
      for (const [place, row] of rows.entries()) {
        const kind = kinds.get(row.kind)
        if (!kind) continue
        try {
          const fields = JSON.parse(row.fields)
          const renamed = nameCodes(kind, fields)
          const record = stored(kind, row, fields)
          const whole = isWhole(kind, fields)
          if (!whole && kind.completed) Object.assign(record, kind.completed(record, bookOf(row)))
          const now = listedOf(kind, record)
          const changed: Record<string, unknown> = {}
          for (const [column, name] of listed.entries())
            if (now[name] !== held[place]![column]) changed[name] = now[name]
          if (renamed || !whole) changed.fields = rowOf(row.book, kind, record, undefined).fields
          const names = Object.keys(changed)
          if (names.length)
            sql(
              db,
              `update records set ${names.map((name) => `${name} = @${name}`).join(', ')} where id = @id`,
            ).run({ ...changed, id: row.id })
          const stands = isBooked(booked.get(row.id) ?? [], effectsOf(kind, record), dayOf(now.date, row))
          if (!stands || !isAwaited(bookOf(row), kind, record, row, waits.get(row.id))) renew(kind, row)
          else noteNamed(db, kind, row.id, fields)
          renewSaid(db, kind, row.id)
          keepPrices(db, row.book, kind, record)
          if (products) kind.repriced?.(row.id, bookOf(row))
        } catch (error) {
          const { code = '' } = error as { code?: string }
          if (code.startsWith('SQLITE') && !code.startsWith('SQLITE_CONSTRAINT')) throw error // such as a full disk
          // One record must not close the books: what it has done to them stays.
          console.error(`The ${row.kind} ${row.id} could not be brought up to the code:`, error)
        }
      }
    }
}

function byRecord<T extends { record: number }>(rows: T[]): Map<number, T[]> {
  const all = new Map<number, T[]>()
  for (const row of rows) {
    const some = all.get(row.record)
    if (some) some.push(row)
    else all.set(row.record, [row])
  }
  return all
}

/** Whether a record has all the fields that its kind has by now. */
function isWhole(kind: Kind, fields: Record<string, any>): boolean {
  const has = (part: object, all: object) => {
    for (const name in all) if (!(name in part) && !kind.said.includes(name)) return false
    return true
  }
  return (
    has(fields, kind.empty) &&
    kind.lists.every((list) => fields[list].every((row: object) => has(row, kind.shape[list]!.row!)))
  )
}

/** Whether those who have to decide on a record are told so. */
function isAwaited(book: Book, kind: Kind, record: Standing, row: Found, told: Awaited[] = []): boolean {
  const due = kind.approval ? awaited(book, kind, record, approvalIn(row)) : []
  if (!due.length && !told.length) return true
  return isDeepStrictEqual(
    due,
    told.map(({ code, user_id, now }) => ({ code, user_id, now })),
  )
}
