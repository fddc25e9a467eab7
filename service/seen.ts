import type { Db, Request } from './books'
import { sql } from './books/database'

// Pages tell which records their users have before them, each with its revision: `seen=1005:3,1008:1`. The books refuse
// to change one that has gone on since.

const pairs = (seen = '') => seen.split(',').map((pair) => pair.split(':').map(Number) as [number, number])

export const seenIn = ({ seen }: Request) => (seen ? new Map(pairs(seen)) : undefined)

/** What a page has before it once its change is done, the record that it has made among it. */
export function seenAfter(db: Db, { seen }: Request, made = 0): { seen?: string } {
  if (seen === undefined) return {}
  const ids = JSON.stringify([...pairs(seen).map(([id]) => id), made])
  const now = sql(db, 'select id, revision from records where id in (select value from json_each(?))').all(
    ids,
  ) as { id: number; revision: number }[]
  return { seen: now.map(({ id, revision }) => `${id}:${revision}`).join() }
}
