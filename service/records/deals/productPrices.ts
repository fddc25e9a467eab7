import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, round } from '../../core'
import { product } from '../goods/products'
import { costPrice } from '../goods/costPrices'
import { tradeFlows } from './documents'

/**
 * Returns the cost price of a product's base unit in yuan. `cost_type` is a setting of the company, a code from `costTypes`.
 * The average is that of the goods that are still there: those sold don't count any more.
 *
 * Without purchases, returns the price entered for the product, or else the cost of its assembly parts, or else 0.
 */
export function calculateCostPrice(book: Book, product_id: number, cost_type: number): number {
  if (cost_type === costTypes.zero) return 0
  const average = cost_type === costTypes.averagePurchase && calculateMovingAverage(book, product_id)
  return average || costPrice(book, product_id)
}

/**
 * Returns the average price of the goods that were bought and not sold yet, per base unit in yuan. It includes the opening
 * stock. Returns 0 if everything was sold.
 */
function calculateMovingAverage(book: Book, product_id: number): number {
  const { cost_price, opening } = book.withHiddenRecords.get(product, product_id, { includeDeleted: true })
  const { order, return: returned } = documentTypes
  const flows = {
    bought: tradeFlows.purchase[order].closed,
    sentBack: tradeFlows.purchase[returned].closed,
    sold: tradeFlows.sales[order].closed,
    takenBack: tradeFlows.sales[returned].closed,
  }
  // Goods that were sent back count as if they had never been bought: their return directly follows the purchase. So a wrong
  // price of theirs doesn't remain in that of the other goods, even if some were sold meanwhile.
  const purchaseId = `iif(flow = ${flows.sentBack}, (select relation_id from records where id = record), 0)`
  const movements = book.withHiddenRecords.query<Record<'flow' | 'count' | 'amount' | 'cost', number>>(
    `select flow, units(quantity) as count, yuan(move.amount) as amount, yuan(charge) as cost
     from effects move left join records bought on bought.id = ${purchaseId}
     where move.book = @book and ledger = 'trade' and item = @product_id and flow in (${Object.values(flows).join()})
     order by coalesce(bought.date, move.date), coalesce(bought.id, record), record`,
    { product_id },
  )
  let quantity = opening.reduce((sum, { count }) => sum + count, 0)
  // Opening stock without a price is valued at the first purchase price. The day '' is before all others.
  let worth = quantity && quantity * (Number(cost_price) || costPrice(book, product_id, ''))
  for (const { flow, count, amount, cost } of movements) {
    if (flow === flows.bought) worth += amount
    else if (flow === flows.sentBack) worth -= amount
    else if (flow === flows.takenBack) worth += cost || (quantity && (worth / quantity) * count)
    else worth -= quantity && (worth / quantity) * count
    const isIncoming = flow === flows.bought || flow === flows.takenBack
    quantity = round(quantity + (isIncoming ? count : -count), 6)
    // Goods that were sold before they were bought have no price.
    if (quantity <= 0) quantity = worth = 0
  }
  return quantity && Math.max(0, worth / quantity)
}
