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

/**
 * Makes the prices that a record has set those of its lines, or none once it has gone. The latest by date holds, and what
 * somebody has typed since.
 */
export function setPrices(
  book: Book,
  { id: record_id, date }: { id: number; date: string },
  /** Without a unit the price is for one of the smallest. */
  lines: { product_id: number; unit: string; price: number }[],
): void {
  const before = book.whole.ask<{ id: number }>(
    `select id from mentions cross join records on id = record where named = @record_id and kind = 'product'`,
    { record_id },
  )
  const [product, day] = [kinds.get('product')!, date.slice(0, 10)]
  for (const id of new Set([...before.map((each) => each.id), ...lines.map((line) => line.product_id)])) {
    const found = book.whole.get(product, id, true) as Product
    const known = found.purchase_prices.filter((each) => each.record_id !== record_id)
    for (const line of lines) {
      const place = line.product_id === id ? unitOf(found, line.unit || found.unit)?.place : undefined
      if (place === undefined || !line.price) continue
      // What was typed at first says nothing of its day.
      const first = known.findIndex((each) => each.place === place && !each.record_id)
      const at = known.findLastIndex((each, index) => each.since <= day || index === first) + 1
      known.splice(at, 0, { since: day, price: line.price, place, record_id })
    }
    const changes = places.flatMap((place) => {
      const [old, now] = [lastOf(found.purchase_prices, place), lastOf(known, place)]
      return old?.price === now?.price ? [] : [[fieldOf(place), now?.price || '']]
    })
    const isSame = JSON.stringify(known) === JSON.stringify(found.purchase_prices)
    if (!isSame) book.patch(product, id, { ...Object.fromEntries(changes), purchase_prices: known })
  }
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
    const unit = place ? product[`vice_unit${place}`] : product.unit
    const [purchase] = setByPurchases
      ? book.whole.ask<{ id: number; day: string }>(
          `select id, substr(date, 1, 10) as day from mentions cross join records on id = record
           where named = @product and book = @book and kind = 'purchase' and type = 1 and status = 2 and deleted = 0
             and audit_status = 3 and exists (select 1 from json_each(fields, '$.product_list')
               where value ->> 'product_id' = @product and value ->> 'unit' = @unit and value ->> 'purchase_price' = @price)
           order by date desc, id desc limit 1`,
          { product: product.id, unit, price },
        )
      : []
    const record_id = purchase?.id ?? 0
    if (last?.price === price) known[known.lastIndexOf(last)] = { ...last, record_id }
    else {
      const changed = purchase?.day ?? product.last_modify_time.slice(0, 10)
      const since = !last ? (purchase?.day ?? '') : changed > last.since ? changed : last.since
      known.push({ since, price, place, record_id })
    }
  }
  return known
}
