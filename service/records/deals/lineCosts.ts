import { orderStatuses } from '../../../src/shared/documents'
import { costTypes } from '../../../src/shared/settings'
import { type Book, round } from '../../core'
import { findCost } from '../goods/costs'
import { countSerialsAssignedInStock, countStockWithoutSerial } from '../goods/serialNumbers'
import { movedQuantities } from '../goods/stockSteps'
import { commissionModes, calculateLineCommissions, calculateReturnedCommissions } from './commissions'
import { type Document, type DocumentLine, sales } from './documents'

/**
 * Returns the cost of one unit of a sold line, in yuan. If the company has chosen no costs by default, the line keeps its present cost,
 * which may be older than this setting.
 */
export function soldCost(
  book: Book,
  { date }: { date: string },
  {
    product_id,
    ratio,
    cost,
    cost_share = 1,
  }: Pick<DocumentLine, 'product_id' | 'ratio' | 'cost'> & { cost_share?: number },
): number {
  if (book.settings.sales_order_cost_type === costTypes.zero) return cost
  return round(findCost(book, product_id, { day: date.slice(0, 10) }) * ratio * cost_share, 8)
}

/**
 * Returns how many pieces of a closed document have moved without serial numbers. Store the result as `former_lines` when the
 * document is reopened: the same pieces can then move again.
 */
export function toFormerLines(book: Book, document: Document): Document['former_lines'] {
  const { product_list } = document
  const { withoutSerial: movedWithoutSerial } = movedQuantities(book, document)
  const productIds = new Set(product_list.map(({ product_id }) => product_id))
  // How many serial numbers can be assigned to pieces in stock while those of the document are out. If more are assigned when
  // the document is closed again, some of its pieces were given one meanwhile.
  const assignableSerials = new Map(
    [...productIds].map((id) => [
      id,
      countSerialsAssignedInStock(book, id) + countStockWithoutSerial(book, id),
    ]),
  )
  return product_list.map(({ id, product_id }) => ({
    product_id,
    moved: movedWithoutSerial.get(id) ?? 0,
    nameable: assignableSerials.get(product_id)!,
  }))
}

/**
 * Returns whether a user entered the commissions of a line. Older lines don't say so: there, any commission counts as
 * entered.
 */
const hasEnteredCommissions = (line: DocumentLine) =>
  line.commission_mode
    ? line.commission_mode === commissionModes.entered
    : line.sales_commission_amount + line.technical_installation_fee > 0

/**
 * Creates a function that returns the cost and the commissions of returned goods, as the original sale has them now. Undefined for goods
 * that weren't sold with it.
 */
export function returnedValuesLookup(originalSale: Document | undefined) {
  return (line: DocumentLine) => {
    const soldLine = originalSale?.product_list.find(({ id }) => id === line.refund_product_id)
    if (!soldLine) return
    // Single bottles may come back of a box that was sold.
    const cost = round((soldLine.cost * line.ratio * line.cost_share) / soldLine.ratio, 8)
    return { cost, ...calculateReturnedCommissions(soldLine, line) }
  }
}

/**
 * Returns the lines of a sales document with their cost prices and commissions. Call it before the document is closed, and
 * save the result.
 * - Returned lines have the cost price of the original sale.
 * - A cost that a user has entered stays.
 * - Commissions that a user has entered stay.
 * - For an order that delivers a contract, commissions aren't calculated here, see `updateDeliveryCommissions`.
 */
export function calculateCostsAndCommissions(book: Book, document: Document): DocumentLine[] {
  const { order_status, relation_id, contract_id, product_list } = document
  if (order_status === orderStatuses.closed) return product_list
  const findReturnedValues = returnedValuesLookup(book.withHiddenRecords.find(sales, relation_id))
  return product_list.map((line) => {
    const returnedValues = findReturnedValues(line)
    const cost = line.cost_said ? line.cost : (returnedValues?.cost ?? soldCost(book, document, line))
    if (returnedValues)
      return { ...line, ...returnedValues, cost, commission_mode: commissionModes.calculated }
    if (hasEnteredCommissions(line)) return { ...line, cost, commission_mode: commissionModes.entered }
    // The order gets its share of the contract's commissions when it is closed, see `updateDeliveryCommissions`.
    if (contract_id) return { ...line, cost, commission_mode: commissionModes.calculated }
    const commissions = calculateLineCommissions(book, line, document, line.technical_erector_id)
    return { ...line, cost, ...commissions, commission_mode: commissionModes.calculated }
  })
}
