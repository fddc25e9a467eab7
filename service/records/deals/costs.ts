import type { DocumentSide } from '../../../src/shared/documentSums'
import { type Book, path } from '../../books'
import { unitOf } from '../goods/goodsLines'
import { product } from '../goods/products'
import { sales, tradeFlows } from './documents'

/**
 * What one of a product's smallest unit costs the company, as it wants that reckoned: by its latest purchase (1), by
 * what its purchases and its opening stock have cost on average (2), or not at all (3).
 */
export function costOf(book: Book, product_id: number, cost_type: number): number {
  if (cost_type === 3) return 0
  const { cost_price, purchase_price, purchase_prices, opening } = book.whole.get(product, product_id, true)
  const flow = tradeFlows.purchase[1].closed
  if (cost_type === 2) {
    const back = tradeFlows.purchase[2].closed
    const [bought] = book.whole.ask<{ amount: number; quantity: number }>(
      `select yuan(total(iif(flow = ${back}, -amount, amount))) as amount,
         units(total(iif(flow = ${back}, -quantity, quantity))) as quantity
       from effects where book = @book and ledger = 'trade' and item = @product_id and flow in (${flow}, ${back})`,
      { product_id },
    ) as [{ amount: number; quantity: number }]
    const held = opening.reduce((sum, { count }) => sum + count, 0)
    const quantity = bought.quantity + held
    // Opening stock that nobody has priced, such as that of assembled goods, is worth what one would have bought it for.
    const each = Number(cost_price === '' ? (purchase_prices[0]?.price ?? purchase_price) : cost_price)
    if (quantity > 0) return Math.max(0, (bought.amount + held * each) / quantity)
  }
  const [last] = book.whole.ask<{ price: number }>(
    `select yuan(amount) / units(quantity) as price from effects
     where book = @book and ledger = 'trade' and item = @product_id and flow = ${flow} and quantity > 0
     order by date desc, record desc limit 1`,
    { product_id },
  )
  return last?.price ?? (Number(purchase_price) || Number(cost_price) || 0)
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
  const lines = book.whole.ask<{ unit: string; price: number }>(
    `select value ->> ${path(sales, 'product_list', 'unit')} as unit, value ->> ${path(sales, 'product_list', price)} as price
     from (select record, date as day from effects where book = @book and ledger = 'trade' and party = @payee_id
             and item = @product_id and flow in (${closed}, ${open}) order by date desc, record desc limit 20)
       join records on records.id = record, json_each(fields, ${path(sales, 'product_list')})
     where value ->> ${path(sales, 'product_list', 'product_id')} = @product_id order by day, record`,
    asked,
  )
  const found = book.whole.get(product, asked.product_id, true)
  return new Map(lines.map(({ unit, price }) => [unitOf(found, unit)?.unit ?? unit, price]))
}
