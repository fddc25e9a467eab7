import { auditStatuses } from '../../../src/shared/approvals'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { type Book, findPeriodLock, pickFields, round } from '../../core'
import type { BaseRecord } from '../../core/kind'
import {
  type LineCommissions,
  commission,
  commissionFields,
  commissionModes,
  listManualCommissions,
  updateCommissions,
} from './commissions'
import { type Contract, type ContractLine } from './contracts'
import { type Document, type DocumentLine, sales } from './documents'

// Commissions of sales contracts. The lines of a contract contain their amounts. Employees earn them with the orders that
// deliver the contract: each order earns its share. Commissions that users enter for the whole contract belong to the contract.

/**
 * Returns whether employees have earned the commissions of a contract with its approval, as in older versions. Its deliveries
 * earn nothing then.
 */
export const hasEarnedCommissions = (book: Book, contract: Pick<BaseRecord, 'id'>) =>
  book.getOwned(contract, commission).some(({ earning: typeCode }) => typeCode > 0)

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
  if (hasEarnedCommissions(book, contract))
    updateCommissions(book, contract, { number: contract.contract_no }, manualCommissions)
  else book.replaceOwned(contract, commission, manualCommissions)
}

/**
 * Divides the commissions of a sales contract among the orders that have delivered it so far. Call it whenever an order
 * delivers the contract, or the commissions of the contract change. Commissions that a user has entered for an order stay.
 *
 * Orders in a locked period don't change. With `refusesLocked`, a change that affects them is refused.
 */
export function updateDeliveryCommissions(
  book: Book,
  contract: Contract,
  { refusesLocked = false } = {},
): void {
  if (hasEarnedCommissions(book, contract)) return
  const deliveries = book.withHiddenRecords.all(sales, {
    where: {
      contract_id: contract.id,
      op_type: documentTypes.order,
      order_status: orderStatuses.closed,
      audit_status: [auditStatuses.pending, auditStatuses.approved],
    },
    order: 'id',
  })
  const contractLines = new Map(contract.product_list.map((line) => [line.id, line]))
  const deliveredQuantities = new Map<number, number>()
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
    if (!hasNewCommissions(delivery, product_list)) continue
    if (!refusesLocked && findPeriodLock(book, sales, delivery)) continue
    const changed = book.patch(sales, delivery.id, { product_list })
    updateCommissions(book, changed, { number: changed.order_no })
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
