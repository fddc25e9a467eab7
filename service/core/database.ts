import type Database from 'better-sqlite3'

export type Db = Database.Database

/** Prepared statements by their SQL. */
const prepared = new WeakMap<Db, Map<string, Database.Statement>>()

/**
 * Far more statements than the app needs. Without a limit, requests could fill the memory, since some numbers in them change
 * the SQL.
 */
const maxPrepared = 5000

/**
 * Returns the prepared statement for an SQL text. Bind values as parameters, because the statements are cached by their
 * text.
 */
export function sql(db: Db, text: string): Database.Statement {
  let statements = prepared.get(db)
  if (!statements) prepared.set(db, (statements = new Map()))
  let statement = statements.get(text)
  if (!statement) {
    statements.set(text, (statement = db.prepare(text)))
    if (statements.size > maxPrepared) statements.delete(statements.keys().next().value!)
  }
  return statement
}

/** Returns a new id. All records and their rows share one sequence. */
export function nextId(db: Db): number {
  return sql(db, 'update sequence set last = last + 1 returning last').pluck().get() as number
}
