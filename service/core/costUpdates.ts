import type { Book } from './book'
import { sql } from './database'
import type { Shape } from './fields'
import { type Kind, type StoredRecord, kinds } from './kind'
import { runBeforeCommit, runUnchecked } from './ledgers'

// Costs of goods follow from the price history. When the prices of a product change, all records that contain it calculate their
// costs again. A product may have been sold a hundred thousand times. So only the latest records are updated at once, and the
// service updates the others in steps between requests (`continueCostUpdates`). The table `cost_updates` contains what is left to
// do, also after a restart.

/** How many records a step looks at. They take less than 0.1 s. */
const recordsPerStep = 100
/**
 * How many steps a save takes at once. A purchase may contain a hundred products, and a material may be in as many, each of
 * them in hundreds of sales.
 */
const stepsPerSave = 5
/** A product may contain another one that contains it. Without a limit, their costs would change for ever. */
const maxDepth = 20

export interface CostUpdate {
  /** The product whose prices have changed. */
  record: number
  book: number
  /** First day on which costs may be different. */
  since: string
  /** The records with lower ids are left to do. */
  before_record: number
  /** How many products were updated one after the other, each because of the one before. 1 for the first one. */
  depth: number
}

/** What the records share that are updated together. */
export interface CostUpdateStep {
  /** First day on which costs may be different. */
  since: string
  /** Ids of owners whose parts were all updated, such as production tasks. */
  updatedOwners: Set<number>
}
type UpdateCosts<S extends Shape> = (record: StoredRecord<S>, book: Book, step: CostUpdateStep) => void
const updatesByKind = new Map<string, UpdateCosts<any>>()

/**
 * Declares how the records of a kind calculate their costs again. `update` runs after the prices of a product have changed that
 * the record contains. It has to leave records in locked periods alone, and to keep the revision of the others: users may be
 * editing them meanwhile.
 */
export const defineCostUpdate = <S extends Shape>(kind: Kind<S>, update: UpdateCosts<S>) =>
  void updatesByKind.set(kind.name, update)

/** `before_record` of a product none of whose records were updated yet. */
const notStarted = Number.MAX_SAFE_INTEGER
/** The depth of the update that is running. 0: none. */
let currentDepth = 0

/**
 * Updates the costs in all records that contain changed products, and then those that follow from these. The first steps run
 * before the transaction ends, beginning with the latest records of these products.
 * - `changedSince`: the first day on which costs may be different, by the ids of the products.
 */
export function startCostUpdates(book: Book, changedSince: Map<number, string>): void {
  if (!changedSince.size || currentDepth >= maxDepth) return
  const { db } = book
  const insert = sql(
    db,
    `insert into cost_updates (record, book, since, before_record, depth)
     values (@product, @book, @since, @notStarted, @depth) on conflict do update
     set since = min(since, @since), before_record = @notStarted, depth = max(depth, @depth)`,
  )
  for (const [product, since] of changedSince)
    insert.run({ product, book: book.id, since, notStarted, depth: currentDepth + 1 })
  // The update that is running continues with these products.
  if (currentDepth) return
  const products = JSON.stringify([...changedSince.keys()])
  const findNext = sql(
    db,
    `select * from cost_updates where book = ? and before_record = ?
     order by record in (select value from json_each(?)) desc limit 1`,
  )
  runBeforeCommit(db, `costs of ${products}`, () => {
    for (let steps = 0; steps < stepsPerSave; steps++) {
      const next = findNext.get(book.id, notStarted, products) as CostUpdate | undefined
      if (!next) return
      runCostUpdateStep(book, next)
    }
  })
}

/** Stores what is left to do, and updates the next records. */
export function runCostUpdateStep({ withHiddenRecords: book }: Book, update: CostUpdate): void {
  const { db } = book
  const { record: product, before_record, since, depth } = update
  const ids = sql(
    db,
    'select record from mentions where named = ? and record < ? order by record desc limit ?',
  )
    .pluck()
    .all(product, before_record, recordsPerStep) as number[]
  if (ids.length < recordsPerStep) sql(db, 'delete from cost_updates where record = ?').run(product)
  else sql(db, 'update cost_updates set before_record = ? where record = ?').run(ids.at(-1)!, product)

  const records = book.query<{ id: number; kind: string }>(
    `select each.id, each.kind from json_each(@ids) near cross join records each on each.id = near.value
     where each.book = @book and each.deleted = 0 and coalesce(nullif(each.date, ''), '~') >= @since`,
    { ids: JSON.stringify(ids), since },
  )
  const step: CostUpdateStep = { since, updatedOwners: new Set() }
  currentDepth = depth
  try {
    for (const { id, kind: name } of records) {
      const updateRecord = updatesByKind.get(name)
      // A record that refuses its new costs keeps the former ones. The others are still updated.
      if (updateRecord) runUnchecked(db, () => updateRecord(book.get(kinds.get(name)!, id), book, step))
    }
  } finally {
    currentDepth = 0
  }
}
