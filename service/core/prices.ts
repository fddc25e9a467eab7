import { isDeepStrictEqual } from 'node:util'
import { auditStatuses } from '../../src/shared/approvals'
import type { Book } from './book'
import { startCostUpdates } from './costUpdates'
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
  /** Price of one smallest unit, or null if a share of `price` counts only as long as no other price is known. */
  each: number | null
  /** How many smallest units came in at this price and weren't sent back. 0 for prices that a product states itself. */
  quantity: number
  /** 1: it also becomes the purchase price that the product itself shows. */
  shown: number
}

const priceColumns = 'product, day, until, said, ratio, price, each, quantity, shown'

/**
 * Updates the prices of a record in the price history, and those of the record that it reprices. Call it after each save of
 * the record.
 * - If the record is deleted or not approved, its prices are removed.
 * - Returns the first day on which prices have changed, by the ids of their products.
 */
export function updatePriceHistory(book: Book, kind: Kind, record: StoredRecord<any>): Map<number, string> {
  const changedSince = new Map<number, string>()
  if (!kind.costPrices) return changedSince
  const repriced = book.find(kind, kind.repricedRecord?.(record))
  for (const each of repriced ? [record, repriced] : [record])
    for (const { product, day } of replacePrices(book, kind, each))
      keepEarliestDay(changedSince, product, day)
  return changedSince
}

/** Enters a day for a product, unless an earlier one is entered already. */
function keepEarliestDay(days: Map<number, string>, product: number, day: string): void {
  const earliest = days.get(product)
  if (earliest === undefined || day < earliest) days.set(product, day)
}

/** Replaces the prices of one record in the price history. Returns the old and new prices if they differ. */
function replacePrices(book: Book, kind: Kind, record: StoredRecord<any>): Price[] {
  const { db } = book
  const { id, is_recyclebin, audit_status } = record
  const before = sql(db, `select ${priceColumns} from prices where record = ? order by rowid`).all(
    id,
  ) as Price[]
  const after = is_recyclebin || audit_status !== auditStatuses.approved ? [] : kind.costPrices!(record, book)
  if (isDeepStrictEqual(before, after)) return []
  sql(db, 'delete from prices where record = ?').run(id)
  const insert = sql(
    db,
    `insert into prices (record, book, ${priceColumns}) values (@record, @book, @${priceColumns.replaceAll(', ', ', @')})`,
  )
  for (const price of after) insert.run({ ...price, record: id, book: book.id })
  return [...before, ...after]
}

/**
 * Updates the costs that depend on the changed prices and quantities of a record. Both maps contain the first changed day by the
 * ids of products.
 * - Goods that moved before their product had a price cost its first one.
 * - If the record has moved goods before others came in with a price, these change the average cost more or less than before.
 */
export function updateCostsSince(
  book: Book,
  record: number,
  pricesChangedSince: Map<number, string>,
  goodsMovedSince: Map<number, string>,
): void {
  const { db, id } = book
  const hasEarlierPrice = sql(
    db,
    "select 1 from prices where book = ? and product = ? and day < ? and until = '~' limit 1",
  )
  const hasLaterPrice = sql(
    db,
    'select 1 from prices where book = ? and product = ? and (day, said) >= (?, ?) limit 1',
  )
  const costsChangedSince = new Map<number, string>()
  for (const [product, day] of goodsMovedSince)
    if (hasLaterPrice.get(id, product, day, record)) costsChangedSince.set(product, day)
  for (const [product, day] of pricesChangedSince)
    keepEarliestDay(costsChangedSince, product, hasEarlierPrice.get(id, product, day) ? day : '')
  startCostUpdates(book, costsChangedSince)
}

/**
 * Sets the purchase prices of products to the latest prices in the price history.
 * - `areCleared`: true if prices are missing in the history because records were cleared. Products that have a price then
 *   keep it.
 */
export function updateProductPrices(
  book: Book,
  productIds: Iterable<number>,
  options?: { areCleared?: boolean },
): void {
  for (const id of productIds) for (const kind of kinds.values()) kind.updatePrices?.(id, book, options)
}
