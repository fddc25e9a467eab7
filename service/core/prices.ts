import { isDeepStrictEqual } from 'node:util'
import { auditStatuses } from '../../src/shared/approvals'
import type { Book } from './book'
import { sql } from './database'
import type { Kind, StoredRecord } from './kind'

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
 * the record. If the record is deleted or not approved, its prices are removed. Returns the ids of the products with other prices.
 */
export function updatePriceHistory(book: Book, kind: Kind, record: StoredRecord<any>): number[] {
  if (!kind.costPrices) return []
  const repriced = book.find(kind, kind.repricedRecord?.(record))
  return [record, ...(repriced ? [repriced] : [])].flatMap((each) => replacePrices(book, kind, each))
}

/** Replaces the prices of one record in the price history. Returns the ids of the products with other prices. */
function replacePrices(book: Book, kind: Kind, record: StoredRecord<any>): number[] {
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
  const findDifferent = (prices: Price[], others: Price[]) =>
    prices.filter((price, index) => !isDeepStrictEqual(price, others[index]))
  return [...findDifferent(before, after), ...findDifferent(after, before)].map(({ product }) => product)
}

/** A moment in the history of a product. */
export interface Moment {
  day: string
  /** Order within the day: the id of a record, or `endOfDay`. */
  position: number
}
/** Comes after every record of a day. */
export const endOfDay = Number.MAX_SAFE_INTEGER

/**
 * Returns the products that have a price after a record has moved them. Otherwise the movement changes no average price. `movedSince`
 * contains the first day of the movements, by the ids of the products.
 */
export function findPricedLater(book: Book, movedSince: Map<number, string>, record: number): number[] {
  const query = 'select 1 from prices where book = ? and product = ? and (day, said) >= (?, ?) limit 1'
  const findPrice = sql(book.db, query)
  return [...movedSince].filter((moved) => findPrice.get(book.id, ...moved, record)).map(([id]) => id)
}

interface ProductChanges {
  /** Whether records with prices were cleared. Products then keep the purchase prices that they show. */
  areCleared?: boolean
  /** Whether all products are recalculated, after an update or a change of settings. Sales then keep their costs. */
  isRebuild?: boolean
}
type UpdateProducts = (book: Book, ids: Iterable<number>, changes?: ProductChanges) => void

/** Recalculates what depends on the prices and movements of products, such as their costs. */
export let updateProducts: UpdateProducts = () => {}
/** Sets the function `updateProducts`. The core itself can't calculate costs. */
export function defineProductUpdate(update: UpdateProducts): void {
  updateProducts = update
}
