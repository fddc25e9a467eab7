import { isSettingOn } from '../../../src/shared/settings'
import {
  type Book,
  type Price,
  type Values,
  int,
  date as dateField,
  kinds,
  price,
  rate,
  round,
  rows,
} from '../../core'
import { productUnits, quantityInBaseUnit } from './goodsLines'
import type { Product } from './products'

// Prices in the price history come from purchases and other inbound orders, goods received from production, assembled sets, and
// users who type the purchase price of a product (manual prices). They are in the order of their days, and within a day in that of
// their entry. `costs/productCosts.ts` calculates from them what goods cost.

/**
 * Manual prices of a product. Each is valid from `day` for the unit with this `ratio`. `until` is the day on which a user
 * emptied the price. `said` is the order of entry among the prices of one day, as in `Price`.
 */
export const manualPriceRows = rows({ day: dateField, until: dateField, said: int, ratio: rate, price })
type ManualPrices = Values<{ all: typeof manualPriceRows }>['all']

type UnitIndex = 0 | 1 | 2 | 3
const purchasePriceField = (unitIndex: UnitIndex) =>
  unitIndex ? (`vice_unit_purchase_price${unitIndex}` as const) : ('purchase_price' as const)
/** The fields of a product that contain prices. */
type ProductPrices = Record<ReturnType<typeof purchasePriceField> | 'cost_price', number | ''> & {
  id: number
  typed_prices: ManualPrices
}

/**
 * Units of a product with different ratios. If two units hold the same number of base units, the price history can't tell
 * them apart, so only the first counts.
 */
const unitsByRatio = (product: ProductPrices | Product) =>
  productUnits(product as Product).filter(
    ({ ratio }, index, all) => all.findIndex((unit) => unit.ratio === ratio) === index,
  )
/** Returns the purchase price of each unit, by the ratios of the units. */
const unitPurchasePrices = (product: ProductPrices) =>
  new Map(
    unitsByRatio(product).map(({ ratio, unitIndex }) => [
      ratio,
      Number(product[purchasePriceField(unitIndex)]) || 0,
    ]),
  )

/**
 * Returns the manual prices with an added one. It replaces a price of the same unit and day. A price of 0 ends the previous
 * ones of the unit instead: from that day on, the prices of records count.
 */
function addManualPrice(all: ManualPrices, added: Omit<ManualPrices[number], 'until'>): ManualPrices {
  const isSameUnit = ({ ratio }: ManualPrices[number]) => ratio === added.ratio
  const others = all.filter((entry) => !isSameUnit(entry) || entry.day !== added.day)
  if (added.price) return [...others, { ...added, until: '' }]
  return others.map((entry) => (isSameUnit(entry) && !entry.until ? { ...entry, until: added.day } : entry))
}

/**
 * Returns the new value of `typed_prices`, the manual purchase prices of a product. Call it each time before a product is
 * stored.
 * - `product` contains the new purchase prices, and the old value of `typed_prices`.
 * - A changed price is valid from today. In a new product, the price is valid from the beginning.
 * - If the user has emptied a price, the earlier manual price ends today.
 */
export function mergeManualPrices(product: ProductPrices, book: Book): ManualPrices {
  const old = book.withHiddenRecords.find(kinds.get('product')!, product.id, { includeDeleted: true }) as
    ProductPrices | undefined
  const oldPrices = old ? unitPurchasePrices(old) : new Map<number, number>()
  const newPrices = unitPurchasePrices(product)
  const day = old ? book.actor.now.slice(0, 10) : ''
  const said = book.nextId()
  return [...new Set([...newPrices.keys(), ...oldPrices.keys()])]
    .map((ratio) => ({ day, said, ratio, price: newPrices.get(ratio) ?? 0 }))
    .filter(({ ratio, price }) => price !== (oldPrices.get(ratio) ?? 0))
    .reduce(addManualPrice, product.typed_prices)
}

/**
 * Returns the manual prices (`typed_prices`) for the copy of a product in another book. They are the current purchase prices
 * of the original, which is passed as `product`.
 */
export const manualPricesOfCopy = (product: ProductPrices): ManualPrices =>
  [...unitPurchasePrices(product)]
    .map(([ratio, price]) => ({ day: '', said: 1, ratio, price }))
    .reduce(addManualPrice, [] as ManualPrices)

/** Value of `until` for a price without an end. It sorts after every date. */
export const noEnd = '~'

/**
 * Returns the part of the price history that is stored in a product: the cost price of its opening stock, and its manual
 * purchase prices.
 */
export function productPriceHistory({ id: product, cost_price, typed_prices }: ProductPrices): Price[] {
  const openingPrice = { day: '', until: '', said: 0, ratio: 1, price: Number(cost_price) || 0 }
  return [...(openingPrice.price ? [openingPrice] : []), ...typed_prices].map((entry) => ({
    product,
    ...entry,
    until: entry.until || noEnd,
    // The price of a box that a user has typed counts for single pieces only if these have none.
    each: entry.ratio === 1 ? entry.price : null,
    quantity: 0,
    shown: 1,
  }))
}

