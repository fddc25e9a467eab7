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

// Pages may stay open while a backup is restored. New ids and revisions depend on the time, so that they differ from those that
// such a page remembers.
const unixTime = () => Math.floor(Date.now() / 1000)

/** Returns the next revision of a record; for a new record, `revision` is 0. Also available in SQL. */
export const nextRevision = (revision: number) => Math.max(revision + 1, unixTime())

/** Returns a new id. All records and their rows share one sequence. */
export function nextId(db: Db): number {
  return sql(db, 'update sequence set last = last + 1 returning last').pluck().get() as number
}

/** Continues the ids with the Unix time, which is far ahead of them. Called when the service starts. */
export const skipUsedIds = (db: Db) =>
  void db.prepare('update sequence set last = max(last, ?)').run(unixTime())

/** The ids of seed data are smaller, those of records that were entered after the first start are larger. */
export const maxSeedId = 1_000_000_000
