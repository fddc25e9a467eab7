import {
  type Book,
  type Price,
  type Values,
  int,
  date as aDay,
  kinds,
  price,
  rate,
  round,
  rows,
} from '../../core'
import { unitsOf } from './goodsLines'
import type { Product } from './products'

// What goods cost. Purchases, receipts from the workshop and whoever types a price say so, each for a day; the latest day
// holds, and of one day what was said last. Whatever asks what goods cost or are worth asks `worth.ts`.

/** The prices that somebody has typed: of a product's units those that were new to it, each until it was emptied. */
export const typedPrices = rows({ day: aDay, until: aDay, said: int, ratio: rate, price })
type Typed = Values<{ all: typeof typedPrices }>['all']

type Place = 0 | 1 | 2 | 3
const fieldOf = (place: Place) =>
  place ? (`vice_unit_purchase_price${place}` as const) : ('purchase_price' as const)
/** As much of a product as its prices need. */
type Priced = Record<ReturnType<typeof fieldOf> | 'cost_price', number | ''> & {
  id: number
  typed_prices: Typed
}

/** The units of a product, told by how many of the smallest they hold. Another one of the same size only costs what is typed. */
const sizesOf = (product: Priced | Product) =>
  unitsOf(product as Product).filter(
    ({ ratio }, index, all) => all.findIndex((unit) => unit.ratio === ratio) === index,
  )
/** What each of them costs by the fields that the product shows. */
const unitsWith = (product: Priced) =>
  sizesOf(product).map(({ ratio, place }) => ({ ratio, price: Number(product[fieldOf(place)]) || 0 }))

/** One more price that somebody has typed for a unit. An emptied one ends those before: what others say holds from that day on. */
function withTyped(all: Typed, { day, said, ratio, price }: Omit<Typed[number], 'until'>): Typed {
  const others = all.filter((each) => each.ratio !== ratio || each.day !== day)
  if (price) return [...others, { day, until: '', said, ratio, price }]
  return others.map((each) => (each.ratio === ratio && !each.until ? { ...each, until: day } : each))
}

/** The same with those that a form has changed: those that a product is entered with count since ever. */
export function typedBy(product: Priced, book: Book): Typed {
  const old = book.unrestricted.find(kinds.get('product')!, product.id, true) as Priced | undefined
  const [known, now] = [old ? unitsWith(old) : [], unitsWith(product)]
  const gone = known.filter(({ ratio }) => !now.some((unit) => unit.ratio === ratio))
  const day = old ? book.actor.now.slice(0, 10) : ''
  return [...now, ...gone.map(({ ratio }) => ({ ratio, price: 0 }))]
    .filter(({ ratio, price }) => price !== (known.find((unit) => unit.ratio === ratio)?.price ?? 0))
    .reduce((all, unit) => withTyped(all, { day, said: book.nextId(), ...unit }), product.typed_prices)
}

/** In another book nobody has said them but who has copied them. */
export const copiedPrices = (product: Priced): Typed =>
  unitsWith(product).reduce((all: Typed, unit) => withTyped(all, { day: '', said: 1, ...unit }), [])

/** Until when a price holds that its record doesn't end: after every day. */
const forGood = '~'

/** What a product itself says: what its opening stock has cost, and what was typed. */
export function ownPrices({ id: product, cost_price, typed_prices }: Priced): Price[] {
  const first = { day: '', until: '', said: 0, ratio: 1, price: Number(cost_price) || 0 }
  return [...(first.price ? [first] : []), ...typed_prices].map((typed) => ({
    product,
    ...typed,
    until: typed.until || forGood,
    // Somebody who prices a box says nothing of its pieces.
    each: typed.ratio === 1 ? typed.price : null,
    shown: 1,
  }))
}

/** Whether what a record has paid also becomes the price that its products show (1): as the company wants it that day. */
export const priceMode = (book: Book) => (book.settings.purchased_sync_price === 1 ? 1 : 2)

interface Saying {
  id: number
  date: string
  price_mode: number
  /** On which day that date was said, where it may lie ahead. */
  dated?: string
}
/**
 * What a record says that it has bought or made goods for. What was free, or didn't come, says nothing. A day to come
 * counts as the one on which it was said.
 */
export function saying(
  { id: said, date, price_mode, dated }: Saying,
  goods: { product_id: number; quantity: number; ratio: number; price: number }[],
): Price[] {
  const day = [date, dated || date].toSorted()[0]!.slice(0, 10)
  const prices = new Map<string, Price>()
  for (const { product_id: product, quantity, ratio, price } of goods)
    if (price > 0 && quantity > 0 && ratio > 0)
      prices.set(`${product} ${ratio}`, {
        product,
        day,
        until: forGood,
        said,
        ratio,
        price,
        each: price / ratio,
        shown: price_mode === 2 ? 0 : 1,
      })
  return [...prices.values()]
}

