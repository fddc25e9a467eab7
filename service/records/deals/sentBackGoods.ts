import { auditStatuses } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import { type Book, kinds, round } from '../../core'
import { quantityInBaseUnit } from '../goods/goodsLines'
import { pricingDay } from '../goods/priceHistory'
import type { Document } from './documents'

/**
 * Returns the days on which lines of a purchase were sent back completely, by the ids of the lines. Only returns that are
 * closed and approved count.
 */
export function findSentBackDays(book: Book, { id, product_list }: Document): Map<number, string> {
  const where = {
    relation_id: id,
    order_status: orderStatuses.closed,
    audit_status: auditStatuses.approved,
  }
  const returns = (book.withHiddenRecords.all(kinds.get('purchase')!, { where }) as Document[])
    .map((each) => ({ day: pricingDay(each), lines: each.product_list }))
    .toSorted((a, b) => a.day.localeCompare(b.day))
  const keptQuantities = new Map(product_list.map((line) => [line.id, quantityInBaseUnit(line)]))
  const days = new Map<number, string>()
  for (const { day, lines } of returns)
    for (const line of lines) {
      const lineId = line.refund_product_id
      const kept = round((keptQuantities.get(lineId) ?? 0) - quantityInBaseUnit(line), 6)
      keptQuantities.set(lineId, kept)
      if (kept <= 0) days.set(lineId, day)
    }
  return days
}
