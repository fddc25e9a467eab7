import type { Book } from './book'
import { sql } from './database'
import { kinds, wordsOf, type Column } from './kind'

type Part = Record<string, unknown>

/** A record's fields, and those of every row inside it. */
function* parts(value: unknown): Generator<Part> {
  if (!value || typeof value !== 'object') return
  if (!Array.isArray(value)) yield value as Part
  for (const inner of Object.values(value)) yield* parts(inner)
}

/** The field that keeps the name beside an id: `sponsor_name`, `category_name2`, `customer_type_name`. */
export const nameBeside = (key: string) => (/_id\d?$/.test(key) ? key.replace('_id', '_name') : `${key}_name`)

/** An amount may happen to equal an id. */
const refers = (part: Part, key: string) =>
  key !== 'sort_id' && (/_id\d?$/.test(key) || nameBeside(key) in part)

/** Whether a record that stands names this one in a column; those of the kind `but` don't count. */
export const isNamed = (book: Book, column: Column, id: number, but = '') =>
  book.ask(
    `select 1 from records where book = @book and deleted = 0 and kind <> @but and ${column} = @id limit 1`,
    { id, but },
  ).length > 0

interface Found {
  id: number
  kind: string
  fields: string
}

/** Changes the fields of every record that refers to another, those in the recycle bin too, and hands them on. */
function rewrite(
  book: Book,
  id: number,
  change: (part: Part, key: string) => void,
  keep: (record: Found, fields: Part) => void,
): void {
  const found = book.ask<Found>(
    'select id, kind, fields from records where book = @book and instr(fields, @named)',
    { named: `:${id}` },
  )
  for (const record of found) {
    const fields = JSON.parse(record.fields)
    let changed = false
    for (const part of parts(fields))
      for (const key of Object.keys(part).filter((each) => part[each] === id && refers(part, each))) {
        change(part, key)
        changed = true
      }
    if (changed) keep(record, fields)
  }
}

/**
 * Files what refers to a record elsewhere: `change` gets the fields and which of them holds the id. The records stay
 * as they were otherwise: no approval starts anew, nobody seems to have edited them.
 */
export function rewriteReferences(book: Book, id: number, change: (part: Part, key: string) => void): void {
  const write = sql(book.db, 'update records set fields = ? where id = ?')
  rewrite(book, id, change, (record, fields) => {
    write.run(JSON.stringify(fields), record.id)
    book.renew(kinds.get(record.kind)!, record.id)
  })
}

/** Brings a record's new name to wherever others keep it beside its id. */
export function renameReferences(book: Book, id: number, name: string): void {
  const write = sql(book.db, 'update records set fields = ?, words = ? where id = ?')
  const rename = (part: Part, key: string) => {
    if (nameBeside(key) in part) part[nameBeside(key)] = name
  }
  rewrite(book, id, rename, ({ id, kind }, fields) =>
    write.run(JSON.stringify(fields), wordsOf(kinds.get(kind)!, fields), id),
  )
}
