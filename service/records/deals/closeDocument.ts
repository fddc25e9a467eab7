import type { Book } from '../../core'
import { priceMode } from '../goods/priceHistory'
import { countSerialsAssignedInStock, countStockWithoutSerial } from '../goods/serialNumbers'
import { stockStepSigns, addStockStep } from '../goods/stockSteps'
import { listManualCommissions, updateCommissions } from './commissions'
import { calculateCostsAndCommissions } from './lineCosts'
import { type Document, orderStatuses, stockModes } from './documents'
import { type TradeSide, parseOpType } from './tradeSides'

// To close a document, first its money is booked (`payment.ts`), then its goods move, with their cost prices.

/**
 * Saves a document as closed, and returns the saved document. Doesn't record a payment.
 * - For a sale, calculates cost prices and commissions.
 * - Moves the goods now, leaves them to later shipments, or never moves them, as the book's settings say.
 * - For a return, the original document decides whether goods move at all.
 */
export function closeAndMoveGoods(book: Book, side: TradeSide, document: Document): Document {
  const { settings } = book
  const { kind, name, stockModeSetting, stockMoves } = side
  const op_type = parseOpType(document)
  // A return moves its goods as the original document did, and a reopened document as it did before, whatever the settings
  // say now. The stock may have been counted since.
  const source = op_type === 2 ? book.unrestricted.find(kind, document.relation_id) : undefined
  const previousMode = source?.stock_mode || document.stock_mode
  const movesNoGoods = previousMode ? previousMode === stockModes.none : settings[stockModeSetting] === 2
  const closed = book.patch(kind, document.id, {
    order_status: orderStatuses.closed,
    dated: book.actor.now.slice(0, 10),
    stock_mode: movesNoGoods
      ? stockModes.none
      : settings.inventory_in_out === 1
        ? stockModes.byStockStep
        : stockModes.immediate,
    former_commissions: [],
    former_packages: [],
    price_mode: document.price_mode || priceMode(book),
    ...(name === 'sales' && {
      product_list: calculateCostsAndCommissions(book, document, settings.sales_order_cost_type),
    }),
  })
  const manualCommissions = [...listManualCommissions(book, closed), ...document.former_commissions]
  updateCommissions(book, closed, { number: closed.order_no, isReturn: op_type === 2 }, manualCommissions)
  if (closed.stock_mode === stockModes.immediate) {
    // Pieces that had moved without serial number do so again, unless serial numbers were assigned meanwhile.
    const unnumbered = new Map<number, number>()
    for (const { product_id, moved } of document.former_lines)
      unnumbered.set(product_id, (unnumbered.get(product_id) ?? 0) + moved)
    if (stockStepSigns[stockMoves[op_type]] < 0)
      for (const [product_id, moved] of unnumbered) {
        const { nameable } = document.former_lines.find((line) => line.product_id === product_id)!
        const since = nameable < 0 ? 0 : countSerialsAssignedInStock(book, product_id) - nameable
        // Other pieces may have arrived and got serial numbers, too.
        if (since > 0)
          unnumbered.set(
            product_id,
            Math.max(moved - since, Math.min(moved, countStockWithoutSerial(book, product_id))),
          )
      }
    addStockStep(book, stockMoves[op_type], closed, {}, unnumbered)
  }
  return closed
}
