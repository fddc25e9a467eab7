import { Book } from './book'
import { sql, type Db } from './database'
import { kinds } from './kind'
import { transact } from './ledgers'
import { lockCondition } from './periodLocks'

// When goods get their first price, it becomes the cost of all that were sold before. When the price of a purchase is
// corrected, goods that were sold at the wrong one get a new cost. A product may have been sold a hundred thousand times. So only
// the latest records are updated at once, and the service updates the others in steps between requests. The table
// `cost_updates` contains what is left to do, also after a restart.

/** How many records a step looks at. They take less than 0.1 s. */
const recordsPerStep = 100

interface CostUpdate {
  /** The product or record whose prices have changed. */
  record: number
  book: number
  /** The records with lower ids are left to do. */
  before_record: number
}

/**
 * Updates the cost of goods in all records that reference a changed record (`fieldsWithCost`). Replaces an update for the same
 * record that isn't finished yet.
 * - `changedId`: the id of a product that has its first price now, or of a record whose prices were corrected.
 */
export function startCostUpdate(book: Book, changedId: number): void {
  const before_record = Number.MAX_SAFE_INTEGER
  runStep(book, { record: changedId, book: book.id, before_record })
}

/**
 * Runs the next step of an unfinished cost update. Returns false if there is none. `now` is the current time, such as
 * '2026-03-15 09:00:00'.
 */
export function continueCostUpdates(db: Db, now: string): boolean {
  const findNext = () => sql(db, 'select * from cost_updates limit 1').get() as CostUpdate | undefined
  // Mostly there is nothing to do. Then the file needn't be locked.
  if (!findNext()) return false
  transact(db, () => {
    const next = findNext()
    if (next) runStep(new Book(db, next.book, { user: { id: 0, name: '' }, now }), next)
  })
  return true
}

/** Updates the next records, and stores what is left to do. Records in locked periods don't change. */
function runStep({ withHiddenRecords: book }: Book, update: CostUpdate): void {
  const { db } = book
  const { record: changedId, before_record } = update
  const ids = sql(
    db,
    'select record from mentions where named = ? and record < ? order by record desc limit ?',
  )
    .pluck()
    .all(changedId, before_record, recordsPerStep) as number[]
  // Records with goods are no parts of others, so only their own date and project can be locked.
  const records = book.query<{ id: number; kind: string }>(
    `select each.id, each.kind
     from json_each(@ids) near cross join records each on each.id = near.value,
       (select '' as date, 0 as project_id) whole
     where each.book = @book and each.deleted = 0 and not exists (select 1 from records seals where ${lockCondition})`,
    { ids: JSON.stringify(ids) },
  )
  for (const { id, kind: name } of records) {
    const kind = kinds.get(name)
    const fields = kind?.fieldsWithCost?.(book.get(kind, id), book)
    if (fields) book.patch(kind!, id, fields)
  }
  if (ids.length < recordsPerStep) sql(db, 'delete from cost_updates where record = ?').run(changedId)
  else
    sql(
      db,
      `insert or replace into cost_updates (record, book, before_record) values (@record, @book, @before_record)`,
    ).run({ ...update, before_record: ids.at(-1)! })
}
