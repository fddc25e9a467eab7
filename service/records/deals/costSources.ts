import { costTypes } from '../../../src/shared/settings'
import { type Book, round } from '../../core'
import { findPriceRecord } from '../goods/costPrices'

// Sold goods cost what the latest purchase has paid. Their line stores that purchase, so that a corrected price reaches it.

/**
 * Returns the id of the purchase whose price is the cost price of a product now. Returns 0 if there is none: a user has typed
 * the price, the goods were produced, or they cost the average of several purchases. `cost_type` is a code from `costTypes`.
 */
export function findCostSource(book: Book, productId: number, cost_type: number): number {
  if (cost_type === costTypes.zero || cost_type === costTypes.averagePurchase) return 0
  const [source] = book.withHiddenRecords.query<{ id: number }>(
    "select id from records where id = @id and kind = 'purchase'",
    { id: findPriceRecord(book, productId) },
  )
  return source?.id ?? 0
}

/**
 * Returns the cost price of a line by the current price of the purchase that it comes from, in yuan. Returns undefined if there
 * is no such purchase, or if it has no price any more because it was reopened or deleted.
 */
export function findCurrentCost(
  book: Book,
  { product_id, ratio, cost_source_id = 0 }: { product_id: number; ratio: number; cost_source_id?: number },
): number | undefined {
  if (!cost_source_id) return
  const [price] = book.withHiddenRecords.query<{ each: number }>(
    `select each from main.prices where record = @cost_source_id and book = @book and product = @product_id and each is not null
     order by ratio limit 1`,
    { cost_source_id, product_id },
  )
  return price && round(price.each * ratio, 8)
}
