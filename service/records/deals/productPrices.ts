import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import { type Book, round } from '../../core'
import { product } from '../goods/products'
import { type Moment, costPrice, endOfDay, laterPrices } from '../goods/costPrices'
import { productPricesSql } from '../goods/priceHistory'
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
 * - Services aren't bought before they are sold, so without a price by that day they cost nothing.
 * - If the company wants no costs by default, a line keeps the cost that it has. It may be from before that setting.
 */
export function soldCost(
  book: Book,
  { id: record, date }: { id: number; date: string },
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
  const day = date.slice(0, 10)
  // The average is that of the end of the day, when its purchases have been entered.
  const moment = costType === costTypes.averagePurchase ? { day } : { day, record }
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

/** Average cost price of a product since goods came in with a price. */
type Average = Required<Moment> & { average: number }

function findAverage(
  { withHiddenRecords: book }: Book,
  product_id: number,
  { day, record = endOfDay }: Moment = { day: book.actor.now.slice(0, 10) },
  averages: Map<number, unknown>,
): number {
  if (!averages.has(product_id)) averages.set(product_id, listAverages(book, product_id))
  const ofProduct = averages.get(product_id) as Average[]
  return ofProduct.findLast((each) => each.day < day || (each.day === day && each.record < record))!.average
}

const { sales, purchase } = tradeFlows
const { order, return: returned } = documentTypes
/**
 * SQL expression for the quantity that a posting of the ledgers `trade` and `stock` has brought, below 0 if goods have left. The
 * goods of a document move when it is closed, so its stock steps don't count.
 */
const movedQuantity = `case
  when ledger = 'trade' and flow in (${purchase[order].closed}, ${sales[returned].closed}) then quantity
  when ledger = 'trade' and flow in (${sales[order].closed}, ${purchase[returned].closed}) then -quantity
  when ledger = 'stock' and flow not in (${[
    stockFlows.opening,
    stockFlows.purchase,
    stockFlows.purchaseReturn,
    stockFlows.sale,
    stockFlows.saleReturn,
  ].join()}) then quantity end`

/** SQL expression for the place of a posting among those of its day. Sales and their returns come last, see `soldCost`. */
const placeInDay = `iif(ledger = 'trade' and flow in (${sales[order].closed}, ${sales[returned].closed}), ${endOfDay}, move.record)`

/**
 * Returns the average cost price of a product's base unit in yuan: that of the opening stock, and the new one each time that goods
 * came in with a price. All other goods come and go at the average. 0: unknown.
 */
function listAverages(book: Book, product_id: number): Average[] {
  const receipts = book.query<Required<Moment> & { price: number; quantity: number; movedBefore: number }>(
    `with receipts as (
       select *, lag(day, 1, '') over moments as lastDay, lag(record, 1, 0) over moments as lastRecord
       from (select distinct day, record, coalesce(each, price / ratio) as price, quantity from ${productPricesSql('@product_id')} and record <> product)
       window moments as (order by day, record))
     select day, record, price, quantity,
       (select units(total(${movedQuantity})) from effects move
        where book = @book and ledger in ('trade', 'stock') and item = @product_id
          and date between lastDay and day
          and (date, ${placeInDay}) >= (lastDay, lastRecord) and (date, ${placeInDay}) < (day, receipts.record)) as movedBefore
     from receipts order by day, record`,
    { product_id },
  )
  const { cost_price, opening } = book.get(product, product_id, { includeDeleted: true })
  let stock = opening.reduce((sum, { count }) => sum + count, 0)
  let average = stock > 0 ? Number(cost_price) || costPrice(book, product_id, { day: '' }) : 0
  const averages = [{ day: '', record: 0, average }]
  for (const { day, record, price, quantity, movedBefore } of receipts) {
    stock = round(stock + movedBefore, 6)
    // Goods that were sold before they were bought aren't there.
    const former = Math.max(0, stock)
    average = (former * average + quantity * price) / (former + quantity)
    averages.push({ day, record, average })
  }
  return averages
}
