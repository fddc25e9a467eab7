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

/** Comes before every record of a day. */
const startOfDay = -1

/** A new price of a product, or a change of its stock. */
export interface Movement {
  day: string
  /** Order within the day: the id of the record, or `endOfDay`. */
  position: number
  /** Change of the stock, in base units. */
  moved?: number
  /** New price of a base unit, in yuan. */
  price?: number
  /** Quantity that was received at this price, in base units. It is 0 for a price that a user has entered for the product. */
  quantity?: number
  /** 1 if the price is ignored once a paid price is known. */
  isProvisional?: number
  /** 1 if the goods were produced or assembled. */
  isMade?: number
  /** Day on which a user has deleted the price, or `noEnd`. */
  until?: string
  /** 1 if a user has deleted the price with the same `position`. */
  isDeletion?: number
}

/** Cost of a base unit since a moment, in yuan: of sold goods, and of material. An unknown cost is 0. */
export interface Cost {
  day: string
  position: number
  sale_cost: number
  material_cost: number
}

interface Options {
  isAverage: boolean
  isService?: boolean
  /** Stock before the first movement, in base units. */
  stock?: number
  /** Last cost before the first movement, if a price was paid before. */
  former?: Cost
}

/**
 * Returns the costs of a product since each moment. Goes through its movements by their days, whenever they were entered.
 *
 * - **Latest price**: goods cost the last price before they leave the stock.
 * - **Average price**: each receipt changes the average price of the stock. All other goods come and go at this average. A price that a
 *   user enters for the product only counts while none is in stock, and for services.
 * - **Sales** can also use prices that were entered later, because invoices often arrive after the sale. The first price of a day is
 *   valid from the beginning of this day, and the first price of the product for all days before. With average prices, sales are the last
 *   movements of their day. Returned goods have the cost of the original sale.
 * - **Material** has the cost that was known when it was issued, or else the first price that was paid later. The cost of produced goods
 *   doesn't count before they were received: a repaired jacket is its own material, and would include its own cost.
 * - **Sets** without a price have no costs here. Their cost is the sum of their parts, see `costSql`.
 */
export function calculateCosts(
  movements: Movement[],
  { isAverage, isService = false, stock = 0, former }: Options,
): Cost[] {
  const changes: (Movement & { cost: number })[] = []
  let cost = former?.material_cost ?? 0
  let hasPaidPrice = !!former
  for (const [index, movement] of movements.entries()) {
    const { day, position, moved = 0, price, quantity = 0, isProvisional, isDeletion } = movement
    const formerStock = Math.max(0, stock) // A negative stock was sold before its purchase was entered.
    stock += moved
    // The average price of goods in stock only changes when others are received.
    const hasAverage = isAverage && cost > 0 && formerStock > 0
    if (hasAverage && !quantity) continue
    if (isDeletion) {
      const isCurrentPrice = changes.at(-1)?.position === position
      if (!isCurrentPrice) continue
      const validPrices = movements.slice(0, index).filter((other) => other.until! > day)
      const paidPrice = validPrices.findLast((other) => !other.isProvisional)
      hasPaidPrice = !!paidPrice
      cost = (paidPrice ?? validPrices.at(-1))?.price ?? 0
    } else {
      const isIgnored = isProvisional && hasPaidPrice && !(isAverage && quantity)
      if (!price || isIgnored) continue
      cost = hasAverage ? (formerStock * cost + quantity * price) / (formerStock + quantity) : price
      hasPaidPrice ||= !isProvisional
    }
    changes.push({ ...movement, cost })
  }

  const costs: Cost[] = []
  const nextCost = (index: number) => changes.slice(index).find(({ cost }) => cost)?.cost ?? 0
  const nextPaidCost = (index: number) =>
    changes.slice(index).find(({ cost, isMade }) => cost && !isMade)?.cost ?? 0
  let material_cost = former?.material_cost ?? nextPaidCost(0)
  // Services aren't bought before they are sold. So before their first price they cost nothing, except as material.
  if (isService && changes[0]?.day && !former)
    costs.push({ day: '', position: startOfDay, sale_cost: 0, material_cost })
  for (const [index, { day, position, cost }] of changes.entries()) {
    const sale_cost = cost || nextCost(index)
    const isFirstPriceOfDay = day !== changes[index - 1]?.day
    const isValidBefore = !index && !former && !isService
    if (isFirstPriceOfDay)
      costs.push({ day: isValidBefore ? '' : day, position: startOfDay, sale_cost, material_cost })
    material_cost = cost || nextPaidCost(index)
    costs.push({ day, position, sale_cost, material_cost })
  }
  return costs.filter((each, index) => {
    const previous = costs[index - 1] ?? former
    return each.sale_cost !== previous?.sale_cost || each.material_cost !== previous.material_cost
  })
}

/**
 * Lists the prices of a product since a day. If purchases don't change the purchase price that a product shows, this price is only a
 * default for new documents. Then it is ignored once a paid price is known.
 */
