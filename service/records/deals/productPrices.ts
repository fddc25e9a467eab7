import type { DocumentSide } from '../../../src/shared/documentTotals'
import { type Book, jsonPath } from '../../core'
import { findProductUnit } from '../goods/goodsLines'
import { product } from '../goods/products'
import { costPrice } from '../goods/costPrices'
import { sales, tradeFlows } from './documents'

/**
 * Returns the cost price of a product's base unit in yuan. `cost_type` is a setting of the company:
 * - 1: latest purchase price
 * - 2: average of all purchases and the opening stock
 * - 3: always 0
 *
 * Without purchases, returns the price entered for the product, or else the cost of its assembly parts, or else 0.
 */
export function calculateCostPrice(book: Book, product_id: number, cost_type: number): number {
  if (cost_type === 3) return 0
  if (cost_type !== 2) return costPrice(book, product_id)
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
  // Opening stock without a price is valued at the purchase price.
  const first = held && (Number(cost_price) || costPrice(book, product_id, ''))
  return (quantity > 0 && Math.max(0, (sum.amount + held * first) / quantity)) || costPrice(book, product_id)
}

/**
 * Returns what a customer last paid for a product, or what a supplier last charged. The map has a price for each unit, in
 * yuan without tax: `Map { '箱' => 120 }`. Only the last 20 documents count.
 */
export function findLastPrices(
  book: Book,
  side: DocumentSide,
  criteria: { payee_id: number; product_id: number },
): Map<string, number> {
  const price = side === 'sales' ? 'sale_price' : 'purchase_price'
  const { closed, open } = tradeFlows[side][1]
  const lines = book.unrestricted.query<{ unit: string; price: number }>(
    `select value ->> ${jsonPath(sales, 'product_list', 'unit')} as unit, value ->> ${jsonPath(sales, 'product_list', price)} as price
     from (select record, date as day from effects where book = @book and ledger = 'trade' and party = @payee_id
             and item = @product_id and flow in (${closed}, ${open}) order by date desc, record desc limit 20)
       join records on records.id = record, json_each(fields, ${jsonPath(sales, 'product_list')})
     where value ->> ${jsonPath(sales, 'product_list', 'product_id')} = @product_id order by day, record`,
    criteria,
  )
  const productRecord = book.unrestricted.get(product, criteria.product_id, true)
  return new Map(lines.map(({ unit, price }) => [findProductUnit(productRecord, unit)?.unit ?? unit, price]))
}