/**
 * Whether the prices of a record also become the purchase prices of its products (`price_mode`). Each record stores it.
 */
export const priceModes = { updatesProducts: 1, onlyRecord: 2 } as const
/** Returns the `price_mode` to store with a new record, by the company's current settings. */
export const priceMode = (book: Book) =>
  isSettingOn(book.settings, 'purchased_sync_price') ? priceModes.updatesProducts : priceModes.onlyRecord

/**
 * Returns the entries in the price history for goods that a record has brought in. The core stores these entries if the kind's
 * option `costPrices` returns them.
 * - `ratio`: the number of base units in the unit of the line.
 * - `price`: the price of one unit of the line, in yuan. `cost`: what was paid for it, if that is less.
 * - `each` in the result: what one base unit has cost. All lines with the product share one, also those that were free.
 * - `shown` in the result: 1 if the price also becomes the purchase price of the product.
 */
export function toPriceEntries(
  record: { id: number; date: string; price_mode: number },
  goods: { product_id: number; quantity: number; ratio: number; price: number; cost?: number }[],
): Price[] {
  const lines = goods.filter(({ quantity, ratio }) => quantity > 0 && ratio > 0)
  const sumOf = (product: number, measure: (line: (typeof lines)[number]) => number) =>
    lines.reduce((sum, line) => (line.product_id === product ? sum + measure(line) : sum), 0)
  const entries = lines
    .filter(({ price }) => price > 0)
    .map(({ product_id: product, ratio, price }) => {
      const quantity = sumOf(product, quantityInBaseUnit)
      return {
        product,
        day: record.date.slice(0, 10),
        until: noEnd,
        said: record.id, // later records have higher ids
        ratio,
        price,
        each: sumOf(product, ({ cost, price, quantity }) => (cost ?? price) * quantity) / quantity,
        quantity,
        shown: record.price_mode === priceModes.onlyRecord ? 0 : 1,
      }
    })
  // If several lines have the same product and unit, the price of the last one is shown.
  const byUnit = new Map(entries.map((entry) => [`${entry.product} ${entry.ratio}`, entry]))
  return [...byUnit.values()].filter(({ each }) => each > 0)
}

/**
 * Returns the latest price of a unit that records have paid or users have typed, with its day. `ratio` identifies the unit.
 * - For the base unit, prices of larger units count, too, unless a user has typed them.
 * - A typed price replaces all that were entered before it, even if these are for a day to come.
 */
function latestPrice(
  book: Book,
  { id: productId, typed_prices }: ProductPrices,
  ratio: number,
): { price: number; day: string } {
  const typed = typed_prices.findLast((entry) => entry.ratio === ratio && !entry.until)
  const isBaseUnit = ratio === 1
  // In the table, `each` is the price of one base unit, and `price` that of the unit that was bought.
  const priceColumn = isBaseUnit ? 'price / ratio' : 'price'
  // SQLite uses the index for larger units only if the query repeats its condition, `ratio <> 1`.
  const ofUnit = isBaseUnit ? 'each is not null' : 'ratio = @ratio and ratio <> 1'
  const [last] = book.withHiddenRecords.query<{ price: number; day: string }>(
    `select ${priceColumn} as price, day from prices where book = @book and product = @productId and shown = 1 and until = '${noEnd}'
       and said >= @since and ${ofUnit} order by day desc, said desc, ratio limit 1`,
    { productId, since: typed?.said ?? 0, ...(!isBaseUnit && { ratio }) },
  )
  return { price: round(last?.price ?? 0, 8), day: last?.day ?? '' }
}

/**
 * Sets the purchase prices of a product to its latest prices in the price history. If records with prices `areCleared`, the product keeps
 * its purchase prices.
 */
export function updatePurchasePrices(book: Book, id: number, { areCleared = false } = {}): void {
  const kind = kinds.get('product')!
  const product = book.withHiddenRecords.find(kind, id, { includeDeleted: true }) as Product | undefined
  if (!product) return
  const newPrices: Partial<Record<ReturnType<typeof purchasePriceField>, number | ''>> = {}
  let manualPrices = product.typed_prices
  for (const { ratio, unitIndex } of unitsByRatio(product)) {
    const priceField = purchasePriceField(unitIndex)
    const shownPrice = Number(product[priceField]) || 0
    const { price, day } = latestPrice(book, product, ratio)
    if (price === shownPrice) continue
    // The record that explained the shown price is gone. From now on, this price counts as if a user had typed it.
    if (areCleared && shownPrice)
      manualPrices = addManualPrice(manualPrices, { day, said: book.nextId(), ratio, price: shownPrice })
    else newPrices[priceField] = price || ''
  }
  if (manualPrices !== product.typed_prices)
    book.patch(kind, id, { typed_prices: manualPrices }, { ignorePeriodLocks: true })
  if (Object.keys(newPrices).length) book.patchRaw(kind, id, newPrices)
}
