import type { Db, RequestFields } from './core'
import { sql } from './core/database'

// Optimistic locking: a request contains the revisions of the records that its page shows, as in `seen=1005:3,1008:1`. A
// book refuses to change a record that has a newer revision, see `requireCurrentRevision`.

const parsePairs = (seen = '') =>
  seen.split(',').map((pair) => pair.split(':').map(Number) as [number, number])

/** Returns the revisions by record id, or nothing if the request contains none. */
export const readSeenRevisions = ({ seen }: RequestFields) => (seen ? new Map(parsePairs(seen)) : undefined)

/**
 * Returns the field `seen` for the reply to a save: the new revisions of the records that the page shows. `createdId` is a
 * record that the save has created. Returns an empty object if the request has no field `seen`.
 */
export function refreshSeenRevisions(db: Db, { seen }: RequestFields, createdId = 0): { seen?: string } {
  if (seen === undefined) return {}
  const ids = JSON.stringify([...parsePairs(seen).map(([id]) => id), createdId])
  const rows = sql(db, 'select id, revision from records where id in (select value from json_each(?))').all(
    ids,
  ) as { id: number; revision: number }[]
  return { seen: rows.map(({ id, revision }) => `${id}:${revision}`).join() }
}
