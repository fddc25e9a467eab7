import type Database from 'better-sqlite3'

export type Db = Database.Database

const prepared = new WeakMap<Db, Map<string, Database.Statement>>()

/** The statement of a text, prepared once. Values are always bound, never written into the text. */
export function sql(db: Db, text: string): Database.Statement {
  let statements = prepared.get(db)
  if (!statements) prepared.set(db, (statements = new Map()))
  let statement = statements.get(text)
  if (!statement) statements.set(text, (statement = db.prepare(text)))
  return statement
}

export function nextId(db: Db): number {
  return sql(db, 'update sequence set last = last + 1 returning last').pluck().get() as number
}
