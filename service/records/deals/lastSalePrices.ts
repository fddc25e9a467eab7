import { contractAmountTypes, documentTypes } from '../../../src/shared/documents'
import { type Book, jsonPath } from '../../core'
import { findProductUnit } from '../goods/goodsLines'
import { getProduct } from '../goods/products'
import { salesContract } from './contracts'
import { type DocumentLine, sales, tradeFlows } from './documents'

/**
 * Returns what a customer last paid for a product, by unit: the price in yuan without tax, and the tax rate in percent.
 * Only the last 20 documents count, and in each the line with the largest quantity. Free goods don't, nor goods that were all
 * returned, nor boxes of another size than today's.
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
  const keptQuantity = `select total(quantity) from effects kept
    where kept.book = @book and kept.ledger = 'sales.kept' and kept.item = ${lineField('id')}`
  const lines = book.withHiddenRecords.query<{
    unit: string
    ratio: number
    sale_price: number
    sale_tax_rate: number
  }>(
    `select ${lineField('unit')} as unit, ${lineField('ratio')} as ratio, ${lineField('tax_rate')} as sale_tax_rate,
       coalesce((${contractPrice}), ${lineField('sale_price')}) as sale_price
     from (select record, date as day from effects where book = @book and ledger = 'trade' and party = @payee_id
             and item = @product_id and flow in (${closed}, ${open}) order by date desc, record desc limit 20)
       join records on records.id = record, json_each(fields, ${jsonPath(sales, 'product_list')}) sold
     where ${lineField('product_id')} = @product_id and sale_price > 0 and (${keptQuantity}) > 0
     order by day, record, ${lineField('quantity')}`,
    criteria,
  )
  const productRecord = getProduct(book, criteria.product_id)
  // Documents keep the former name of a renamed unit. Lines are sorted by day and quantity, so the last price replaces others.
  return new Map(
    lines.flatMap(({ unit: soldUnit, ratio, ...lastPrice }) => {
      const unit = findProductUnit(productRecord, soldUnit)
      return unit?.ratio === ratio ? [[unit.unit, lastPrice]] : []
    }),
  )
}
