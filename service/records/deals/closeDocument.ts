import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { isSettingOn } from '../../../src/shared/settings'
import type { Book } from '../../core'
import { priceMode } from '../goods/priceHistory'
import { countSerialsAssignedInStock, countStockWithoutSerial } from '../goods/serialNumbers'
import {
  type StockStepType,
  stockStepSigns,
  findCancelledGoods,
  movedQuantities,
  moveRemainingGoods,
  redateStockSteps,
  removeStockSteps,
  updateStockSteps,
} from '../goods/stockSteps'
import { listManualCommissions, updateCommissions } from './commissions'
import { updateDeliveryCommissions } from './contractCommissions'
import { salesContract } from './contracts'
import { calculateCostsAndCommissions } from './lineCosts'
import { type Document, stockModes } from './documents'
import { type TradeSide, parseDocumentType } from './tradeSides'

// To close a document, first its money is booked (`payment.ts`), then its goods move, with their cost prices.

/**
 * Saves a document as closed, and returns the saved document. Doesn't record a payment.
 * - For a sale, calculates cost prices and commissions.
 * - Moves the goods now, leaves them to later shipments, or never moves them, as the book's settings say. Goods that have moved
 *   before the document was reopened don't move again.
 * - For a return, the original document decides whether goods move at all. Goods that it hasn't shipped or received yet are
 *   cancelled instead of returned.
 */
export function closeAndMoveGoods(book: Book, side: TradeSide, document: Document): Document {
  const { settings } = book
  const { kind, name, stockModeSetting, stockMoves } = side
  const op_type = parseDocumentType(document)
  // A return moves its goods as the original document did, and a reopened document as it did before, whatever the settings
  // say now. The stock may have been counted since.
  const originalDocument =
    op_type === documentTypes.return ? book.withHiddenRecords.find(kind, document.relation_id) : undefined
  const previousMode = originalDocument?.stock_mode || document.stock_mode
  const movesNoGoods = previousMode
    ? previousMode === stockModes.none
    : !isSettingOn(settings, stockModeSetting)
  const stepType = stockMoves[op_type]
  const cancelled_goods =
    originalDocument && !movesNoGoods ? findCancelledGoods(book, stepType, document, originalDocument) : []
  // Raises the revision of the original document: open pages may show goods that it no longer ships or receives.
  book.patchRaw(kind, document.relation_id, {})
  const closed = book.patch(kind, document.id, {
    cancelled_goods,
    order_status: orderStatuses.closed,
    stock_mode: movesNoGoods
      ? stockModes.none
      : isSettingOn(settings, 'inventory_in_out')
        ? stockModes.byStockStep
        : stockModes.immediate,
    former_commissions: [],
    price_mode: document.price_mode || priceMode(book),
    ...(name === 'sales' && { product_list: calculateCostsAndCommissions(book, document) }),
  })
  const manualCommissions = [...listManualCommissions(book, closed), ...document.former_commissions]
  updateCommissions(
    book,
    closed,
    { number: closed.order_no, isReturn: op_type === documentTypes.return },
    manualCommissions,
  )
  if (closed.stock_mode === stockModes.immediate) {
    moveRemainingGoods(book, stepType, closed, {
      orderDate: closed.date,
      withoutSerial: piecesWithoutSerial(book, document, stepType),
    })
  }
  if (name !== 'sales' || !closed.contract_id) return closed
  updateDeliveryCommissions(book, book.withHiddenRecords.get(salesContract, closed.contract_id))
  return book.withHiddenRecords.get(kind, closed.id)
}

/**
 * Makes the goods that a document has moved match its changes. `former` is the document before these.
 * - If the document moved its goods when it was closed (`stock_mode`), they move on the new date.
 * - A reopened document puts back what it doesn't contain any more, and everything if it becomes a quotation.
 */
export function updateMovedGoods(book: Book, former: Document, document: Document): void {
  if (document.order_status === orderStatuses.quotation) return removeStockSteps(book, document)
  if (document.stock_mode === stockModes.immediate)
    redateStockSteps(book, document, { from: former.date, to: document.date })
  if (document.order_status !== orderStatuses.closed) updateStockSteps(book, document)
}

/**
 * Returns how many further pieces of each product a document that was reopened moves without a serial number, by product id: as
 * many as were put back. Goods that leave the stock need their serial numbers if these were assigned meanwhile.
 */
function piecesWithoutSerial(book: Book, document: Document, stepType: StockStepType): Map<number, number> {
  const { former_lines, product_list } = document
  const piecesByProduct = new Map<number, number>()
  for (const { product_id, moved } of former_lines)
    piecesByProduct.set(product_id, (piecesByProduct.get(product_id) ?? 0) + moved)
  const { withoutSerial: stillMoved } = movedQuantities(book, document)
  for (const { id, product_id } of product_list) {
    const pieces = piecesByProduct.get(product_id)
    if (pieces) piecesByProduct.set(product_id, Math.max(0, pieces - (stillMoved.get(id) ?? 0)))
  }
  const isOutgoing = stockStepSigns[stepType] < 0
  if (!isOutgoing) return piecesByProduct

  for (const [product_id, moved] of piecesByProduct) {
    const { nameable: assignableSerials } = former_lines.find((line) => line.product_id === product_id)!
    const isUnknown = assignableSerials < 0
    const assignedSince = isUnknown ? 0 : countSerialsAssignedInStock(book, product_id) - assignableSerials
    if (assignedSince <= 0) continue
    // Other pieces may have arrived since, and got serial numbers, too. Then there is still stock without them.
    const stillWithout = Math.min(moved, countStockWithoutSerial(book, product_id))
    piecesByProduct.set(product_id, Math.max(moved - assignedSince, stillWithout))
  }
  return piecesByProduct
}
