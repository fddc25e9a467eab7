import type { DocumentSide } from '../../../src/shared/documentTotals'
import { type Book, jsonPath } from '../../core'
import { unitOf } from '../goods/goodsLines'
import { product } from '../goods/products'
import { priceOf } from '../goods/worth'
import { sales, tradeFlows } from './documents'

/**
 * What one of a product's smallest unit costs the company, as it wants that reckoned: by its latest price (1), by what its
 * purchases and its opening stock have cost on average (2), or not at all (3).
 */
export function costOf(book: Book, product_id: number, cost_type: number): number {
  if (cost_type === 3) return 0
  if (cost_type !== 2) return priceOf(book, product_id)
  const { cost_price, opening } = book.unrestricted.get(product, product_id, true)
  const { 1: bought, 2: back } = tradeFlows.purchase
  const [sum] = book.unrestricted.query<{ amount: number; quantity: number }>(
    `select yuan(total(iif(flow = ${back.closed}, -amount, amount))) as amount,
       units(total(iif(flow = ${back.closed}, -quantity, quantity))) as quantity
     from effects where book = @book and ledger = 'trade' and item = @product_id
       and flow in (${bought.closed}, ${back.closed})`,
    { product_id },
  ) as [{ amount: number; quantity: number }]
  const held = opening.reduce((sum, { count }) => sum + count, 0)
  const quantity = sum.quantity + held
  // Opening stock that nobody has priced is worth what one would have bought it for.
  const first = held && (Number(cost_price) || priceOf(book, product_id, ''))
  return (quantity > 0 && Math.max(0, (sum.amount + held * first) / quantity)) || priceOf(book, product_id)
}

/**
 * What a counterparty has last paid, or got, for one of each unit of a product: before tax. It is looked for among the
 * last of its documents that have the product.
 */
export function lastPrices(
  book: Book,
  side: DocumentSide,
  asked: { payee_id: number; product_id: number },
): Map<string, number> {
  const price = side === 'sales' ? 'sale_price' : 'purchase_price'
  const { closed, open } = tradeFlows[side][1]
  const lines = book.unrestricted.query<{ unit: string; price: number }>(
    `select value ->> ${jsonPath(sales, 'product_list', 'unit')} as unit, value ->> ${jsonPath(sales, 'product_list', price)} as price
     from (select record, date as day from effects where book = @book and ledger = 'trade' and party = @payee_id
             and item = @product_id and flow in (${closed}, ${open}) order by date desc, record desc limit 20)
       join records on records.id = record, json_each(fields, ${jsonPath(sales, 'product_list')})
     where value ->> ${jsonPath(sales, 'product_list', 'product_id')} = @product_id order by day, record`,
    asked,
  )
  const found = book.unrestricted.get(product, asked.product_id, true)
  return new Map(lines.map(({ unit, price }) => [unitOf(found, unit)?.unit ?? unit, price]))
}
