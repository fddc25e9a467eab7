import type { Book } from './book'
import { kinds } from './kind'

// How records see each other.

/** What records are called, by id, whatever has become of them. */
export function namesOf(book: Book, ids: number[]): Map<number, string> {
  const called = Object.fromEntries([...kinds.values()].map(({ name, called = '' }) => [name, called]))
  const found = book.whole.ask<{ id: number; name: string | null }>(
    'select id, fields ->> (@called ->> kind) as name from records where id in (select value from json_each(@ids))',
    { called: JSON.stringify(called), ids: JSON.stringify(ids) },
  )
  return new Map(found.map(({ id, name }) => [id, name ?? '']))
}
