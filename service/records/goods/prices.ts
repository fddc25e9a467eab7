import { isDeepStrictEqual } from 'node:util'
import { type Book, type Values, code, date as aDay, kinds, price, rows } from '../../books'
import { unitOf } from './goodsLines'
import type { Product } from './products'

// What a product is bought for. Each price is known with its day, so that what came without one keeps that of its time, and
// with the record that has set it, so that it goes with that.

/** One of a product's units: the smallest (0), or one of the three others. */
export type Place = 0 | 1 | 2 | 3
const places: Place[] = [0, 1, 2, 3]
const fieldOf = (place: Place) =>
  place ? (`vice_unit_purchase_price${place}` as const) : ('purchase_price' as const)

export const knownPrices = rows({
  since: aDay,
  price,
  place: code,
  /** The purchase or receipt that has set it; 0 for what somebody has typed. */
  record_id: code,
})
export type KnownPrice = Values<{ all: typeof knownPrices }>['all'][number]
type Priced = Record<ReturnType<typeof fieldOf>, number | ''> & { purchase_prices: KnownPrice[] }

type Units = Record<'unit' | `vice_unit${1 | 2 | 3}` | 'last_modify_time', string> & { id: number }

const lastOf = (known: KnownPrice[], place: Place) => known.findLast((each) => each.place === place)

/** The known prices of a product, with those that have been typed by a day. */
export function withTyped(product: Priced, today: string): KnownPrice[] {
  let known = product.purchase_prices
  for (const place of places) {
    const price = Number(product[fieldOf(place)])
    const last = lastOf(known, place)
    if (price === (last?.price ?? 0)) continue
    const since = last && last.since > today ? last.since : today
    const corrected = (each: KnownPrice) => each.place === place && each.since === since && !each.record_id
    known = [...known.filter((each) => !corrected(each)), { since, price, place, record_id: 0 }]
  }
  return known
}

/** What a record says one of some goods was bought or made for. Without a unit that is one of the smallest. */
export interface Said {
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
const sources = new Map<string, Source>()

/**
 * Declares that records of a kind set the prices of their goods. The latest by date holds, and what somebody has typed
 * since; one that goes takes its prices along. Gives what the kind tells the goods whenever it changes.
 */
export function settingPrices(kind: string, source: Source) {
  sources.set(kind, source)
  return (record: { id: number; date: string }, book: Book, stands: boolean): void => {
    const wanted = book.settings.purchased_sync_price === 1
    if (stands && !wanted) return
    const said = source.says(record)
    for (const id of new Set(said.map(({ product_id }) => product_id))) {
      const found = book.whole.get(kinds.get('product')!, id, true) as Product
      let known = found.purchase_prices
      for (const row of said.filter(({ product_id }) => product_id === id)) {
        const place = unitOf(found, row.unit || found.unit)?.place
        if (place === undefined) continue
        if (stands) known = withSet(known, place, { ...record, price: row.price })
        else if (known.some((each) => each.record_id === record.id && each.place === place)) {
          known = known.filter((each) => each.record_id !== record.id || each.place !== place)
          const before = wanted && latestSet(book, found, place)
          if (before) known = withSet(known, place, before)
        }
      }
      if (isDeepStrictEqual(known, found.purchase_prices)) continue
      const changes = places.flatMap((place) => {
        const [old, now] = [lastOf(found.purchase_prices, place), lastOf(known, place)]
        return old?.price === now?.price ? [] : [[fieldOf(place), now?.price || '']]
      })
      book.patch(kinds.get('product')!, id, { ...Object.fromEntries(changes), purchase_prices: known })
    }
  }
}

interface Set {
  id: number
  date: string
  price: number
}

/** Of what records have set only the latest is kept, in its place among what was typed. */
function withSet(known: KnownPrice[], place: Place, { id: record_id, date, price }: Set): KnownPrice[] {
  const since = date.slice(0, 10)
  const old = known.find((each) => each.place === place && each.record_id && each.record_id !== record_id)
  if (!price || (old && (old.since > since || (old.since === since && old.record_id > record_id))))
    return known
  const rest = known.filter((each) => each.place !== place || !each.record_id)
  // What was typed at first says nothing of its day.
  const first = rest.findIndex((each) => each.place === place)
  const at = rest.findLastIndex((each, index) => each.since <= since || index === first) + 1
  return rest.toSpliced(at, 0, { since, price, place, record_id })
}

/** The last record that says what such a unit of a product was bought or made for, be it any price or this one. */
function latestSet(book: Book, product: Units, place: Place, asked?: number): Set | undefined {
  const found = [...sources].flatMap(([name, { ledger, flows, says }]) => {
    const records = book.whole.ask<{ id: number }>(
      `select distinct record as id from effects where book = @book and ledger = @ledger and item = @product
         and flow in (select value from json_each(@flows)) order by date desc, record desc limit 100`,
      { ledger, product: product.id, flows: JSON.stringify(flows) },
    )
    for (const { id } of records) {
      const record = book.whole.get(kinds.get(name)!, id)
      const isIt = ({ product_id, unit, price }: Said) =>
        product_id === product.id &&
        (asked ? price === asked : price > 0) &&
        unitOf(product as Product, unit || product.unit)?.place === place
      const said = says(record).findLast(isIt)
      if (said) return [{ id, date: record.date as string, price: said.price }]
    }
    return []
  })
  return found
    .toSorted((a, b) => a.date.slice(0, 10).localeCompare(b.date.slice(0, 10)) || a.id - b.id)
    .at(-1)
}

/**
 * Prices as an older file knows them. Those of today belong to the purchase whose line has them, or else count as typed;
 * what is known already stays as it is.
 */
export function completedPrices(product: Priced & Units, book: Book): KnownPrice[] {
  const setByPurchases = book.settings.purchased_sync_price === 1
  const known = [...product.purchase_prices]
  for (const place of places) {
    const price = Number(product[fieldOf(place)])
    const last = lastOf(known, place)
    if (!price || last?.record_id) continue
    const purchase = setByPurchases ? latestSet(book, product, place, price) : undefined
    const record_id = purchase?.id ?? 0
    if (last?.price === price) known[known.lastIndexOf(last)] = { ...last, record_id }
    else {
      const changed = purchase?.date.slice(0, 10) ?? product.last_modify_time.slice(0, 10)
      const since = !last ? (purchase?.date.slice(0, 10) ?? '') : changed > last.since ? changed : last.since
      known.push({ since, price, place, record_id })
    }
  }
  return known
}
