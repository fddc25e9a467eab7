import type { Book } from './book'
import { sql, type Db } from './database'

/** Deletes all that a book holds, its ledger included. Nothing brings it back. */
export function eraseBook({ db, id }: Pick<Book, 'db' | 'id'>): void {
  for (const table of ['records', 'effects', 'movements', 'awaited', 'decided', 'readings', 'operations'])
    sql(db, `delete from ${table} where book = ?`).run(id)
}

/** Deletes a company with its books, its users and whatever lets them in; gives the files that nobody names any more. */
export function eraseCompany({ db, id }: Pick<Book, 'db' | 'id'>): string[] {
  const idsOf = (kind: string) =>
    sql(db, 'select id from records where book = ? and kind = ?').pluck().all(id, kind) as number[]
  const before = namedFiles(db)
  for (const user of idsOf('user'))
    for (const table of ['passwords', 'sessions']) sql(db, `delete from ${table} where user_id = ?`).run(user)
  for (const book of idsOf('accountBook')) eraseBook({ db, id: book })
  eraseBook({ db, id })
  sql(db, 'delete from records where id = ?').run(id)
  const left = namedFiles(db)
  return [...before].filter((path) => !left.has(path))
}

function namedFiles(db: Db): Set<string> {
  const texts = sql(db, "select fields from records where fields like '%/files/%'").pluck().all() as string[]
  return new Set(texts.flatMap((text) => text.match(/\/files\/\w+(\.\w+)?/g) ?? []))
}
