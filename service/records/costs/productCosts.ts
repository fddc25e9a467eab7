import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import { type Book, defineCostUpdate, defineProductUpdate, endOfDay, startCostUpdates } from '../../core'
import { sql } from '../../core/database'
import { tradeFlows } from '../deals/documents'
import { findCost } from '../goods/costs'
import { noEnd, priceMode, priceModes, updatePurchasePrices } from '../goods/priceHistory'
import { type Product, product } from '../goods/products'
import { hasAverageCosts, isKeptInStock } from '../goods/stockLedger'

/** A new price of a product, or a change of its stock. */
export interface Movement {
  day: string
  /** Order within the day: the id of the record, or `endOfDay`. */
  said: number
  /** By how many base units the stock changes. */
  moved?: number
  /** New price of a base unit, in yuan. 0 for goods that were free, such as a customer's own material. */
  price?: number
  /** How many base units came in at this price. 0 if a user has typed it. */
  quantity?: number
  /** 1: the price counts only as long as no other one is known, since nobody may have paid it. */
  isProvisional?: number
  /** 1: the goods were made or assembled. */
  isMade?: number
  /** 1: a user has emptied the price with the same `said`. */
  isEnd?: number
}

/** What a base unit costs in yuan if it is sold, or used as material, after a moment. 0: unknown. */
export interface Cost {
  day: string
  said: number
  sold: number
  used: number
}

interface Options {
  isAverage: boolean
  isGoods?: boolean
  /** Stock before the first movement. */
  stock?: number
  /** What the product has cost before the first movement, if a price was paid by then. */
  former?: Cost
}

/**
 * Returns what a product costs since each moment, by going through its movements in the order of their days, whenever they were entered.
 *
 * - **Latest price**: goods cost the last price before they leave.
 * - **Average price**: goods that come in change the average of those in stock. All others come and go at this average.
 * - **Sold goods** may cost what was only paid later, since invoices are often entered after the sales: the first price of a day counts
 *   from its beginning, and the first price of all for everything before. With average prices, sales come last in their day. Returned
 *   goods cost what they did when they were sold.
 * - **Material** costs what was known when it was issued, or else what was first paid later. What made goods cost doesn't count there:
 *   a repaired jacket is its own material, and would contain its own cost.
 * - **Sets** without a price of their own have no costs here. They cost what their parts do, see `costSql`.
 */
export function calculateCosts(
  movements: Movement[],
  { isAverage, isGoods = true, stock = 0, former }: Options,
): Cost[] {
  const changes: (Movement & { cost: number })[] = []
  let cost = former?.used ?? 0
  let isPaid = !!former
  for (const movement of movements) {
    const { said, moved = 0, price, quantity = 0, isProvisional, isEnd } = movement
    const inStock = Math.max(0, stock) // Goods that were sold before they were bought aren't there any more.
    stock += moved
    if (isEnd) {
      const isCurrent = changes.at(-1)?.said === said
      if (!isCurrent) continue
      cost = changes.findLast((other) => other.said !== said)?.cost ?? 0
      isPaid = cost > 0
    } else {
      // Once something is known, an average only changes when goods come in.
      const isOutranked = isAverage ? !quantity && cost : isProvisional && isPaid
      // Free goods change nothing about the price of the others.
      if (price === undefined || isOutranked || (!price && cost)) continue
      cost = isAverage && cost ? (inStock * cost + quantity * price) / (inStock + quantity) : price
      isPaid ||= !isProvisional
    }
    changes.push({ ...movement, cost })
  }

  const costs: Cost[] = []
  let used = former?.used ?? (changes[0]?.isMade ? 0 : changes[0]?.cost) ?? 0
  for (const [index, { day, said, cost }] of changes.entries()) {
    const sold = cost || (changes.slice(index).find(({ cost }) => cost)?.cost ?? 0)
    // Services aren't bought before they are sold, so without a price by that day they cost nothing.
    const isValidBefore = !index && !former && isGoods
    if (day !== changes[index - 1]?.day) costs.push({ day: isValidBefore ? '' : day, said: -1, sold, used })
    used = cost
    costs.push({ day, said, sold, used })
  }
  return costs.filter(({ sold, used }, index) => {
    const last = costs[index - 1] ?? former
    return sold !== last?.sold || used !== last.used
  })
}

/**
 * Lists the prices of a product since a day. If the company doesn't let purchases change the purchase prices, those that users have
 * typed are only a default for new documents, and costs are what was really paid.
 */
const listPrices = (book: Book, productId: number, since: string) =>
  book.query<Movement & { until: string }>(
    `select day, said, until, coalesce(each, price / ratio) as price, quantity, min(ratio),
       each is null or (record = product and @onlyPaid) as isProvisional,
       exists (select 1 from main.records made where made.id = record and made.kind in ('taskMove', 'assembly')) as isMade
     from prices where book = @book and product = @productId and day >= @since group by day, said order by day, said`,
    { productId, since, onlyPaid: priceMode(book) === priceModes.onlyRecord ? 1 : 0 },
  )

const { sales, purchase } = tradeFlows
const { order, return: returned } = documentTypes
// Goods of documents move when these are closed, so their stock steps don't count. The opening stock was there before.
const { opening, purchase: bought, purchaseReturn, sale, saleReturn } = stockFlows