export const ofProduct = (item: string) => `main.prices where book = @book and product = ${item}`
/** What others say by now of one of its units; of the smallest also what the larger ones tell. */
function lastSaid(book: Book, id: number, ratio: number): { price: number; day: string } {
  const [last] = book.unrestricted.query<{ price: number; day: string }>(
    `select ${ratio === 1 ? 'each' : 'price'} as price, day from ${ofProduct('@id')} and shown = 1 and until = '${forGood}'
       and ${ratio === 1 ? 'each is not null' : 'ratio = @ratio and ratio <> 1'} order by day desc, said desc, ratio limit 1`,
    ratio === 1 ? { id } : { id, ratio },
  )
  return { price: round(last?.price ?? 0, 8), day: last?.day ?? '' }
}

/**
 * Brings to a product what records have come to say of its units. Where these were cleared away, it goes on costing what
 * they have said last, until somebody says more: be it of a day before theirs.
 */
export function showPrices(id: number, book: Book, { areCleared = false } = {}): void {
  const kind = kinds.get('product')!
  const product = book.unrestricted.find(kind, id, true) as Product | undefined
  if (!product) return
  const changed: Partial<Record<ReturnType<typeof fieldOf>, number | ''>> = {}
  let kept = product.typed_prices
  for (const { ratio, place } of sizesOf(product)) {
    const [{ price, day }, before] = [lastSaid(book, id, ratio), Number(product[fieldOf(place)]) || 0]
    if (price === before) continue
    if (areCleared && before) kept = withTyped(kept, { day, said: book.nextId(), ratio, price: before })
    else changed[fieldOf(place)] = price || ''
  }
  if (kept !== product.typed_prices) book.patch(kind, id, { typed_prices: kept }, { ignorePeriodLocks: true })
  if (Object.keys(changed).length) book.patchRaw(kind, id, changed)
}

/** How older files kept it: what was typed for the smallest unit, by day, and where the price of each unit came from. */
interface Former {
  purchase_prices?: { since: string; price: number }[]
  price_origins?: { place: number; typed: number; typed_since: string }[]
}
/**
 * What somebody has typed in an older file. The prices that it shows stay: what no record explains counts as typed after
 * the last one.
 */
export function formerPrices(product: Priced & Former, book: Book): { typed_prices: Typed } {
  const { purchase_prices: known = [], price_origins = [], typed_prices } = product
  const gone = { purchase_prices: undefined, price_origins: undefined }
  if (typed_prices.length) return { ...gone, typed_prices }
  const units = sizesOf(product)
  const order = (a: Typed[number], b: Typed[number]) => a.day.localeCompare(b.day) || a.said - b.said
  const said = book.unrestricted
    .query<Price>(`select * from ${ofProduct('@id')} and shown = 1 and record <> @id`, { id: product.id })
    .toSorted(order)
  /** What records say of a unit, in their order; of the smallest also what the larger ones tell. */
  const others = (ratio: number) =>
    ratio === 1
      ? said.map((each) => ({ ...each, price: round(each.each!, 8) }))
      : said.filter((each) => each.ratio === ratio)
  const first: Typed = []
  const typed = [
    ...known
      .map(({ since, price }, index) => ({ day: index ? since : '', said: 1, ratio: 1, price }))
      // An edit of something else used to note the price of the day as typed.
      .filter(({ day, price }) => !day || others(1).findLast((each) => each.day <= day)?.price !== price),
    ...price_origins.flatMap(({ place, typed: price, typed_since }) => {
      const ratio = place && units.find((unit) => unit.place === place)?.ratio
      return ratio && price ? [{ day: typed_since.slice(0, 10), said: 1, ratio, price }] : []
    }),
  ].reduce(withTyped, first)
  for (const { ratio, place } of units) {
    const price = Number(product[fieldOf(place)]) || 0
    const own = typed.filter((each) => each.ratio === ratio && !each.until)
    const last = [...own, ...others(ratio)].toSorted(order).at(-1)
    // What was last bought in boxes costs its pieces what the box does, unless they were priced that day, too.
    const isPriced = own.some(({ day, price: typed }) => day && day === last?.day && typed === price)
    if ((last?.price ?? 0) === price || (last && last.ratio > ratio && !isPriced)) continue
    typed.push({ day: last?.day ?? '', until: '', said: (last?.said ?? 0) + 1, ratio, price })
  }
  return { ...gone, typed_prices: typed.filter(({ price }) => price) }
}
