import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import {
  type Book,
  type Moment,
  defineCostUpdate,
  defineProductUpdate,
  endOfDay,
  startCostUpdates,
} from '../../core'
import { sql } from '../../core/database'
import { tradeFlows } from '../deals/documents'
import { findCost } from '../goods/costs'
import { noEnd, priceMode, priceModes, updatePurchasePrices } from '../goods/priceHistory'
import { type Product, getProduct, product } from '../goods/products'
import { hasAverageCosts, isKeptInStock } from '../goods/stockLedger'

/** Comes before every record of a day. */
const startOfDay = -1

/** What a base unit of a product costs since a moment, in yuan. An unknown cost is 0. */
interface Cost extends Moment {
  cost: number
  /** The same if the unit is used as material. */
  material_cost: number
}

/** A new price of a product, the end of one, or a change of the stock. */
interface Movement extends Moment {
  /** Price of a base unit, in yuan. */
  price?: number
  /** Quantity that was received at this price, in base units. It is 0 for a price that a user has entered for the product. */
  quantity?: number
  /** 1 if the price only counts while no other one is known. */
  isProvisional?: number
  /** Day on which a user has deleted the price, or `noEnd`. */
  until?: string
  /** 1 if the goods come from production. */
  isProduced?: number
  /** Change of the stock, in base units. */
  stockChange?: number
}

/**
 * Calculates what a product costs since each moment. Prices count from their days on, whenever they were entered.
 *
 * A sold jacket has the cost at the end of the day on which it was sold, also if it comes back. Material has the cost at its issue.
 * - **Latest price**: the jacket costs what was last paid for such jackets, or entered by a user.
 * - **Average price**: each receipt changes the average price of the stock, and everything else comes and goes at this average. While none
 *   is in stock, the latest price counts.
 * - **Before the first price**, goods already have this cost, because invoices often arrive after the sale. Services cost nothing, because
 *   they aren't bought before they are sold. Sets cost what their parts do, see `costSql`, unless no part has a price.
 * - **Material** costs the first price before, too, also if it is a service. But it can't contain what was only produced later: two products
 *   may be material for each other, and their costs would grow for ever.
 */
function calculateCosts(
  book: Book,
  { id, product_type, assemble_list, opening }: Product,
  isAverage: boolean,
): Cost[] {
  const prices = listPrices(book, id)
  if (!prices.length) return []
  const deletions = prices
    .filter(({ until }) => until !== noEnd)
    .map(({ until }): Movement => ({ day: until!, position: startOfDay }))
  const movements = [...prices, ...deletions, ...(isAverage ? listStockChanges(book, id) : [])]

  const costs: Cost[] = [{ day: '', position: startOfDay, cost: 0, material_cost: 0 }]
  // Before their first price, sets cost what their parts do, if that is known. A service has a cost from the beginning only
  // as material.
  const hasCostOfParts = assemble_list.some(
    ({ product_id }) =>
      findCost(book, product_id, { day: '' }) || findCost(book, product_id, { day: '' }, 'material_cost'),
  )
  const unknownCosts = hasCostOfParts ? [] : [...costs]
  const knownPrices: KnownPrices = { certain: [], provisional: [] }
  let latestPrice: Movement | undefined
  let stock = opening.reduce((sum, { count }) => sum + count, 0)
  let cost = 0
  for (const movement of movements.toSorted(compareMoments)) {
    const { day, position, price = 0, quantity = 0, isProvisional, isProduced, stockChange } = movement
    if (stockChange !== undefined) {
      stock += stockChange
      continue
    }
    // Goods below 0 were sold before their purchase was entered.
    const valuedStock = isAverage && cost ? Math.max(0, stock) : 0
    if (valuedStock && !quantity) continue
    if (price) knownPrices[isProvisional ? 'provisional' : 'certain'].push(movement)
    const formerPrice = latestPrice
    latestPrice = findLatestPrice(knownPrices, day)
    if (isAverage && quantity) cost = (valuedStock * cost + quantity * price) / (valuedStock + quantity)
    else if (latestPrice !== formerPrice) cost = latestPrice?.price ?? 0

    const newCost: Cost = { day, position, cost, material_cost: cost }
    costs.push(newCost)
    if (!cost) unknownCosts.push(newCost)
    else
      for (const earlier of unknownCosts.splice(0)) {
        earlier.cost = cost
        earlier.material_cost = isProduced || assemble_list.length ? 0 : cost
      }
  }
  const parts = assemble_list.length ? assemble_list : [{ product_type }]
  const consistsOfServices = parts.every((part) => !isKeptInStock(part.product_type))
  if (consistsOfServices) costs[0]!.cost = 0
  return costs.filter(({ cost, material_cost }, index) => {
    const former = costs[index - 1]
    return cost !== (former?.cost ?? 0) || material_cost !== (former?.material_cost ?? 0)
  })
}

type KnownPrices = Record<'certain' | 'provisional', Movement[]>