/**
 * Lists how the stock of a product has changed since a day. The first row is the sum of all earlier changes. Sales and their returns come
 * last in their day.
 */
const listStockChanges = (book: Book, productId: number, since: string) =>
  book.query<Movement>(
    `select iif(date < @since, '', substr(date, 1, 10)) as day,
       iif(date < @since, 0, iif(ledger = 'trade' and flow in (${sales[order].closed}, ${sales[returned].closed}), ${endOfDay}, record))
         as said,
       units(total(iif(ledger = 'trade' and flow in (${sales[order].closed}, ${purchase[returned].closed}), -quantity, quantity)))
         as moved
     from effects where book = @book and item = @productId
       and (ledger = 'trade' and flow in (${[sales, purchase].flatMap((side) => [side[order].closed, side[returned].closed])})
         or ledger = 'stock' and flow not in (${[opening, bought, purchaseReturn, sale, saleReturn]}))
     group by 1, 2`,
    { productId, since },
  )

const compareMoments = (a: Pick<Movement, 'day' | 'said'>, b: typeof a) =>
  a.day === b.day ? a.said - b.said : a.day < b.day ? -1 : 1

/** Calculates what a product costs since a day, from its prices and the records that have moved it. */
function calculateFromRecords(
  book: Book,
  { id, product_type, opening }: Product,
  { isAverage, since = '', former }: { isAverage: boolean; since?: string; former?: Cost },
): Cost[] {
  const prices = listPrices(book, id, since)
  const ends = prices.flatMap(({ until, said }) => (until === noEnd ? [] : { day: until, said, isEnd: 1 }))
  const others = isAverage ? listStockChanges(book, id, since) : ends
  return calculateCosts([...prices, ...others].toSorted(compareMoments), {
    isAverage,
    isGoods: isKeptInStock(product_type),
    stock: opening.reduce((sum, { count }) => sum + count, 0),
    former,
  })
}

/** Calculates again what a product costs since a day, and stores it. Returns the first day on which it costs something else. */
function updateProductCosts(book: Book, id: number, since: string, movedBy = 0): string | undefined {
  const found = book.find(product, id, { includeDeleted: true })
  const [{ isPaid, hasEnd, hasLater } = {}] = book.query<Record<'isPaid' | 'hasEnd' | 'hasLater', number>>(
    `with history as not materialized (select * from prices where book = @book and product = @id)
     select exists (select 1 from history where day < @since and each is not null and record <> product) as isPaid,
       exists (select 1 from history where until <> '${noEnd}') as hasEnd,
       exists (select 1 from history where (day, said) >= (@since, @movedBy)) as hasLater`,
    { id, since, movedBy },
  )
  // Goods that leave after the last price change no costs.
  if (!found || (movedBy && !hasLater)) return
  // Once a price was paid, former ones have no influence on later costs, except if they come back.
  const query = 'select day, said, sold, used from costs where record = @id and'
  const [former] =
    isPaid && !hasEnd
      ? book.query<Cost>(`${query} day < @since order by day desc, said desc limit 1`, { id, since })
      : []
  const start = former ? since : ''
  const stored = book.query<Cost>(`${query} day >= @start`, { id, start })
  const costs = calculateFromRecords(book, found, { isAverage: hasAverageCosts(book), since: start, former })

  const [removed, added] = [subtractCosts(stored, costs), subtractCosts(costs, stored)]
  const remove = sql(book.db, 'delete from costs where record = ? and day = ? and said = ?')
  for (const { day, said } of removed) remove.run(id, day, said)
  const insert = sql(
    book.db,
    'insert into costs (record, book, day, said, sold, used) values (@id, @book, @day, @said, @sold, @used)',
  )
  for (const cost of added) insert.run({ ...cost, id, book: book.id })
  return [...removed, ...added].map(({ day }) => day).toSorted()[0]
}
defineProductUpdate((book, changedSince, { movedBy, areCleared, isRebuild } = {}) => {
  const costsChangedSince = new Map<number, string>()
  for (const [id, since] of changedSince) {
    if (!movedBy) updatePurchasePrices(book, id, { areCleared })
    const day = updateProductCosts(book, id, since, movedBy)
    if (day !== undefined) costsChangedSince.set(id, day)
  }
  if (!isRebuild) startCostUpdates(book, costsChangedSince)
})
// Without a price of its own, a set costs what its parts do.
defineCostUpdate(product, ({ id, assemble_list }, book, { since }) => {
  if (assemble_list.length) startCostUpdates(book, new Map([[id, since]]))
})

/** Returns those costs that the others don't contain. */
function subtractCosts(costs: Cost[], others: Cost[]): Cost[] {
  const keys = new Set(others.map((cost) => JSON.stringify(cost)))
  return costs.filter((cost) => !keys.has(JSON.stringify(cost)))
}

/** Returns what a base unit of a product costs today, in yuan, by a code from `costTypes`. It needn't be that of the sales. */
export function findCostByType({ withHiddenRecords: book }: Book, id: number, costType: number): number {
  if (costType === costTypes.zero) return 0
  const isAverage = costType === costTypes.averagePurchase
  if (isAverage === hasAverageCosts(book)) return findCost(book, id, 'sold')
  const costs = calculateFromRecords(book, book.get(product, id, { includeDeleted: true }), { isAverage })
  return costs.findLast(({ day }) => day <= book.actor.now.slice(0, 10))?.sold ?? 0
}
