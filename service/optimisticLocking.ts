import type { Db, RequestFields } from './core'
import { sql } from './core/database'

// Optimistic locking: a request contains the revisions of the records that its page shows, as in `seen=1005:3,1008:1`. A
// book refuses to change a record that has another revision, see `requireCurrentRevision`.

const parsePairs = (seen = '') =>
  seen.split(',').map((pair) => pair.split(':').map(Number) as [number, number])

/** Returns the revisions by record id, or nothing if the request contains none. */
export const readSeenRevisions = ({ seen }: RequestFields) => (seen ? new Map(parsePairs(seen)) : undefined)

/**
 * Builds the reply field `seen`: record ids with their current revisions, such as '1005:3,1008:1'. Returns {} if the request
 * has no `seen`. The field contains:
 * - the records in the request's `seen`
 * - `createdId`: the record that the request has created, 0 if none
 */
export function buildSeenField(db: Db, { seen }: RequestFields, createdId = 0): { seen?: string } {
  if (seen === undefined) return {}
  const ids = JSON.stringify([...parsePairs(seen).map(([id]) => id), createdId])
  const rows = sql(db, 'select id, revision from records where id in (select value from json_each(?))').all(
    ids,
  ) as { id: number; revision: number }[]
  return { seen: rows.map(({ id, revision }) => `${id}:${revision}`).join() }
}
