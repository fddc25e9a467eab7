import { type Book, jsonPath, round } from '../../core'
import { noEnd, productPricesSql, priceMode, priceModes } from './priceHistory'
import { type Product, product } from './products'

// Cost prices are calculated here only, from the price history: as SQL for reports, and as a number for single products.

/**
 * Which prices count. `all`: all prices of the history. `shown`: those that also become purchase prices of the product.
 * `paid`: prices that were paid, and manual prices only if nothing was paid.
 */
type PriceSource = 'all' | 'shown' | 'paid'
/**
 * Returns which prices count as costs in sales and reports. If the company doesn't let purchases change the purchase prices,
 * these are only a default for new documents, and costs are what was really paid.
 */
export const costPriceSource = (book: Book): PriceSource =>
  priceMode(book) === priceModes.onlyRecord ? 'paid' : 'all'

/**
 * SQL expression for the latest price up to a day, or else the first one after it that is still valid. Null if there is none.
 * With `column` 'record', it is the id of the record that has set this price.
 */
function historyPriceSql(
  item: string,
  day: string,
  source: PriceSource,
  column: 'each' | 'record' = 'each',
): string {
  const prices = `select ${column} from ${productPricesSql(item)} and each is not null ${source === 'shown' ? 'and shown = 1' : ''}`
  const latestPrice = (condition = '') =>
    `(${prices} ${condition} and day <= ${day} and until > ${day} order by day desc, said desc, ratio limit 1)`
  const paid = source === 'paid' ? `${latestPrice('and record <> product')},` : ''
  return `coalesce(${paid} ${latestPrice()}, (${prices} and day > ${day} and until = '${noEnd}' order by day, said, ratio limit 1))`
}
const assemblyPartSql = (name: 'product_id' | 'quantity' | 'ratio') =>
  `line.value ->> ${jsonPath(product, 'assemble_list', name)}`

/**
 * Returns an SQL expression for the cost price of a product's base unit, in yuan. A product without own prices costs as much
 * as its assembly parts. An unknown price is 0.
 * - `item` and `day`: SQL expressions for the id of the product and for the day
 * - `source`: which prices count, as `PriceSource` explains. Pass `costPriceSource(book)` to follow the company's settings.
 */
export const costPriceSql = (
  item: string,
  day: string,
  source: PriceSource = 'all',
) => `coalesce(${historyPriceSql(item, day, source)}, (
  with recursive parts (item, needed, level) as (
    select ${item}, 1.0, 0
    union all
    select ${assemblyPartSql('product_id')}, needed * (${assemblyPartSql('quantity')}) * (${assemblyPartSql('ratio')}), level + 1
    from parts join main.records made on made.id = parts.item,
      json_each(made.fields, ${jsonPath(product, 'assemble_list')}) line
    where level < 9 and ${historyPriceSql('parts.item', day, source)} is null)
  select sum(needed * ${historyPriceSql('parts.item', day, source)}) from parts), 0)`

const today = (book: Book) => book.actor.now.slice(0, 10)
const priceQuery = (source: PriceSource) => `select ${costPriceSql('@id', '@day', source)} as price`
const priceQueries = { all: priceQuery('all'), shown: priceQuery('shown'), paid: priceQuery('paid') }
/**
 * Returns the cost price of a product's base unit in yuan, for today or another `day`. Returns 0 if the price is unknown.
 */
export const costPrice = (book: Book, id: number, day = today(book)): number =>
  book.withHiddenRecords.query<{ price: number }>(priceQueries[costPriceSource(book)], { id, day })[0]!.price

const priceRecordQuery = (source: PriceSource) =>
  `select ${historyPriceSql('@id', '@day', source, 'record')} as record`
const priceRecordQueries = { all: priceRecordQuery('all'), paid: priceRecordQuery('paid') }
/**
 * Returns the id of the record that has set today's cost price of a product: a purchase, a receipt, or the product itself if a
 * user has typed the price. Returns 0 if the price is unknown or that of assembly parts.
 */
export function findPriceRecord(book: Book, id: number): number {
  const source = costPriceSource(book) === 'paid' ? 'paid' : 'all'
  const [found] = book.withHiddenRecords.query<{ record: number | null }>(priceRecordQueries[source], {
    id,
    day: today(book),
  })
  return found!.record ?? 0
}

/**
 * Returns the product with a purchase price to show. A product without a price gets today's cost of its assembly parts, or
 * '' if that is unknown.
 */
export function withPurchasePrice<ShownProduct extends Pick<Product, 'id' | 'purchase_price'>>(
  book: Book,
  product: ShownProduct,
): ShownProduct {
  if (Number(product.purchase_price)) return product
  const [{ price }] = book.withHiddenRecords.query<{ price: number }>(priceQueries.shown, {
    id: product.id,
    day: today(book),
  }) as [{ price: number }]
  return { ...product, purchase_price: round(price, 8) || '' }
}
