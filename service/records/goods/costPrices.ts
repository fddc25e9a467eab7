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

/** When goods have moved. */
export interface Moment {
  day: string
  /** Id of the record that has moved them. Prices of that day that were entered before come first. */
  record?: number
}
/** Comes after every record of a day. */
export const endOfDay = Number.MAX_SAFE_INTEGER

/** SQL for the `record` of a moment, and for conditions on the prices after it, on the same day or at any time. */
interface MomentSql {
  record: string
  laterThatDay: string
  later: string
}

/**
 * SQL expression for the price of one base unit that counts at a moment, null if it is unknown: the last one before it, or else the
 * first one after it that is still valid. With `laterThatDay`, a later price of the same day comes before those of earlier days.
 * Prices without `each` count only if none with it is known by then.
 */
function historyPriceSql(
  item: string,
  day: string,
  source: PriceSource,
  { record, laterThatDay, later }: MomentSql = { record: `${endOfDay}`, laterThatDay: 'false', later: '' },
): string {
  const prices = `select coalesce(each, price / ratio) from ${productPricesSql(item)} ${source === 'shown' ? 'and shown = 1' : ''}`
  const isBefore = `(day < ${day} or said < ${record})`
  const last = (condition = '') =>
    `(${prices} ${condition} and day <= ${day} and (${isBefore} or ${laterThatDay}) and until > ${day}
       order by day desc, iif(${isBefore}, said, ${record} - said) desc, ratio limit 1)`
  const first = `(${prices} and until = '${noEnd}' ${later} order by day, said, ratio limit 1)`
  const known = 'and each is not null'
  return `coalesce(${source === 'paid' ? `${last(`${known} and record <> product`)}, ` : ''}${last(known)}, ${last()}, ${first})`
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
  moment?: MomentSql,
) => `coalesce(${historyPriceSql(item, day, source, moment)}, (
  with recursive parts (item, needed, level) as (
    select ${item}, 1.0, 0
    union all
    select ${assemblyPartSql('product_id')}, needed * (${assemblyPartSql('quantity')}) * (${assemblyPartSql('ratio')}), level + 1
    from parts join main.records made on made.id = parts.item,
      json_each(made.fields, ${jsonPath(product, 'assemble_list')}) line
    where level < 9 and ${historyPriceSql('parts.item', day, source, moment)} is null)
  select sum(needed * ${historyPriceSql('parts.item', day, source, moment)}) from parts), 0)`

/**
 * Which prices of later days count for goods that moved before their product had one. Goods that a task has used can't have been
 * made later, so a receipt or an assembled set tells nothing about them. Else a product could contain itself.
 */
export const laterPrices = { none: 0, bought: 1, all: 2 } as const
type LaterPrices = (typeof laterPrices)[keyof typeof laterPrices]

const priceQuery = (source: PriceSource) =>
  `select ${costPriceSql('@id', '@day', source, {
    record: '@record',
    // The price of what is sold may be entered later, but a task can only use what is in stock already.
    laterThatDay: `@later <> ${laterPrices.bought}`,
    later: `and (@later = ${laterPrices.all} or @later = ${laterPrices.bought} and not exists (
      select 1 from main.records made where made.id = record and made.kind in ('taskMove', 'assembly')))`,
  })} as price`
const priceQueries = { all: priceQuery('all'), shown: priceQuery('shown'), paid: priceQuery('paid') }

const today = (book: Book) => book.actor.now.slice(0, 10)

function findPrice(
  { withHiddenRecords: book }: Book,
  source: PriceSource,
  id: number,
  { day = today(book), record = endOfDay }: Partial<Moment> = {},
  later: LaterPrices = laterPrices.all,
): number {
  return book.query<{ price: number }>(priceQueries[source], { id, day, record, later })[0]!.price
}

/** Returns the cost price of a product's base unit in yuan, by default today. Returns 0 if it is unknown. */
export const costPrice = (book: Book, id: number, moment?: Moment, later?: LaterPrices): number =>
  findPrice(book, costPriceSource(book), id, moment, later)

/**
 * Returns the product with a purchase price to show. A product without a price gets today's cost of its assembly parts, or
 * '' if that is unknown.
 */
export function withPurchasePrice<ShownProduct extends Pick<Product, 'id' | 'purchase_price'>>(
  book: Book,
  product: ShownProduct,
): ShownProduct {
  if (Number(product.purchase_price)) return product
  const price = findPrice(book, 'shown', product.id)
  return { ...product, purchase_price: round(price, 8) || '' }
}
