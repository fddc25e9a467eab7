import { auditStatuses, isApproved } from '../../../src/shared/approvals'
import { debtRelationTypes, debtStatuses } from '../../../src/shared/debts'
import type { Context } from '../../actions'
import {
  type Book,
  type RequestFields,
  toReply,
  approvalStatusText,
  formatAmount,
  refuse,
  round,
} from '../../core'
import { requireUniqueCustomFields } from '../masterData/customFieldValues'
import { billSides } from './bills'
import type { Debt, DebtSide } from './debts'
import { findOpenDebts } from './openDebts'
import { findPendingSettlements } from './pendingSettlements'
import { requireVisibleTask } from './taskBills'

// Saves receivables and payables, and builds their replies.

/**
 * Creates a receivable or payable, or changes the debt with the id `fields.id`. `fields` are texts from a request or typed
 * values. Save the debts of sales and purchases with `book.replaceOwned` instead.
 */
export function saveDebt({ book }: Context, side: DebtSide, fields: Record<string, unknown>): Debt {
  const { kind } = side
  const existing = book.find(kind, Number(fields.id) || 0, { includeDeleted: true })
  const debt = book.save(kind, fields, Number(fields.id) || 0)
  if (existing) requireRoomForPendingSettlements(book, side, existing, debt)
  requireVisibleTask(book, kind.name, debt, existing)
  requireUniqueCustomFields(book, kind, debt)
  return debt
}

/**
 * Refuses to delete a debt, to reduce it or to change its counterparty if a bill that settles it could then no longer be
 * approved. Call it after the change.
 * - `debt`: the debt as it was before.
 * - `changed`: the debt as it is now, or undefined if it was deleted.
 */
export function requireRoomForPendingSettlements(
  book: Book,
  side: DebtSide,
  debt: Debt,
  changed?: Debt,
): void {
  const isStillOwed = changed?.payee_id === debt.payee_id
  if (isStillOwed && Math.abs(changed.amount) >= Math.abs(debt.amount)) return
  // A bill that settles open debts automatically takes others at its approval, if there are any. But an advance would then pay
  // for less than its amount.
  const openDebts = findOpenDebts(book.withHiddenRecords, side.ledger, debt.payee_id)
  const hasOpenDebts = openDebts.some(({ open }) => open > 0)
  const settlements = findPendingSettlements(book, side, debt).filter(
    ({ bill }) => !hasOpenDebts || bill.is_receivablepayable_offset !== 1 || bill.advance_type,
  )
  const pendingSum = round(settlements.reduce((sum, { amount }) => sum + amount, 0))
  const hasRoom = isStillOwed && Math.abs(pendingSum) <= Math.abs(openAmount(changed))
  if (!settlements.length || hasRoom) return
  const { kind } = billSides[side.billKind]
  const bills = settlements.map(({ bill, amount }) =>
    // Only the amount of a hidden bill may be shown.
    [book.find(kind, bill.id)?.date, formatAmount(amount)].filter(Boolean).join(' '),
  )
  refuse(`该${side.kind.title}有待审核的${kind.title}(${bills.join('、')}),请先处理该账单`)
}

/** Returns the open amount of a debt in yuan. Before the debt is approved, that is its full amount. */
export const openAmount = ({ audit_status, amount, amount_balance }: Debt) =>
  audit_status === auditStatuses.approved ? amount_balance : amount

/**
 * Builds the reply fields of a debt, for lists and for its detail page. `status` is a code from `debtStatuses`: open or
 * settled debt.
 */
export const toDebtReply = ({ kind }: DebtSide, debt: Debt, book: Book) => ({
  ...toReply(kind, { ...debt, amount_balance: openAmount(debt) }),
  relation_type:
    debt.relation_type ||
    (debt.contract_id || debt.owner_id ? debtRelationTypes.deal : debtRelationTypes.none),
  status: openAmount(debt) === 0 ? debtStatuses.settled : debtStatuses.open,
  // The approval status is empty if no approval was needed.
  audit_status_cn: !isApproved(debt) || book.approval(kind, debt.id) ? approvalStatusText(debt) : '',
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
