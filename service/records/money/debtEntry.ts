import { hasApprovedVersion, isApproved } from '../../../src/shared/approvals'
import { debtRelationTypes, debtStatuses } from '../../../src/shared/debts'
import type { Context } from '../../actions'
import { type Book, type RecordInput, type RequestFields, toReply, approvalStatusReply } from '../../core'
import { requireUniqueCustomFields } from '../masterData/customFieldValues'
import type { Debt, DebtSide } from './debts'
import { requireVisibleTask } from './taskBills'

// Saves receivables and payables, and builds their replies.

/**
 * Creates a receivable or payable, or changes the debt with the id `fields.id`. `fields` are texts from a request or typed
 * values. Save the debts of sales and purchases with `book.replaceOwned` instead.
 */
export function saveDebt(
  { book }: Context,
  side: DebtSide,
  fields: RecordInput<DebtSide['kind']['shape']>,
): Debt {
  const { kind } = side
  const existing = book.find(kind, Number(fields.id) || 0, { includeDeleted: true, withCorrection: true })
  const debt = book.save(kind, fields, Number(fields.id) || 0)
  requireVisibleTask(book, kind.name, debt, existing)
  requireUniqueCustomFields(book, kind, debt)
  return debt
}

/** Returns the open amount of a debt in yuan. Before the debt is approved, that is its full amount. */
export const openAmount = (debt: Debt) => (hasApprovedVersion(debt) ? debt.amount_balance : debt.amount)

/**
 * Builds the reply fields of a debt, for lists and for its detail page. `status` is a code from `debtStatuses`: open or
 * settled debt.
 */
export function toDebtReply({ kind }: DebtSide, debt: Debt, book: Book) {
  const { status: audit_status, status_cn } = approvalStatusReply(debt)
  return {
    ...toReply(kind, { ...debt, amount_balance: openAmount(debt) }),
    relation_type:
      debt.relation_type ||
      (debt.contract_id || debt.owner_id ? debtRelationTypes.deal : debtRelationTypes.none),
    status: openAmount(debt) === 0 ? debtStatuses.settled : debtStatuses.open,
    audit_status,
    // The approval status is empty if no approval was needed.
    audit_status_cn: !isApproved({ audit_status }) || book.approval(kind, debt.id) ? status_cn : '',
  }
}

const orders: Record<number, '-add_time' | '-date' | 'add_time' | 'date'> = {
  2: '-date',
  3: 'add_time',
  4: 'date',
}
/**
 * Returns the order of a list of debts for the request field `sort_order`: 1 latest entry first (also if it is empty), 2
 * latest date first, 3 earliest entry first, 4 earliest date first.
 */
export const parseDebtOrder = ({ sort_order }: RequestFields) => orders[Number(sort_order)] ?? '-add_time'
