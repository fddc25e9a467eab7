import { isDeepStrictEqual } from 'node:util'
import { assembledProductTypes, productTypes } from '../../../src/shared/comeTypes'
import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import {
  type Book,
  type ProductChange,
  type Purpose,
  defineProductUpdate,
  endOfDay,
  findCost,
  startCostUpdates,
} from '../../core'
import { sql } from '../../core/database'
import { tradeFlows } from '../deals/documents'
import { quantityInBaseUnit } from '../goods/goodsLines'
import { noEnd, priceMode, priceModes } from '../goods/priceHistory'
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
  /** Whether the former price has ended, because a user has emptied it. */
  isEnd?: boolean
}

/** What a base unit costs in yuan if it is sold, or used as material, after a moment. 0: unknown. */
export interface Cost {
  day: string
  said: number
  sold: number
  used: number
}

/**
 * Returns what a product costs since each moment, by going through its movements in their order.
 *
 * - **Latest price**: goods cost the last price before they leave.
 * - **Average price**: goods that come in change the average of those in stock. All others come and go at this average.
 * - **Sold goods** cost what was paid on their day, since invoices are often entered after the sales: with latest prices, the first
 *   price of the day counts for earlier sales; with average prices, that of the end of the day. Goods that were sold before they had
 *   a price cost the next one, whenever that is entered. Returned goods cost what they did when they were sold.
 * - **Material** costs what was known when it was issued, or else the first price that was paid later. Made goods don't count there:
 *   a repaired jacket is its own material, and would contain its own cost.
 */
export function calculateCosts(
  movements: Movement[],
  { isAverage, stock = 0, isGoods = true }: { isAverage: boolean; stock?: number; isGoods?: boolean },
): Cost[] {
  const changes: (Movement & { cost: number; sold: number })[] = []
  let cost = 0
  let isPaid = false
  for (const movement of movements) {
    const { moved = 0, price, quantity = 0, isProvisional, isEnd } = movement
    const inStock = Math.max(0, stock) // Goods that were sold before they were bought aren't there any more.
    stock += moved
    if (price === undefined) continue
    if (isEnd && !isAverage) [cost, isPaid] = [0, false]
    const isOutranked = isProvisional && isPaid && !(isAverage && quantity)
    // Free goods change nothing about the price of the others.
    if (isOutranked || (!price && cost)) continue
    const total = inStock + quantity
    cost = isAverage && cost && total ? (inStock * cost + quantity * price) / total : price
    isPaid ||= !isProvisional
    changes.push({ ...movement, cost, sold: 0 })
  }

  let [sold, day] = [0, noEnd]
  for (const change of changes.toReversed()) {
    const isLastOfDay = change.day !== day
    if (!isAverage || isLastOfDay) sold = change.cost || sold
    day = change.day
    change.sold = sold
  }

  let used = changes.find(({ isMade }) => !isMade)?.cost ?? 0
  // Services aren't bought before they are sold, so without a price by that day they cost nothing.
  const costs: Cost[] = [{ day: '', said: -1, sold: isGoods ? sold : 0, used }]
  for (const { day, said, cost, sold } of changes) {
    if (day !== costs.at(-1)!.day) costs.push({ day, said: -1, sold, used })
    used = cost
    costs.push({ day, said, sold, used })
  }
  return costs
}

/**
 * Lists the prices of a product. If the company doesn't let purchases change the purchase prices, those that users have typed are
 * only a default for new documents, and costs are what was really paid.
 */
function listPrices(book: Book, productId: number): Movement[] {
  const prices = book.query<Movement & { until: string }>(
    `select day, said, until, coalesce(each, price / ratio) as price, quantity, min(ratio),
       each is null or (record = product and @onlyPaid) as isProvisional,
       exists (select 1 from main.records made where made.id = record and made.kind in ('taskMove', 'assembly')) as isMade
     from prices where book = @book and product = @productId group by day, said order by day, said`,
    { productId, onlyPaid: priceMode(book) === priceModes.onlyRecord ? 1 : 0 },
  )
  // When a user has emptied a price, the latest other one counts again.
  const ends = prices
    .filter(({ until }) => until !== noEnd)
    .map(({ until: day, said }): Movement => {
      const others = prices.filter((other) => other.until === noEnd && other.day < day)
      const former = others.findLast(({ isProvisional }) => !isProvisional) ?? others.at(-1)
      return { price: 0, ...former, day, said, quantity: 0, isEnd: true }
    })
  return [...prices, ...ends]
}

const { sales, purchase } = tradeFlows
const { order, return: returned } = documentTypes
/** Goods of documents move when these are closed, so their stock steps don't count. The opening stock was there before. */
const otherFlows = [
  stockFlows.opening,
  stockFlows.purchase,
  stockFlows.purchaseReturn,
  stockFlows.sale,
  stockFlows.saleReturn,
].join()

/** Lists how the stock of a product has changed. Sales and their returns come last in their day. */
const listStockChanges = (book: Book, productId: number) =>
  book.query<Movement>(
    `select substr(date, 1, 10) as day,
       iif(ledger = 'trade' and flow in (${sales[order].closed}, ${sales[returned].closed}), ${endOfDay}, record) as said,
       units(total(iif(ledger = 'trade' and flow in (${sales[order].closed}, ${purchase[returned].closed}), -quantity, quantity)))
         as moved
     from effects where book = @book and item = @productId
       and (ledger = 'trade' and flow in (${[sales, purchase].flatMap((side) => [side[order].closed, side[returned].closed])})
         or ledger = 'stock' and flow not in (${otherFlows}))
     group by 1, 2`,
    { productId },
  )

const compareMoments = (a: Pick<Movement, 'day' | 'said'>, b: typeof a) =>
  a.day === b.day ? a.said - b.said : a.day < b.day ? -1 : 1

