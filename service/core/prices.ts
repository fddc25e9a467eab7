import { isDeepStrictEqual } from 'node:util'
import { auditStatuses } from '../../src/shared/approvals'
import type { Book } from './book'
import { sql } from './database'
import { kinds, type Kind, type StoredRecord } from './kind'

// The table `prices` is the history of what goods cost: one row for each price that a record states, as long as the record
// is in effect. Like the effects, it can be rebuilt from the records alone.

/** The price of a product that a record states: a row of the table `prices`. */
export interface Price {
  product: number
  /** First day of the price, or '' if it has always been valid. */
  day: string
  /** Day from which the price is no longer valid, or '~' if it has no end. */
  until: string
  /** Order among the prices of one day: the highest is the latest. It's a number from the common sequence of ids. */
  said: number
  /** The unit of the price, given by how many of the smallest unit it holds. */
  ratio: number
  /** Price of one such unit, in yuan. */
  price: number
  /** Price of one smallest unit, or null if the price of a larger unit tells nothing about it. */
  each: number | null
  /** 1: it also becomes the purchase price that the product itself shows. */
  shown: number
}

const priceColumns = ['product', 'day', 'until', 'said', 'ratio', 'price', 'each', 'shown'] as const

/**
 * Updates the prices of a record in the price history, and those of the record that it reprices. Call it after each save of
 * the record.
 * - If the record is deleted or not approved, its prices are removed.
 * - Returns the ids of the products to pass to `updateProductPrices`.
 */
export function updatePriceHistory(book: Book, kind: Kind, record: StoredRecord<any>): number[] {
  if (!kind.costPrices) return []
  const repriced = book.find(kind, kind.repricedRecord?.(record))
  return [
    ...new Set([record, ...(repriced ? [repriced] : [])].flatMap((each) => replacePrices(book, kind, each))),
  ]
}

/** Replaces the prices of one record in the price history. Returns the ids of the products whose prices have changed. */
function replacePrices(book: Book, kind: Kind, record: StoredRecord<any>): number[] {
  const { db } = book
  const { id, is_recyclebin, audit_status } = record
  const before = sql(db, `select ${priceColumns.join()} from prices where record = ? order by rowid`).all(
    id,
  ) as Price[]
  const after = is_recyclebin || audit_status !== auditStatuses.approved ? [] : kind.costPrices!(record, book)
  if (isDeepStrictEqual(before, after)) return []
  sql(db, 'delete from prices where record = ?').run(id)
  const insert = sql(
    db,
    `insert into prices (record, book, ${priceColumns.join()}) values (@record, @book, ${priceColumns.map((name) => `@${name}`).join()})`,
  )
  for (const price of after) insert.run({ ...price, record: id, book: book.id })
  return [...before, ...after].map(({ product }) => product)
}

/**
 * Sets the purchase prices of products to the latest prices in the price history, and updates costs that depend on them.
 * - `areCleared`: true if prices are missing in the history because records were cleared. Products that have a price then
 *   keep it.
 */
export function updateProductPrices(
  book: Book,
  productIds: number[],
  options?: { areCleared?: boolean },
): void {
  for (const kind of kinds.values())
    for (const id of productIds) {
      kind.updatePrices?.(id, book, options)
      kind.updateCosts?.(id, book)
    }
}
