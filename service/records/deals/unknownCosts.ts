import { orderStatuses } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, round, startCostUpdate } from '../../core'
import { costPrice } from '../goods/costPrices'
import { noEnd, productPricesSql } from '../goods/priceHistory'

// Goods that were sold before their product had any price cost the first one that is entered.

/** What lines of sales and sales contracts have in common. */
interface SoldLine {
  product_id: number
  ratio: number
  cost: number
  cost_said?: number
  cost_later: number
}

/**
 * Sets the cost of goods that were sold before their price was known, if the product has its first price now. Call it after
 * the prices of a product have changed. A correction of the first price changes these costs, too.
 */
export function updateUnknownCosts(productId: number, book: Book): void {
  if (book.settings.sales_order_cost_type === costTypes.zero) return
  // The price of an opening stock (`said` = 0) counts with the first other one, and that of a purchase ends if its goods are
  // sent back.
  const [{ entries }] = book.withHiddenRecords.query<{ entries: number }>(
    `select count(*) as entries from (
       select distinct said from ${productPricesSql('@productId')}
         and said > 0 and (until = '${noEnd}' or record = product) limit 2)`,
    { productId },
  ) as [{ entries: number }]
  const price = costPrice(book, productId)
  // A user who empties the only price doesn't change what was sold.
  const wasEmptied = entries === 1 && !price
  if (entries <= 1 && !wasEmptied) startCostUpdate(book, productId, price)
}

/**
 * Returns the lines of a sale or sales contract with the cost of a product whose cost was unknown when it was sold. Returns
 * undefined if there is no such line. `price` is the cost price of one base unit, in yuan.
 */
export function withFirstCost<Line extends SoldLine>(
  { order_status, product_list }: { order_status?: number; product_list: Line[] },
  productId: number,
  price: number,
): { product_list: Line[] } | undefined {
  // An open order gets its costs when it is closed. Contracts have no status.
  if (order_status !== undefined && order_status !== orderStatuses.closed) return
  const lines = product_list.map((line) => {
    const { product_id, ratio, cost, cost_said, cost_later } = line
    const isUnknown = product_id === productId && !cost_said && (!cost || cost_later === 1)
    const firstCost = round(price * ratio, 8)
    return isUnknown && cost !== firstCost ? { ...line, cost: firstCost, cost_later: 1 } : line
  })
  const hasChanged = lines.some((line, index) => line !== product_list[index])
  return hasChanged ? { product_list: lines } : undefined
}
