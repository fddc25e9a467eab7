import { auditStatuses } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import { type Book, kinds, round } from '../../core'
import { quantityInBaseUnit } from '../goods/goodsLines'
import { pricingDay } from '../goods/priceHistory'
import type { Document } from './documents'

// Once all goods of a purchase were sent back, its prices don't count any more.

/**
 * Returns the days on which lines of a purchase were sent back completely, by the ids of the lines. Only returns that are
 * closed and approved count.
 */
export function findSentBackDays(book: Book, purchase: Document): Map<number, string> {
  const { product_list } = purchase
  const keptQuantities = new Map(product_list.map((line) => [line.id, quantityInBaseUnit(line)]))
  const days = new Map<number, string>()
  for (const returned of findReturns(book, purchase))
    for (const line of returned.product_list) {
      const { refund_product_id: lineId } = line
      if (!lineId) continue
      const kept = round((keptQuantities.get(lineId) ?? 0) - quantityInBaseUnit(line), 6)
      keptQuantities.set(lineId, kept)
      if (kept <= 0) days.set(lineId, pricingDay(returned))
    }
  return days
}

/** Returns the closed and approved returns of a purchase, the earliest first. */
const findReturns = (book: Book, { id: relation_id }: Document) =>
  (
    book.withHiddenRecords.all(kinds.get('purchase')!, {
      where: { relation_id, order_status: orderStatuses.closed, audit_status: auditStatuses.approved },
    }) as Document[]
  ).toSorted((a, b) => pricingDay(a).localeCompare(pricingDay(b)))
