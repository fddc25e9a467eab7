import { auditStatuses } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import { type Book, kinds, round } from '../../core'
import { quantityInBaseUnit } from '../goods/goodsLines'
import type { Document } from './documents'

// If all goods of a purchase were sent back, no sold goods came from it. So its prices don't count.

/**
 * Returns the ids of the lines of a purchase whose goods were all sent back. Only returns that are closed and approved count.
 */
export function findSentBackLines(book: Book, { id: relation_id, product_list }: Document): Set<number> {
  const returns = book.withHiddenRecords.all(kinds.get('purchase')!, {
    where: { relation_id, order_status: orderStatuses.closed, audit_status: auditStatuses.approved },
  }) as Document[]
  const returnedLines = returns.flatMap((returned) => returned.product_list)
  const isSentBack = (line: Document['product_list'][number]) =>
    returnedLines
      .filter(({ refund_product_id }) => refund_product_id === line.id)
      .reduce((kept, returned) => round(kept - quantityInBaseUnit(returned), 6), quantityInBaseUnit(line)) <=
    0
  return new Set(product_list.filter(isSentBack).map(({ id }) => id))
}
