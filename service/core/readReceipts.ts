import type { Book } from './book'
import { sql } from './database'

// The table `readings` holds which user has read which record: a punch, a work report, a reply to it. Lists can filter by
// it, see `isRead` of a filter.

/** Marks records, or single rows of records, as read by the acting user. Marking a row doesn't mark its record. */
export function markAsRead({ db, id, actor }: Book, ...ids: number[]): void {
  const insert = sql(db, 'insert or ignore into readings (user_id, record, book) values (?, ?, ?)')
  for (const each of ids) insert.run(actor.user.id, each, id)
}

/** Returns which of these records or rows the acting user has read. */
export function findReadIds({ db, actor }: Book, ids: number[]): Set<number> {
  const find = sql(
    db,
    'select record from readings where user_id = ? and record in (select value from json_each(?))',
  )
  return new Set(find.pluck().all(actor.user.id, JSON.stringify(ids)) as number[])
}
