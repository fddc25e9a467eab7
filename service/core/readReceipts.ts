import type { Book } from './book'
import { sql } from './database'

// The table `readings` holds which user has read which record: a punch, a work report, a reply to it. Lists can filter by
// it, see `isRead` of a filter.

/** Marks records as read by the acting user. `records` contains their ids, or those of rows inside them. */
export function markAsRead({ db, id, actor }: Book, ...records: number[]): void {
  const insert = sql(db, 'insert or ignore into readings (user_id, record, book) values (?, ?, ?)')
  for (const record of records) insert.run(actor.user.id, record, id)
}

/** Returns which of these records the acting user has read. `records` and the result contain ids. */
export function findReadIds({ db, actor }: Book, records: number[]): Set<number> {
  const find = sql(
    db,
    'select record from readings where user_id = ? and record in (select value from json_each(?))',
  )
  return new Set(find.pluck().all(actor.user.id, JSON.stringify(records)) as number[])
}
