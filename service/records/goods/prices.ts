import { isDeepStrictEqual } from 'node:util'
import { type Book, type Values, code, date as aDay, kinds, price, rows } from '../../books'
import { unitOf } from './goodsLines'
import type { Product } from './products'

// What a product is bought for: what somebody has typed, or what a purchase or a receipt has set since. That goes with it.

/** One of a product's units: the smallest (0), or one of the three others. */
type Place = 0 | 1 | 2 | 3
const places: Place[] = [0, 1, 2, 3]
const fieldOf = (place: Place) =>
  place ? (`vice_unit_purchase_price${place}` as const) : ('purchase_price' as const)

/** By unit, where its price comes from. */
export const priceOrigins = rows({
  place: code,
  /** What was typed last, and when; the first one says nothing of its day. */
  typed: price,
  typed_since: aDay,
  /** The record that has set another price since, and which; 0 for none. */
  record_id: code,
  since: aDay,
  price,
})
type Origin = Values<{ all: typeof priceOrigins }>['all'][number]
/** The typed prices of the smallest unit: what came without a price of its own keeps that of its day. */
export const typedPrices = rows({ since: aDay, price })
type Typed = Values<{ all: typeof typedPrices }>['all'][number]

type Priced = Record<ReturnType<typeof fieldOf>, number | ''> & {
  price_origins: Origin[]
  purchase_prices: Typed[]
}
type Unit = Record<'unit' | `vice_unit${1 | 2 | 3}` | 'add_time' | 'last_modify_time', string> & {
  id: number
}

const asTyped = (place: Place, typed: number, typed_since = ''): Origin => ({
  place,
  typed,
  typed_since,
  record_id: 0,
  since: '',
  price: 0,
})
const holds = ({ record_id, price, typed }: Origin) => (record_id ? price : typed)
const originOf = (product: Priced, place: Place): Origin =>
  product.price_origins.find((each) => each.place === place) ??
  asTyped(place, Number(product[fieldOf(place)]) || 0)
const replaced = (all: Origin[], origin: Origin) =>
  [...all.filter(({ place }) => place !== origin.place), origin].toSorted((a, b) => a.place - b.place)

/** What follows from the prices that somebody has typed by now. */
export function withTyped(product: Priced, now: string): Pick<Priced, 'price_origins' | 'purchase_prices'> {
  let { price_origins, purchase_prices } = product
  const today = now.slice(0, 10)
  for (const place of places) {
    const price = Number(product[fieldOf(place)]) || 0
    const old = price_origins.find((each) => each.place === place)
    if (price === (old ? holds(old) : 0)) continue
    price_origins = replaced(price_origins, asTyped(place, price, old && now))
    if (!place)
      purchase_prices = [...purchase_prices.filter(({ since }) => since !== today), { since: today, price }]
  }
  return { price_origins, purchase_prices }
}

/** In another book nobody has set them but who has copied them. */
export const copiedPrices = ({ price_origins }: Pick<Priced, 'price_origins'>) => ({
  price_origins: price_origins.map((each) => asTyped(each.place as Place, holds(each))),
})

/** What a record says one of some goods was bought or made for. Without a unit that is one of the smallest. */
interface Said {
  product_id: number
  unit: string
  price: number
}
interface Source {
  /** Where it moves the goods, by which flows. */
  ledger: string
  flows: readonly number[]
  says(record: any): Said[]
}
/** The kinds of record that set prices. */
const sources: Source[] = []

/**
 * Declares that records of a kind set the prices of their goods. The latest by date holds, and what somebody has typed
 * since; one that goes takes its prices along. Gives what the kind tells the goods whenever it changes.
 */
export function settingPrices(source: Source) {
  sources.push(source)
  return (record: { id: number; date: string }, book: Book, stands: boolean): void => {
    const { now: time } = book.actor
    const wanted = book.settings.purchased_sync_price === 1
    if (stands && !wanted) return
    /** Where the price of a unit comes from, now that the record has said one, or has gone. */
    const after = (found: Product, old: Origin, price: number): Origin => {
      if (old.record_id !== record.id) return stands ? withQuote(book, old, { ...record, price, time }) : old
      // A company that wants none set keeps what there is.
      return wanted ? withoutQuote(book, found, old) : asTyped(old.place as Place, old.price, old.since)
    }
    const said = source.says(record)
    for (const id of new Set(said.map(({ product_id }) => product_id))) {
      const found = book.whole.get(kinds.get('product')!, id, true) as Product
      let { price_origins } = found
      for (const { unit, price } of said.filter(({ product_id }) => product_id === id)) {
        const place = unitOf(found, unit || found.unit)?.place
        if (place === undefined) continue
        const old = originOf({ ...found, price_origins }, place)
        const now = after(found, old, price)
        if (now !== old) price_origins = replaced(price_origins, now)
      }
      if (isDeepStrictEqual(price_origins, found.price_origins)) continue
      const changes = price_origins.flatMap((origin) => {
        const field = fieldOf(origin.place as Place)
        return (Number(found[field]) || 0) === holds(origin) ? [] : [[field, holds(origin) || '']]
      })
      book.patch(kinds.get('product')!, id, { ...Object.fromEntries(changes), price_origins })
    }
  }
}

