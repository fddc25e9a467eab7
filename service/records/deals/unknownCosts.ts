import { orderStatuses } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, findPeriodLock, kinds, round, startCostUpdate } from '../../core'
import type { CostChange } from '../../core/kind'
import { costPrice } from '../goods/costPrices'
import { noEnd, productPricesSql } from '../goods/priceHistory'
import { product } from '../goods/products'
import { isKeptInStock } from '../goods/stockLedger'
import { findCostSource, findCurrentCost } from './costSources'

// Goods that were sold before their product had any price cost the first one that is entered. Goods that were sold while the
// price of their purchase was wrong cost the corrected one.

/** What lines of sales and sales contracts have in common. Those of returns contain the id of the sold line. */
interface SoldLine {
  id: number
  product_id: number
  ratio: number
  cost: number
  cost_said?: number
  cost_source_id?: number
  cost_later: number
  refund_product_id?: number
}

/** What sales and sales contracts have in common. */
interface Deal {
  id: number
  order_status?: number
  relation_id?: number
  product_list: SoldLine[]
}

/**
 * Sets the cost of goods that were sold before their price was known, if the product has its first price now. Call it after
 * the prices of a product have changed. A correction of the first price changes these costs, too.
 */
export function updateUnknownCosts(productId: number, book: Book): void {
  // Services aren't bought before they are sold: without a price they cost nothing.
  const goods = book.withHiddenRecords.find(product, productId, { includeDeleted: true })
  if (!goods || !isKeptInStock(goods.product_type)) return
  const costType = book.settings.sales_order_cost_type
  if (costType === costTypes.zero) return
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
  if (entries <= 1 && !wasEmptied)
    startCostUpdate(book, productId, { price, source: findCostSource(book, productId, costType) })
}

/**
 * Returns the lines of a sale, a return or a sales contract with the costs that a change of prices gives them. Returns undefined
 * if no cost changes. Costs that a user has entered stay.
 */
export function withLaterCosts<Record extends Deal>(
  { id, order_status, relation_id, product_list }: Record,
  change: CostChange,
  book: Book,
): Pick<Record, 'product_list'> | undefined {
  // An open order gets its costs when it is closed. Contracts have no status.
  if (order_status !== undefined && order_status !== orderStatuses.closed) return
  const sales = kinds.get('sales')!
  const originalSale = book.find(sales, relation_id) as Deal | undefined
  const lines = product_list.map((line) => {
    const soldLine = originalSale?.product_list.find((each) => each.id === line.refund_product_id)
    const isEntered = line.cost_said || soldLine?.cost_said
    return isEntered ? line : { ...line, ...laterCost(book, line, change) }
  })
  if (lines.every(({ cost }, index) => cost === product_list[index]!.cost)) return
  // A sale and its returns have the same cost prices. So they can only change together.
  const linked = originalSale ? [originalSale] : book.all(sales, { where: { relation_id: id } })
  if (linked.some((each) => findPeriodLock(book, sales, each))) return
  return { product_list: lines }
}

/** Returns the fields of a line that contain its new cost. Empty if the change doesn't concern the line. */
function laterCost(book: Book, line: SoldLine, { record, price, source }: CostChange): Partial<SoldLine> {
  const { product_id, ratio, cost, cost_later, cost_source_id } = line
  const isUnknown = !cost || cost_later === 1
  if (product_id === record && isUnknown)
    return { cost: round(price * ratio, 8), cost_later: 1, cost_source_id: source }
  if (cost_source_id === record) return { cost: findCurrentCost(book, line) ?? cost }
  return {}
}
