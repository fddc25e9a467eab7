import { documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, jsonPath } from '../../core'
import { findProductUnit } from '../goods/goodsLines'
import { product } from '../goods/products'
import { costPrice } from '../goods/costPrices'
import { type DocumentLine, sales, tradeFlows } from './documents'

/**
 * Returns the cost price of a product's base unit in yuan. `cost_type` is a setting of the company, a code from `costTypes`.
 * The average includes the opening stock.
 *
 * Without purchases, returns the price entered for the product, or else the cost of its assembly parts, or else 0.
 */
export function calculateCostPrice(book: Book, product_id: number, cost_type: number): number {
  if (cost_type === costTypes.zero) return 0
  if (cost_type !== costTypes.averagePurchase) return costPrice(book, product_id)
  const { cost_price, opening } = book.withHiddenRecords.get(product, product_id, { includeDeleted: true })
  const { [documentTypes.order]: purchaseFlows, [documentTypes.return]: returnFlows } = tradeFlows.purchase
  const [bought] = book.withHiddenRecords.query<{ amount: number; quantity: number }>(
    `select yuan(total(iif(flow = ${returnFlows.closed}, -amount, amount))) as amount,
       units(total(iif(flow = ${returnFlows.closed}, -quantity, quantity))) as quantity
     from effects where book = @book and ledger = 'trade' and item = @product_id
       and flow in (${purchaseFlows.closed}, ${returnFlows.closed})`,
    { product_id },
  ) as [{ amount: number; quantity: number }]
  const openingQuantity = opening.reduce((sum, { count }) => sum + count, 0)
  // Opening stock without a price is valued at the first purchase price. The day '' is before all others.
  const openingPrice = openingQuantity && (Number(cost_price) || costPrice(book, product_id, ''))
  const quantity = bought.quantity + openingQuantity
  const worth = bought.amount + openingQuantity * openingPrice
  const average = quantity > 0 ? Math.max(0, worth / quantity) : 0
  return average || costPrice(book, product_id)
}

/**
 * Returns what a customer last paid for a product, by unit: the price in yuan without tax, and the tax rate in percent.
 * Only the last 20 documents count, and free goods don't.
 */
export function findLastSalePrices(
  book: Book,
  criteria: { payee_id: number; product_id: number },
): Map<string, { sale_price: number; sale_tax_rate: number }> {
  const { closed, open } = tradeFlows.sales[documentTypes.order]
  const lineField = (name: keyof DocumentLine, line = 'sold') =>
    `${line}.value ->> ${jsonPath(sales, 'product_list', name)}`
  // Orders that deliver a contract may charge a share of its amount. Their last price is the one in the contract.
  const contractPrice = `select ${lineField('sale_price', 'agreed')}
    from records contract, json_each(contract.fields, ${jsonPath(sales, 'product_list')}) agreed
    where contract.id = records.contract_id and ${lineField('id', 'agreed')} = ${lineField('contract_product_id')}`
  const lines = book.withHiddenRecords.query<{ unit: string; sale_price: number; sale_tax_rate: number }>(
    `select ${lineField('unit')} as unit, ${lineField('tax_rate')} as sale_tax_rate,
       coalesce((${contractPrice}), ${lineField('sale_price')}) as sale_price
     from (select record, date as day from effects where book = @book and ledger = 'trade' and party = @payee_id
             and item = @product_id and flow in (${closed}, ${open}) order by date desc, record desc limit 20)
       join records on records.id = record, json_each(fields, ${jsonPath(sales, 'product_list')}) sold
     where ${lineField('product_id')} = @product_id and sale_price > 0 order by day, record`,
    criteria,
  )
  const productRecord = book.withHiddenRecords.get(product, criteria.product_id, { includeDeleted: true })
  // Documents keep the former name of a renamed unit. Lines are sorted by day, so the latest price replaces earlier ones.
  return new Map(
    lines.map(({ unit, ...lastPrice }) => [findProductUnit(productRecord, unit)?.unit ?? unit, lastPrice]),
  )
}
