import { contractAmountTypes, documentTypes } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, jsonPath, round } from '../../core'
import { findProductUnit } from '../goods/goodsLines'
import { product } from '../goods/products'
import { costPrice } from '../goods/costPrices'
import { salesContract } from './contracts'
import { type DocumentLine, sales, tradeFlows } from './documents'

/**
 * Returns the cost price of a product's base unit in yuan. `cost_type` is a setting of the company, a code from `costTypes`.
 * The average is that of the goods that are still there: those sold don't count any more.
 *
 * Without purchases, returns the price entered for the product, or else the cost of its assembly parts, or else 0.
 */
export function calculateCostPrice(book: Book, product_id: number, cost_type: number): number {
  if (cost_type === costTypes.zero) return 0
  const average = cost_type === costTypes.averagePurchase && calculateMovingAverage(book, product_id)
  return average || costPrice(book, product_id)
}

/**
 * Returns the average price of the goods that were bought and not sold yet, per base unit in yuan. It includes the opening
 * stock. Returns 0 if everything was sold.
 */
function calculateMovingAverage(book: Book, product_id: number): number {
  const { cost_price, opening } = book.withHiddenRecords.get(product, product_id, { includeDeleted: true })
  const { order, return: returned } = documentTypes
  const flows = {
    bought: tradeFlows.purchase[order].closed,
    sentBack: tradeFlows.purchase[returned].closed,
    sold: tradeFlows.sales[order].closed,
    takenBack: tradeFlows.sales[returned].closed,
  }
  // Goods that were sent back count as if they had never been bought: their return directly follows the purchase. So a wrong
  // price of theirs doesn't remain in that of the other goods, even if some were sold meanwhile.
  const purchaseId = `iif(flow = ${flows.sentBack}, (select relation_id from records where id = record), 0)`
  const movements = book.withHiddenRecords.query<Record<'flow' | 'count' | 'amount' | 'cost', number>>(
    `select flow, units(quantity) as count, yuan(move.amount) as amount, yuan(charge) as cost
     from effects move left join records bought on bought.id = ${purchaseId}
     where move.book = @book and ledger = 'trade' and item = @product_id and flow in (${Object.values(flows).join()})
     order by coalesce(bought.date, move.date), coalesce(bought.id, record), record`,
    { product_id },
  )
  let quantity = opening.reduce((sum, { count }) => sum + count, 0)
  // Opening stock without a price is valued at the first purchase price. The day '' is before all others.
  let worth = quantity && quantity * (Number(cost_price) || costPrice(book, product_id, ''))
  for (const { flow, count, amount, cost } of movements) {
    if (flow === flows.bought) worth += amount
    else if (flow === flows.sentBack) worth -= amount
    else if (flow === flows.takenBack) worth += cost || (quantity && (worth / quantity) * count)
    else worth -= quantity && (worth / quantity) * count
    const isIncoming = flow === flows.bought || flow === flows.takenBack
    quantity = round(quantity + (isIncoming ? count : -count), 6)
    // Goods that were sold before they were bought have no price.
    if (quantity <= 0) quantity = worth = 0
  }
  return quantity && Math.max(0, worth / quantity)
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
    where contract.id = records.contract_id
      and contract.fields ->> ${jsonPath(salesContract, 'contract_amount_type')} = ${contractAmountTypes.entered}
      and ${lineField('id', 'agreed')} = ${lineField('contract_product_id')}`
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
