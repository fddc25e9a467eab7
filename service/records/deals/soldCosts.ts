import { orderStatuses } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, findPeriodLock, kinds, round, startCostUpdate } from '../../core'
import { noEnd, productPricesSql } from '../goods/priceHistory'
import { isKeptInStock } from '../goods/stockLedger'

// What sold goods cost. A sale gets its costs when it is closed, and again whenever a price changes that they come from
// (`core/costUpdates.ts`). The same price history always gives the same costs.

/** The cost of a line, and where it comes from: see `dealLineFields` and `documentLineFields`. */
export interface LineCost {
  cost: number
  cost_later: number
  cost_said?: number
  cost_source_id?: number
}
interface SoldLine extends LineCost {
  id: number
  product_id: number
  product_type: number
  ratio: number
  refund_product_id?: number
}

/**
 * Returns the cost of a line that was sold before:
 * - what a user has entered
 * - or the present price of the purchase that it comes from, if that has one
 * - or the first price of the product, if none was known when the line was sold. Services aren't bought before they are
 *   sold: without a price they cost nothing.
 */
export function costOfSoldLine(book: Book, line: SoldLine): LineCost {
  const { product_id, product_type, ratio, cost, cost_later, cost_said = 0, cost_source_id = 0 } = line
  const known = { cost, cost_later, cost_said, cost_source_id }
  const isUnknown = (!cost || cost_later === 1) && isKeptInStock(product_type) && usesCosts(book)
  if (cost_said || (!isUnknown && !cost_source_id)) return known
  const [price] = book.withHiddenRecords.query<{ each: number; record: number }>(
    `select each, record from ${productPricesSql('@product_id')} and each is not null
       and ${isUnknown ? `(until = '${noEnd}' or record = product) order by said` : 'record = @cost_source_id order by ratio'} limit 1`,
    isUnknown ? { product_id } : { product_id, cost_source_id },
  )
  if (isUnknown)
    return {
      ...known,
      cost: round((price?.each ?? 0) * ratio, 8),
      cost_later: 1,
      cost_source_id: price?.record ?? 0,
    }
  return price ? { ...known, cost: round(price.each * ratio, 8) } : known
}

const usesCosts = ({ settings }: Book) => settings.sales_order_cost_type !== costTypes.zero

/** Updates the sales with goods that were sold before their product had a price, if it has its first one now. */
export function updateUnknownCosts(productId: number, book: Book): void {
  const prices = book.withHiddenRecords.query(
    `select distinct said from ${productPricesSql('@productId')}
       and each is not null and said > 0 and (until = '${noEnd}' or record = product) limit 2`,
    { productId },
  )
  if (prices.length < 2 && usesCosts(book)) startCostUpdate(book, productId)
}

/** What sales and sales contracts have in common. */
interface Deal {
  id: number
  order_status?: number
  relation_id?: number
  product_list: SoldLine[]
}

/** Returns the lines of a sale, a return or a sales contract with their present costs. Undefined if no cost changes. */
export function withPresentCosts<Record extends Deal>(
  { id, order_status, relation_id, product_list }: Record,
  book: Book,
): Pick<Record, 'product_list'> | undefined {
  // An open order gets its costs when it is closed. Contracts have no status.
  if (order_status !== undefined && order_status !== orderStatuses.closed) return
  const sales = kinds.get('sales')!
  const originalSale = book.find(sales, relation_id) as Deal | undefined
  const lines = product_list.map((line) => {
    const soldLine = originalSale?.product_list.find((each) => each.id === line.refund_product_id)
    return soldLine?.cost_said ? line : { ...line, ...costOfSoldLine(book, line) }
  })
  if (lines.every(({ cost }, index) => cost === product_list[index]!.cost)) return
  // A sale and its returns have the same cost prices. So they can only change together.
  const sale = originalSale ?? { id }
  const linked = [sale, ...book.all(sales, { where: { relation_id: sale.id } })]
  if (linked.some((each) => findPeriodLock(book, sales, each))) return
  return { product_list: lines }
}
