import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import { type Book, round } from '../../core'
import { product } from '../goods/products'
import { type Moment, costPrice, laterPrices } from '../goods/costPrices'
import { isKeptInStock } from '../goods/stockLedger'
import { type DocumentLine, tradeFlows } from './documents'

interface CostOptions {
  /** When the goods have moved. By default today. */
  moment?: Moment
  /** Which later prices count if none was known by then. By default all. */
  later?: (typeof laterPrices)[keyof typeof laterPrices]
  /** Keeps the average costs of products for further calls. */
  averages?: Map<number, unknown>
}

/**
 * Returns the cost price of a product's base unit in yuan. `cost_type` is a setting of the company, a code from `costTypes`.
 * The average is that of the goods that are still there: those that have left the stock don't count any more.
 *
 * Without an average, returns the latest price of the price history, or else the cost of the assembly parts, or else 0.
 */
export function calculateCostPrice(
  book: Book,
  product_id: number,
  cost_type: number,
  { moment, later, averages = new Map() }: CostOptions = {},
): number {
  if (cost_type === costTypes.zero) return 0
  const average = cost_type === costTypes.averagePurchase && findAverage(book, product_id, moment, averages)
  return average || costPrice(book, product_id, moment, later)
}

/**
 * Returns what one unit of a sold line costs, in yuan, by the price history of the day of its document.
 * - Services aren't bought before they are sold, so without a price they cost nothing.
 * - If the company wants no costs by default, a line keeps the cost that it has. It may be from before that setting.
 */
export function soldCost(
  book: Book,
  { date }: { date: string },
  {
    product_id,
    product_type,
    ratio,
    cost,
  }: Pick<DocumentLine, 'product_id' | 'product_type' | 'ratio' | 'cost'>,
  averages?: Map<number, unknown>,
): number {
  const costType = book.settings.sales_order_cost_type || costTypes.latestPurchase
  if (costType === costTypes.zero) return cost
  const moment = { day: date.slice(0, 10) }
  const later = isKeptInStock(product_type) ? laterPrices.all : laterPrices.none
  return round(calculateCostPrice(book, product_id, costType, { moment, later, averages }) * ratio, 8)
}

/**
 * Returns what a base unit of a material or an assembly part costs, in yuan, by default today. A company whose sales cost nothing
 * by default still wants to know what its products cost.
 */
export function materialCost(book: Book, product_id: number, moment?: Moment): number {
  const { sales_order_cost_type } = book.settings
  const costType = sales_order_cost_type === costTypes.zero ? costTypes.latestPurchase : sales_order_cost_type
  return calculateCostPrice(book, product_id, costType, { moment, later: laterPrices.bought })
}

/** Average cost price of a product after a movement. */
type Average = Required<Moment> & { average: number }

function findAverage(
  { withHiddenRecords: book }: Book,
  product_id: number,
  { day, record = Number.MAX_SAFE_INTEGER }: Moment = { day: book.actor.now.slice(0, 10) },
  averages: Map<number, unknown>,
): number {
  if (!averages.has(product_id)) averages.set(product_id, listAverages(book, product_id))
  const ofProduct = averages.get(product_id) as Average[]
  return ofProduct.findLast((each) => each.day < day || (each.day === day && each.record < record))!.average
}

/** Stock movements of purchases and sales, which count when their document is closed, and those that move no value. */
const otherFlows = [
  stockFlows.opening,
  stockFlows.purchase,
  stockFlows.purchaseReturn,
  stockFlows.sale,
  stockFlows.saleReturn,
  stockFlows.transferIn,
  stockFlows.transferOut,
].join()

/** The `record` of sales and their returns: they follow the other movements of their day. */
const endOfDay = Number.MAX_SAFE_INTEGER

/**
 * Returns the average cost price of a product's base unit after each movement, in yuan. The first row is the opening stock. 0:
 * unknown.
 * - Goods that come in with a price change the average. All others come and go at the average.
 * - Sales cost the average at the end of their day, so they leave the stock then.
 * - Goods that customers return come back at the average at which they were sold.
 */
function listAverages(book: Book, product_id: number): Average[] {
  const { cost_price, opening } = book.get(product, product_id, { includeDeleted: true })
  const { order, return: returned } = documentTypes
  const bought = tradeFlows.purchase[order].closed
  const sentBack = tradeFlows.purchase[returned].closed
  const sold = tradeFlows.sales[order].closed
  const takenBack = tradeFlows.sales[returned].closed
  // Goods that were sent back count as if they had never been bought: their return directly follows the purchase. So a wrong
  // price of theirs doesn't remain in that of the other goods, even if some were sold meanwhile.
  const purchaseId = `iif(flow = ${sentBack}, (select relation_id from records where id = record), 0)`
  const saleDay = '(select sale.date from records sale where sale.id = returned.relation_id)'
  const ofProduct = (ledger: string) => `move.book = @book and ledger = '${ledger}' and item = @product_id`
  const movements = book.query<Required<Moment> & { count: number; value: number | null; soldOn: string }>(
    `select coalesce(bought.date, move.date) as day, coalesce(bought.id, move.record) as record, move.record as entered,
       iif(flow = ${bought}, 1, -1) * units(quantity) as count,
       iif(flow = ${bought}, 1, -1) * yuan(move.amount) as value, '' as soldOn
     from effects move left join records bought on bought.id = ${purchaseId}
     where ${ofProduct('trade')} and flow in (${[bought, sentBack].join()})
     union all
     select date, record, record, units(total(quantity)),
       iif(total(quantity) > 0, coalesce(units(total(quantity)) * (
         select each from main.prices paid where paid.record = move.record and paid.product = item limit 1),
         nullif(yuan(total(amount)), 0)), null), ''
     from effects move where ${ofProduct('stock')} and flow not in (${otherFlows})
     group by date, record
     union all
     select date, ${endOfDay}, 0, -units(total(quantity)), null, ''
     from effects move where ${ofProduct('trade')} and flow = ${sold}
     group by date
     union all
     select move.date, ${endOfDay}, move.record, units(quantity), null, coalesce(${saleDay}, '')
     from effects move join records returned on returned.id = move.record
     where ${ofProduct('trade')} and flow = ${takenBack}
     order by day, record, entered`,
    { product_id },
  )
  let quantity = opening.reduce((sum, { count }) => sum + count, 0)
  // Opening stock without a price is valued at the first price.
  const first = { day: '', record: 0 }
  let average = quantity > 0 ? Number(cost_price) || costPrice(book, product_id, first) : 0
  const averages: Average[] = [{ ...first, average }]
  for (const { day, record, count, value, soldOn } of movements) {
    const soldAt = soldOn && averages.findLast((each) => each.day <= soldOn)!.average
    const worth = quantity * average + (value ?? count * (soldAt || average))
    // Goods that were sold before they were bought have no price.
    quantity = Math.max(0, round(quantity + count, 6))
    if (value !== null || soldAt) average = quantity && Math.max(0, worth / quantity)
    averages.push({ day: day.slice(0, 10), record, average })
  }
  return averages
}
