import type { Book } from './book'
import { sql } from './database'

// Who has read what: a punch, a work report, a reply to it. Lists ask for one half with `read: true` or `read: false`,
// and `book.ask` counts by the same table, where @me is the acting user.

/** The acting user has read these records, or lines of them. */
export function markRead({ db, id, actor }: Book, ...records: number[]): void {
  const mark = sql(db, 'insert or ignore into readings (user_id, record, book) values (?, ?, ?)')
  for (const record of records) mark.run(actor.user.id, record, id)
}

/** Those that the acting user has read. */
export function readAmong({ db, actor }: Book, records: number[]): Set<number> {
  const read = sql(
    db,
    'select record from readings where user_id = ? and record in (select value from json_each(?))',
  )
  return new Set(read.pluck().all(actor.user.id, JSON.stringify(records)) as number[])
}