/** Returns the last price that is valid on a day. Provisional prices only count if there is no other. */
function findLatestPrice({ certain, provisional }: KnownPrices, day: string): Movement | undefined {
  const isValid = ({ until }: Movement) => until! > day
  return certain.findLast(isValid) ?? provisional.findLast(isValid)
}

/**
 * Lists the prices of a product. If purchases don't change the purchase price that a product shows, this price is only a default for new
 * documents. Then it is ignored once a paid price is known.
 */
const listPrices = (book: Book, productId: number) =>
  book.query<Movement>(
    `select day, said as position, until, coalesce(each, price / ratio) as price, quantity, min(ratio),
       (select kind from records where id = record) = 'taskMove' as isProduced,
       each is null or (record = product and @onlyPaid) as isProvisional
     from prices where book = @book and product = @productId group by day, said, until order by day, said`,
    { productId, onlyPaid: priceMode(book) === priceModes.onlyRecord ? 1 : 0 },
  )

const { sales, purchase } = tradeFlows
const { order, return: returned } = documentTypes
// Goods of documents move when these are closed, so their stock steps don't count. The opening stock was there before.
const { opening, purchase: bought, purchaseReturn, sale, saleReturn } = stockFlows

/**
 * Lists how the stock of a product has changed. Sales and their returns come last in their day. Goods that were sent back to a supplier
 * leave with their purchase, as if they had never been in stock.
 */
const listStockChanges = (book: Book, productId: number) =>
  book.query<Movement>(
    `select substr(coalesce(original.date, moves.date), 1, 10) as day,
       iif(ledger = 'trade' and flow in (${sales[order].closed}, ${sales[returned].closed}), ${endOfDay},
         coalesce(original.id, record)) as position,
       units(total(iif(ledger = 'trade' and flow in (${sales[order].closed}, ${purchase[returned].closed}), -quantity, quantity)))
         as stockChange
     from effects moves left join main.records original on ledger = 'trade' and flow = ${purchase[returned].closed}
       and original.id = (select relation_id from main.records where id = record)
     where moves.book = @book and item = @productId and ledger in ('stock', 'trade') -- lets SQLite use the index
       and (ledger = 'trade' and flow in (${[sales, purchase].flatMap((side) => [side[order].closed, side[returned].closed])})
         or ledger = 'stock' and flow not in (${[opening, bought, purchaseReturn, sale, saleReturn]}))
     group by 1, 2`,
    { productId },
  )

const compareMoments = (a: Moment, b: Moment) =>
  a.day === b.day ? a.position - b.position : a.day < b.day ? -1 : 1

/** Recalculates and stores the costs of a product. Returns the first day with another cost, or undefined if there is none. */
function updateProductCosts(book: Book, id: number): string | undefined {
  const found = book.find(product, id, { includeDeleted: true })
  if (!found) return
  const values = {
    id,
    book: book.id,
    costs: JSON.stringify(calculateCosts(book, found, hasAverageCosts(book))),
  }
  const calculated = `select value ->> 'day' as day, value ->> 'position' as position, value ->> 'cost' as cost,
    value ->> 'material_cost' as material_cost from json_each(@costs)`
  const changed = [
    `delete from product_costs where record = @id and (day, position) not in (select day, position from (${calculated})) returning day`,
    `insert into product_costs (record, book, day, position, cost, material_cost) select @id, @book, * from (${calculated}) where true
     on conflict do update set cost = excluded.cost, material_cost = excluded.material_cost
     where cost <> excluded.cost or material_cost <> excluded.material_cost returning day`,
  ].flatMap((change) => sql(book.db, change).pluck().all(values) as string[])
  return changed.toSorted()[0]
}

defineProductUpdate((book, ids, { areCleared, isRebuild } = {}) => {
  const costsChangedSince = new Map<number, string>()
  for (const id of ids) {
    updatePurchasePrices(book, id, { areCleared })
    const day = updateProductCosts(book, id)
    if (day !== undefined) costsChangedSince.set(id, day)
  }
  if (!isRebuild) startCostUpdates(book, costsChangedSince)
})

// The cost of a set without a price is the sum of its parts. So it changes with them.
defineCostUpdate(product, ({ id, assemble_list }, book, { since }) => {
  if (!assemble_list.length) return
  // What a set itself costs before its first price depends on what its parts have cost from the beginning.
  if (!since) updateProductCosts(book, id)
  startCostUpdates(book, new Map([[id, since]]))
})

/**
 * Returns today's cost of a product's base unit, in yuan. `costType` is a code from `costTypes`. It may differ from the type that the
 * company has chosen for sales, whose costs are stored.
 */
export function findCostByType({ withHiddenRecords: book }: Book, id: number, costType: number): number {
  if (costType === costTypes.zero) return 0
  const isAverage = costType === costTypes.averagePurchase
  if (isAverage === hasAverageCosts(book)) return findCost(book, id)
  const costs = calculateCosts(book, getProduct(book, id), isAverage)
  // A set without a price costs what its parts do.
  return costs.findLast(({ day }) => day <= book.actor.now.slice(0, 10))?.cost || findCost(book, id)
}