/** What a record has set a price to. */
interface Quote {
  id: number
  date: string
  price: number
  /** When that was last said. */
  time: string
}
const dayOf = ({ date }: Pick<Quote, 'date'>) => date.slice(0, 10)

/** Whether what was typed holds against a record: it was typed later, or on a later day than the record's own. */
const isTyped = ({ typed, typed_since }: Origin, quote: Quote) =>
  typed > 0 && (typed_since > quote.time || typed_since.slice(0, 10) > dayOf(quote))

/** The origin of a price once a record has said another one: unless a later one has, or somebody has typed one since. */
function withQuote(book: Book, old: Origin, quote: Quote): Origin {
  const { record_id, since } = old
  const day = dayOf(quote)
  const isLater = record_id !== quote.id && (since > day || (since === day && record_id > quote.id))
  const stands = () => book.whole.ask('select 1 from records where id = @record_id', { record_id }).length > 0
  if (!quote.price || isTyped(old, quote) || (record_id && isLater && stands())) return old
  return { ...old, record_id: quote.id, since: day, price: quote.price }
}

/** The same once the record that has set it says something else, or nothing more. */
function withoutQuote(book: Book, product: Unit, { place, ...old }: Origin): Origin {
  const own = asTyped(place as Place, old.typed, old.typed_since)
  const before = latestQuote(
    book,
    product,
    place as Place,
    (quote) => quote.price > 0 && !isTyped(own, quote),
  )
  return before ? withQuote(book, own, before) : own
}

/** The last record that counts among those which say what such a unit of a product was bought or made for. */
function latestQuote(
  book: Book,
  product: Unit,
  place: Place,
  counts: (quote: Quote) => boolean,
  most = 100,
): Quote | undefined {
  const isPlace = ({ product_id, unit }: Said) =>
    product_id === product.id && unitOf(product as Product, unit || product.unit)?.place === place
  const found = sources.flatMap(({ ledger, flows, says }) => {
    const records = book.whole.ask<{ id: number; date: string; time: string; fields: string }>(
      `select id, date, fields, coalesce((select max(time) from movements
           where movements.record = records.id and movements.book = @book and ledger = @ledger), '') as time
       from (select distinct record, date as day from effects
         where book = @book and ledger = @ledger and item = @product and flow in (select value from json_each(@flows))
         order by day desc, record desc limit @most)
       join records on id = record order by day desc, record desc`,
      { ledger, product: product.id, flows: JSON.stringify(flows), most },
    )
    for (const { fields, ...record } of records) {
      const said = says(JSON.parse(fields)).findLast(
        (each) => isPlace(each) && counts({ ...record, price: each.price }),
      )
      if (said) return [{ ...record, price: said.price }]
    }
    return []
  })
  return found.toSorted((a, b) => dayOf(a).localeCompare(dayOf(b)) || a.id - b.id).at(-1)
}

/**
 * Where the prices of an older file come from. Those of today belong to the record that says them, or else count as typed;
 * what is known already stays as it is.
 */
export function completedPrices(product: Priced & Unit, book: Book): Partial<Priced> {
  const { purchase_prices: known, add_time, last_modify_time } = product
  const created = add_time.slice(0, 10)
  const wanted = book.settings.purchased_sync_price === 1
  const found = () =>
    places.flatMap((place) => {
      const price = Number(product[fieldOf(place)]) || 0
      const quote =
        price && wanted ? latestQuote(book, product, place, (each) => each.price === price, 20) : undefined
      if (!quote) {
        const { since = '' } = place ? {} : (known.findLast((each) => each.price === price) ?? {})
        // Of that day one knows no hour, but that of a change since.
        const time = last_modify_time.startsWith(since) ? last_modify_time : `${since} 23:59:59`
        return price ? [asTyped(place, price, since > created ? time : '')] : []
      }
      // An edit of something else used to note the price of the day as typed.
      const since = dayOf(quote)
      const before = known.findLast(
        (each) => each.price !== price || each.since < since || each.since <= created,
      )
      return [{ ...asTyped(place, place ? 0 : (before?.price ?? 0)), record_id: quote.id, since, price }]
    })
  // Some other field may be new, too.
  const price_origins = product.price_origins.length ? product.price_origins : found()
  const smallest = price_origins.find(({ place }) => !place)
  const first = smallest?.record_id ? smallest.typed : Number(product.purchase_price)
  return { price_origins, purchase_prices: known.length || !first ? known : [{ since: '', price: first }] }
}
