import type Database from 'better-sqlite3'

export type Db = Database.Database

const prepared = new WeakMap<Db, Map<string, Database.Statement>>()

/** Far more than the texts that pages lead to. Numbers that a request may choose make new ones, and each keeps some memory. */
const mostPrepared = 5000

/** The statement of a text, prepared once. Values are always bound, never written into the text. */
export function sql(db: Db, text: string): Database.Statement {
  let statements = prepared.get(db)
  if (!statements) prepared.set(db, (statements = new Map()))
  let statement = statements.get(text)
  if (!statement) {
    statements.set(text, (statement = db.prepare(text)))
    if (statements.size > mostPrepared) statements.delete(statements.keys().next().value!)
  }
  return statement
}

export function nextId(db: Db): number {
  return sql(db, 'update sequence set last = last + 1 returning last').pluck().get() as number
}