const listPrices = (book: Book, productId: number, since: string) =>
  book.query<Movement>(
    `select day, said as position, until, coalesce(each, price / ratio) as price, quantity, min(ratio),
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
         as position,
       units(total(iif(ledger = 'trade' and flow in (${sales[order].closed}, ${purchase[returned].closed}), -quantity, quantity)))
         as moved
     from effects where book = @book and item = @productId
       and (ledger = 'trade' and flow in (${[sales, purchase].flatMap((side) => [side[order].closed, side[returned].closed])})
         or ledger = 'stock' and flow not in (${[opening, bought, purchaseReturn, sale, saleReturn]}))
     group by 1, 2`,
    { productId, since },
  )

const compareMoments = (a: Pick<Movement, 'day' | 'position'>, b: typeof a) =>
  a.day === b.day ? a.position - b.position : a.day < b.day ? -1 : 1

/** Calculates what a product costs since a day, from its prices and the records that have moved it. */
function calculateFromRecords(
  book: Book,
  { id, product_type, opening }: Product,
  { isAverage, since = '', former }: { isAverage: boolean; since?: string; former?: Cost },
): Cost[] {
  const prices = listPrices(book, id, since)
  const deletions = prices
    .filter(({ until }) => until !== noEnd)
    .map(({ until, position }) => ({ day: until!, position, isDeletion: 1 }))
  const stockChanges = isAverage ? listStockChanges(book, id, since) : []
  return calculateCosts([...prices, ...deletions, ...stockChanges].toSorted(compareMoments), {
    isAverage,
    isService: !isKeptInStock(product_type),
    stock: opening.reduce((sum, { count }) => sum + count, 0),
    former,
  })
}

/**
 * Recalculates the costs of a product since a day, and stores them. Returns the first day with another cost, or undefined if there is
 * none. `movedBy` is the id of the record that has moved the product, if its prices are the same.
 */
function updateProductCosts(book: Book, id: number, since: string, movedBy = 0): string | undefined {
  const found = book.find(product, id, { includeDeleted: true })
  const [history] = book.query<Record<'hasPaidPrice' | 'hasDeletedPrice' | 'hasLaterPrice', number>>(
    `with history as not materialized (select * from prices where book = @book and product = @id)
     select exists (select 1 from history where day < @since and each is not null and record <> product) as hasPaidPrice,
       exists (select 1 from history where until <> '${noEnd}') as hasDeletedPrice,
       exists (select 1 from history where (day, said) >= (@since, @movedBy)) as hasLaterPrice`,
    { id, since, movedBy },
  )
  const { hasPaidPrice, hasDeletedPrice, hasLaterPrice } = history!
  // Stock changes only affect the average prices that are calculated after them.
  if (!found || (movedBy && !hasLaterPrice)) return

  // After a paid price, earlier prices don't affect the costs any more, unless a user deletes a price.
  const canStartHere = hasPaidPrice && !hasDeletedPrice
  const query = 'select day, position, sale_cost, material_cost from costs where record = @id and'
  const lastBefore = `${query} day < @since order by day desc, position desc limit 1`
  const former = canStartHere ? book.query<Cost>(lastBefore, { id, since })[0] : undefined
  const start = former ? since : ''
  const stored = book.query<Cost>(`${query} day >= @start`, { id, start })
  const costs = calculateFromRecords(book, found, { isAverage: hasAverageCosts(book), since: start, former })

  const [removed, added] = [subtractCosts(stored, costs), subtractCosts(costs, stored)]
  const remove = sql(book.db, 'delete from costs where record = ? and day = ? and position = ?')
  for (const { day, position } of removed) remove.run(id, day, position)
  const insert = sql(
    book.db,
    `insert into costs (record, book, day, position, sale_cost, material_cost)
     values (@id, @book, @day, @position, @sale_cost, @material_cost)`,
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

// The cost of a set without a price is the sum of its parts. So it changes with them.
defineCostUpdate(product, ({ id, assemble_list }, book, { since }) => {
  if (assemble_list.length) startCostUpdates(book, new Map([[id, since]]))
})

/** Returns the rows of `costs` that `others` doesn't contain. */
function subtractCosts(costs: Cost[], others: Cost[]): Cost[] {
  const keys = new Set(others.map((cost) => JSON.stringify(cost)))
  return costs.filter((cost) => !keys.has(JSON.stringify(cost)))
}

/**
 * Returns today's cost of a product's base unit, in yuan. `costType` is a code from `costTypes`. It may differ from the type that the
 * company has chosen for sales, whose costs are stored.
 */
export function findCostByType({ withHiddenRecords: book }: Book, id: number, costType: number): number {
  if (costType === costTypes.zero) return 0
  const isAverage = costType === costTypes.averagePurchase
  if (isAverage === hasAverageCosts(book)) return findCost(book, id)
  const costs = calculateFromRecords(book, book.get(product, id, { includeDeleted: true }), { isAverage })
  return costs.findLast(({ day }) => day <= book.actor.now.slice(0, 10))?.sale_cost ?? 0
}
