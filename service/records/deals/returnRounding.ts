import { type DocumentSide, calculateDocumentTotals } from '../../../src/shared/documentTotals'
import { auditStatuses } from '../../../src/shared/approvals'
import { type Book, kinds, round } from '../../core'
import { linePrice } from '../goods/lineAmounts'
import type { Document, DocumentLine } from './documents'

// The amounts of returns are rounded, so their sum can differ from the order: three pieces at 3.333 cost 10.00, but one costs
// 3.33. The return that takes the last goods of a line adds the difference. Then nothing stays open.

/** Cents that a return adds to the tax and to the amount of a line, in yuan. */
type RoundingDifference = Pick<DocumentLine, 'tax_difference' | 'amount_difference'>
const noDifference: RoundingDifference = { tax_difference: 0, amount_difference: 0 }

/**
 * Creates a function that returns, for a line of an order, which quantity can still be returned, and the rounding difference of a
 * return that takes all of it.
 * - `ignoredReturnId`: the return that is being saved. Its own goods count as not returned.
 */
export function returnableGoodsLookup(
  { withHiddenRecords: book }: Book,
  side: DocumentSide,
  { id: relation_id }: Pick<Document, 'id'>,
  ignoredReturnId = 0,
): (line: DocumentLine) => { quantity: number; difference: RoundingDifference } {
  const returns = book.all(kinds.get(side)!, {
    where: { relation_id, audit_status: [auditStatuses.pending, auditStatuses.approved] },
  }) as Document[]
  const allReturnedLines = returns
    .filter(({ id }) => id !== ignoredReturnId)
    .flatMap(({ product_list }) => product_list)
  return (line) => {
    // Goods may come back in another unit than the one in which they were sold.
    const returnedLines = allReturnedLines
      .filter(({ refund_product_id }) => refund_product_id === line.id)
      .map((returned) => ({ ...returned, quantity: (returned.quantity * returned.ratio) / line.ratio }))
    const quantity = round(
      returnedLines.reduce((rest, returned) => rest - returned.quantity, line.quantity),
      6,
    )
    if (!returnedLines.length) return { quantity, difference: noDifference }
    const calculateTotals = (partQuantity: number) =>
      calculateDocumentTotals([{ price: linePrice(side, line), rate: line.tax_rate, quantity: partQuantity }])
    const parts = [
      ...returnedLines.map((returned) => ({ ...returned, ...calculateTotals(returned.quantity) })),
      { ...noDifference, ...calculateTotals(quantity) },
    ]
    const whole = calculateTotals(line.quantity)
    return {
      quantity,
      difference: {
        tax_difference: round(parts.reduce((rest, part) => rest - part.tax - part.tax_difference, whole.tax)),
        amount_difference: round(
          parts.reduce((rest, part) => rest - part.goods - part.amount_difference, whole.goods),
        ),
      },
    }
  }
}

/** Creates a function that returns the rounding difference of each line of a document. It is 0 in all but returns. */
export function roundingDifferenceLookup(
  book: Book,
  side: DocumentSide,
  { id, relation_id }: Document,
): (line: DocumentLine) => RoundingDifference {
  const original = book.find(kinds.get(side)!, relation_id) as Document | undefined
  if (!original) return () => noDifference
  const findReturnableGoods = returnableGoodsLookup(book, side, original, id)
  return (line) => {
    const soldLine = original.product_list.find((each) => each.id === line.refund_product_id)
    if (!soldLine) return noDifference
    const soldUnits = line.ratio / soldLine.ratio
    const hasSoldPrice =
      soldLine.tax_rate === line.tax_rate &&
      round(linePrice(side, soldLine) * soldUnits, 8) === linePrice(side, line)
    if (!hasSoldPrice) return noDifference
    const { quantity, difference } = findReturnableGoods(soldLine)
    return quantity === round(line.quantity * soldUnits, 6) ? difference : noDifference
  }
}
