import { type Book, defineDependents, findPeriodLock, pickFields, round } from '../../core'
import { isKeptInStock } from '../goods/stockLedger'
import {
  type LineCommissions,
  commissionFields,
  commissionModes,
  listManualCommissions,
  updateCommissions,
} from './commissions'
import { isDelivered, listDeliveries } from './contractDelivery'
import { type Contract, type ContractLine, purchaseContract, salesContract } from './contracts'
import { type Document, type DocumentLine, sales } from './documents'
import { findAllSalesReturns, updateReturns } from './returnedSales'

// Commissions of sales contracts. The lines of a contract contain their amounts. Employees earn them for services with the
// approval of the contract, and for goods with the orders that deliver the contract: each order earns its share. Commissions that
// users enter for the whole contract belong to the contract.

defineDependents(salesContract, (contract, book) => {
  updateContractCommissions(book, contract)
  updateDeliveryCommissions(book, contract)
})
defineDependents(purchaseContract, (deal, book) =>
  updateCommissions(book, deal, { number: deal.contract_no }),
)

/**
 * Saves the commissions that belong to a sales contract itself. Call `updateDeliveryCommissions` afterwards if the lines of the
 * contract have changed.
 * - `manualCommissions`: commissions that users have entered. By default, the stored ones are kept.
 */
export function updateContractCommissions(
  book: Book,
  contract: Contract,
  manualCommissions: object[] = listManualCommissions(book, contract),
): void {
  const services = contract.product_list.filter(({ product_type }) => !isKeptInStock(product_type))
  updateCommissions(
    book,
    { ...contract, product_list: services },
    { number: contract.contract_no },
    manualCommissions,
  )
}

/**
 * Divides the commissions of a sales contract among the orders that have delivered it so far. Call it whenever an order
 * delivers the contract, or the commissions of the contract change. Commissions that a user has entered for an order stay.
 * Returns of the orders give back their part, also for services.
 *
 * Orders in a locked period don't change, and neither do those with a return in one. With `refusesLocked`, a change that
 * affects them is refused.
 */
export function updateDeliveryCommissions(
  book: Book,
  contract: Contract,
  { refusesLocked = false } = {},
): void {
  const isLocked = (delivery: Document) =>
    [delivery, ...findAllSalesReturns(book, delivery)].some((each) => findPeriodLock(book, sales, each))
  const canChange = (delivery: Document) => refusesLocked || !isLocked(delivery)
  const contractLines = new Map(contract.product_list.map((line) => [line.id, line]))
  const deliveredQuantities = new Map<number, number>()
  const deliveries = listDeliveries(book.withHiddenRecords, { kind: sales }, contract).filter(isDelivered)
  for (const delivery of deliveries) {
    const product_list = delivery.product_list.map((line) => {
      const { contract_product_id: contractLineId, quantity } = line
      const from = deliveredQuantities.get(contractLineId) ?? 0
      const to = round(from + quantity, 6)
      deliveredQuantities.set(contractLineId, to)
      const contractLine = contractLines.get(contractLineId)
      if (!contractLine || line.commission_mode === commissionModes.entered) return line
      const share = calculateShare(contractLine, { from, to })
      return { ...line, ...share, commission_mode: commissionModes.calculated }
    })
    if (!hasNewCommissions(delivery, product_list) || !canChange(delivery)) continue
    const changed = book.patch(sales, delivery.id, { product_list })
    updateCommissions(book, changed, { number: changed.order_no })
    updateReturns(book, changed)
  }
}

/**
 * Returns the commissions for a part of a contract's line: for the goods after the first `from` until `to`. The parts add up
 * to the commissions of the line, without rounding errors.
 */
function calculateShare(line: ContractLine, { from, to }: { from: number; to: number }): LineCommissions {
  const amountUntil = (total: number, quantity: number) => round((total * quantity) / (line.quantity || 1))
  const shareOf = (total: number) => round(amountUntil(total, to) - amountUntil(total, from))
  return {
    ...pickFields(commissionFields, line),
    sales_commission_amount: shareOf(line.sales_commission_amount),
    technical_installation_fee: shareOf(line.technical_installation_fee),
  }
}

const hasNewCommissions = ({ product_list: before }: Document, after: DocumentLine[]) =>
  after.some((line, index) =>
    (Object.keys(commissionFields) as (keyof LineCommissions)[]).some(
      (field) => line[field] !== before[index]![field],
    ),
  )
