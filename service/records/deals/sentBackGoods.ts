import { isApproved } from '../../../src/shared/approvals'
import { isReturn, orderStatuses } from '../../../src/shared/documents'
import { type Book, kinds, round } from '../../core'
import { quantityInBaseUnit } from '../goods/goodsLines'
import { noEnd, productPricesSql } from '../goods/priceHistory'
import type { Document, DocumentLine } from './documents'

// If all goods of a purchase were sent back, no sold goods came from it. So its prices don't count.

/**
 * Returns the id of the purchase whose goods a return without an original document sends back: the latest one from the same
 * supplier with the same price. Returns 0 if there is none, and for all other documents.
 */
export function findSentBackPurchase(book: Book, document: Document): number {
  const { relation_id, payee_id, product_list } = document
  if (!isReturn(document) || relation_id) return 0
  for (const { product_id, ratio, purchase_price } of product_list) {
    const [found] = book.withHiddenRecords.query<{ record: number }>(
      `select record from ${productPricesSql('@product_id')}
         and ratio = @ratio and price = @purchase_price and until = '${noEnd}'
         and exists (select 1 from records where id = record and kind = 'purchase' and payee_id = @payee_id)
       order by day desc, said desc limit 1`,
      { product_id, ratio, purchase_price, payee_id },
    )
    if (found) return found.record
  }
  return 0
}

/**
 * Returns the ids of the lines of a purchase whose goods were all sent back. Only returns that are closed and approved count.
 */
export function findSentBackLines(book: Book, purchase: Document): Set<number> {
  const { id, product_list } = purchase
  const keptQuantities = new Map(product_list.map((line) => [line.id, quantityInBaseUnit(line)]))
  for (const returned of findReturns(book, purchase))
    for (const line of returned.product_list) {
      const lineId = returned.relation_id === id ? line.refund_product_id : findSameLine(purchase, line)?.id
      if (!lineId) continue
      keptQuantities.set(lineId, round((keptQuantities.get(lineId) ?? 0) - quantityInBaseUnit(line), 6))
    }
  return new Set([...keptQuantities].flatMap(([lineId, kept]) => (kept <= 0 ? lineId : [])))
}

/** Returns the closed and approved returns of a purchase. */
function findReturns(book: Book, { id }: Document): Document[] {
  const kind = kinds.get('purchase')!
  return book.withHiddenRecords
    .query<{ id: number }>(
      `select records.id from mentions cross join records on records.id = record
       where named = @id and book = @book and kind = 'purchase' and deleted = 0`,
      { id },
    )
    .map((row) => book.withHiddenRecords.get(kind, row.id) as Document)
    .filter((each) => each.relation_id === id || each.sent_back_id === id)
    .filter((each) => each.order_status === orderStatuses.closed && isApproved(each))
}

const findSameLine = ({ product_list }: Document, { product_id, unit, purchase_price }: DocumentLine) =>
  product_list.find(
    (line) => line.product_id === product_id && line.unit === unit && line.purchase_price === purchase_price,
  )
