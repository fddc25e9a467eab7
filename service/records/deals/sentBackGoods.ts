import { auditStatuses } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import { type Book, kinds, round } from '../../core'
import { quantityInBaseUnit } from '../goods/goodsLines'
import type { Document, DocumentLine } from './documents'

// No sold goods came from those that were sent back to their supplier. So these don't count in the prices of their purchase.

/**
 * Returns a function `(line)` that returns how much of a purchase's line was not sent back, in the unit of the line. Only returns
 * that are closed and approved count.
 */
export function keptQuantityLookup(book: Book, { id: relation_id }: Document) {
  const returns = book.withHiddenRecords.all(kinds.get('purchase')!, {
    where: { relation_id, order_status: orderStatuses.closed, audit_status: auditStatuses.approved },
  }) as Document[]
  const returnedLines = returns.flatMap((returned) => returned.product_list)
  return (line: Pick<DocumentLine, 'id' | 'quantity' | 'ratio'>): number =>
    returnedLines
      .filter(({ refund_product_id }) => refund_product_id === line.id)
      .reduce((kept, returned) => round(kept - quantityInBaseUnit(returned), 6), quantityInBaseUnit(line)) /
    line.ratio
}
