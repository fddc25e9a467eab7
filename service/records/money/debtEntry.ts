import type { Context } from '../../actions'
import { type Book, type RequestFields, toReply, approvalStatusText } from '../../core'
import { requireUniqueCustomFields } from '../masterData/customFieldValues'
import type { Debt, DebtSide } from './debts'
import { requireVisibleTask } from './taskBills'

// Saves receivables and payables, and builds their replies.

/**
 * Creates a receivable or payable, or changes the debt with the id `fields.id`. `fields` are texts from a request or typed
 * values. Save the debts of sales and purchases with `book.setOwned` instead.
 */
export function saveDebt({ book }: Context, { kind }: DebtSide, fields: Record<string, unknown>): Debt {
  const existing = book.find(kind, Number(fields.id) || 0, true)
  const debt = book.save(kind, fields, Number(fields.id) || 0)
  requireVisibleTask(book, kind.name, debt, existing)
  requireUniqueCustomFields(book, kind, debt)
  return debt
}

/** Returns the open amount of a debt in yuan. Before the debt is approved, that is its full amount. */
export const openAmount = ({ audit_status, amount, amount_balance }: Debt) =>
  audit_status === 3 ? amount_balance : amount

/**
 * `relation_type` in the reply for a debt that an order or a contract has created. If it is above 0, the form doesn't let
 * the user change the counterparty.
 */
const ofDeal = 5

/**
 * Builds the reply fields of a debt, for lists and for its detail page. `status` is 1 for an open debt and 2 for a settled
 * debt.
 */
export const toDebtReply = ({ kind }: DebtSide, debt: Debt, book: Book) => ({
  ...toReply(kind, { ...debt, amount_balance: openAmount(debt) }),
  relation_type: debt.relation_type || (debt.contract_id || debt.owner_id ? ofDeal : 0),
  status: openAmount(debt) === 0 ? 2 : 1,
  // The approval status is empty if no approval was needed.
  audit_status_cn: debt.audit_status !== 3 || book.approval(kind, debt.id) ? approvalStatusText(debt) : '',
})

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