function calculateFromRecords(
  book: Book,
  { id, product_type, opening }: Product,
  prices: Movement[],
  isAverage: boolean,
) {
  const movements = isAverage ? [...prices, ...listStockChanges(book, id)] : prices
  return calculateCosts(movements.toSorted(compareMoments), {
    isAverage,
    stock: opening.reduce((sum, { count }) => sum + count, 0),
    isGoods: isKeptInStock(product_type),
  })
}

/** Returns what the parts of a set have cost together since each moment, beginning with the day `since`. */
function costsOfParts(book: Book, { assemble_list }: Product, since: string): Cost[] {
  const ids = JSON.stringify(assemble_list.map(({ product_id }) => product_id))
  const moments = book.query<Pick<Cost, 'day' | 'said'>>(
    `select day, said from costs where record in (select value from json_each(@ids)) and day >= @since
     union select @since, -1 order by day, said`,
    { ids, since },
  )
  return moments.map(({ day, said }) => {
    const sumParts = (purpose: Purpose) =>
      assemble_list.reduce((sum, part) => {
        const cost = findCost(book, part.product_id, purpose, { day, record: said + 1 })
        return sum + quantityInBaseUnit(part) * cost
      }, 0)
    return { day, said, sold: sumParts('sold'), used: sumParts('used') }
  })
}

/** Sets can contain sets. Without a limit, one that contains itself would be calculated for ever. */
const maxDepth = 9

/**
 * Calculates again what a product costs, and stores it. If it has changed, all records since that day that contain the product get
 * their new costs.
 *
 * A set without a price of its own costs what its parts do. After it was saved, its parts count since today: sets that were sold on
 * former days may have had others. `partsSince` is the day since which the costs of its parts have changed.
 */
function updateProductCosts(
  book: Book,
  id: number,
  { movedAt, isSaved, isRebuild }: ProductChange,
  { partsSince = isSaved ? book.actor.now.slice(0, 10) : '', depth = 0 } = {},
): void {
  const found = book.find(product, id, { includeDeleted: true })
  if (!found || depth > maxDepth) return
  const prices = listPrices(book, id)
  // Goods that leave after the last price change no costs.
  const isAfterPrices =
    movedAt && !prices.some((price) => compareMoments(price, { ...movedAt, said: movedAt.record }) >= 0)
  if (isAfterPrices) return

  const stored = sql(
    book.db,
    'select day, said, sold, used from costs where record = ? order by day, said',
  ).all(id) as Cost[]
  const ownCosts = prices.length ? calculateFromRecords(book, found, prices, hasAverageCosts(book)) : []
  const { sold: ownCost = 0, day: ownCostEnd = '' } = ownCosts.at(-1) ?? {}
  const keepsFormer = stored.length > 0 && partsSince > ownCostEnd
  const since = keepsFormer ? partsSince : ownCostEnd
  const costs =
    ownCost || !found.assemble_list.length
      ? ownCosts
      : [
          ...(keepsFormer ? stored : ownCosts).filter(({ day }) => day < since),
          ...costsOfParts(book, found, since),
        ]
  const isNew = ({ sold, used }: Cost, index: number) =>
    !index || sold !== costs[index - 1]!.sold || used !== costs[index - 1]!.used

  const changedSince = replaceCosts(book, id, stored, costs.filter(isNew))
  if (changedSince === undefined) return
  if (!isRebuild) startCostUpdates(book, new Map([[id, changedSince]]))
  for (const set of findSets(book, id))
    updateProductCosts(book, set, { isRebuild }, { partsSince: changedSince, depth: depth + 1 })
}
defineProductUpdate(updateProductCosts)

/** Replaces the stored costs of a product from the first one that differs. Returns its day, or undefined if there is none. */
function replaceCosts(
  { db, id: book }: Book,
  record: number,
  stored: Cost[],
  costs: Cost[],
): string | undefined {
  const index = costs.findIndex((cost, index) => !isDeepStrictEqual(cost, stored[index]))
  const firstChanged = index < 0 ? costs.length : index
  const [first] = [
    ...costs.slice(firstChanged, firstChanged + 1),
    ...stored.slice(firstChanged, firstChanged + 1),
  ].toSorted(compareMoments)
  if (!first) return undefined
  sql(db, 'delete from costs where record = ? and (day, said) >= (?, ?)').run(record, first.day, first.said)
  const insert = sql(
    db,
    'insert into costs (record, book, day, said, sold, used) values (@record, @book, @day, @said, @sold, @used)',
  )
  for (const cost of costs.slice(firstChanged)) insert.run({ ...cost, record, book })
  return first.day
}

/** Returns the ids of the sets and packages that contain a product. */
const findSets = (book: Book, part: number) =>
  book
    .query<{ id: number }>(
      `select id from records where book = @book and kind = 'product' and deleted = 0 and type in (${[...assembledProductTypes, productTypes.package]})
         and exists (select 1 from mentions where named = @part and record = records.id)`,
      { part },
    )
    .map(({ id }) => id)

/** Returns what a base unit of a product costs today, in yuan, by a code from `costTypes`. It needn't be that of the sales. */
export function findCostByType(book: Book, id: number, costType: number): number {
  if (costType === costTypes.zero) return 0
  const isAverage = costType === costTypes.averagePurchase
  if (isAverage === hasAverageCosts(book)) return findCost(book, id, 'sold')
  const { withHiddenRecords } = book
  const found = withHiddenRecords.get(product, id, { includeDeleted: true })
  const costs = calculateFromRecords(withHiddenRecords, found, listPrices(withHiddenRecords, id), isAverage)
  const today = book.actor.now.slice(0, 10)
  return costs.findLast(({ day }) => day <= today)!.sold
}
