import { auditStatuses, isApproved } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { claimStatuses } from '../../../src/shared/claims'
import { type Context, canOpen } from '../../actions'
import {
  type Book,
  allowedActions,
  balance,
  refuse,
  round,
  toReply,
  approvalTrail,
  formatAmount,
} from '../../core'
import { type Bill, expenditure } from './bills'
import { createCustomFieldFormatter } from '../masterData/customFieldValues'
import { type ExpenseClaim, reimbursement } from './expenseClaims'
import { availablePettyCash } from './loans'

const auditTexts: Record<number, string> = {
  [auditStatuses.pending]: '待审核',
  [auditStatuses.rejected]: '报销驳回',
  [auditStatuses.approved]: '同意报销',
}

/** Texts of `claimStatuses`. */
const statusTexts = ['待报销', '报销审核中', '报销驳回', '已报销']
function claimStatus({ audit_status, waiting: amountInApproval, open: unpaidAmount }: ExpenseClaim) {
  if (audit_status === auditStatuses.rejected) return claimStatuses.rejected
  if (amountInApproval) return claimStatuses.paymentInApproval
  return unpaidAmount > 0 ? claimStatuses.toPay : claimStatuses.paid
}

/** Builds the reply fields of an expense claim, for lists and for its detail page. */
export const toClaimReply = (claim: ExpenseClaim) => ({
  ...toReply(reimbursement, claim),
  status: claimStatus(claim),
  status_cn: statusTexts[claimStatus(claim)],
  audit_status_cn: auditTexts[claim.audit_status] ?? '',
})

/** Part of a claim for which no bill was made yet, in yuan. */
const amountToPay = ({ money }: ExpenseClaim, billed: number) => Math.max(0, round(money - billed))

/**
 * Builds the reply for the detail page of an expense claim. The reply also contains the expense bills that pay the claim,
 * the approval history, the employee's petty cash and the allowed actions.
 */
export function toClaimDetailReply(claim: ExpenseClaim, context: Context) {
  const { book, hasRight } = context
  const { id, billed: billedAmount, money, employee_id, is_recyclebin: isDeleted } = claim
  const bills = book
    .all(expenditure, {
      where: {
        relation_type: billRelationTypes.expenseClaim,
        relation_id: id,
        audit_status: [auditStatuses.pending, auditStatuses.approved],
      },
      order: 'id',
    })
    .filter((bill) => canOpen(context, expenditure, bill))
  const canAddExpenses = hasRight('expenditure_list.add')
  const isPayable = isApproved(claim) && billedAmount < money && !isDeleted
  const canSeePettyCash = canAddExpenses || hasRight('petty_cash_list.show')
  return {
    ...toClaimReply(claim),
    ...createCustomFieldFormatter(book)(claim),
    ...approvalTrail(book.approval(reimbursement, id)),
    expenditure_list: bills.map(({ id, category_name, money, date, detail }) => ({
      id,
      category_name: category_name || '多类别', // a bill that is split over several accounts
      amount: formatAmount(money),
      date,
      remark: detail,
    })),
    amount_balance: formatAmount(amountToPay(claim, billedAmount)),
    expenditure_id: bills.at(-1)?.id ?? 0, // a button opens the latest bill
    petty_cash_amount: formatAmount(canSeePettyCash ? availablePettyCash(book, employee_id) : 0),
    action_list: {
      ...allowedActions(book, reimbursement, claim, hasRight),
      transfer_expenditure: isPayable && canAddExpenses ? '1' : '0',
      view_expenditure: bills.length ? '1' : '0',
    },
  }
}

/**
 * Returns the expense claim that a saved bill pays. Refuses the bill in these cases:
 * - The claim isn't approved.
 * - The claim is already paid in full.
 * - The bill exceeds the unpaid part of the claim.
 */
export function requirePayableClaim(book: Book, { id: billId, relation_id, money }: Bill): ExpenseClaim {
  const claim = book.withHiddenRecords.get(reimbursement, relation_id)
  if (!isApproved(claim)) refuse('该报销单未通过审核,不能转为支出')
  const paidByOtherBills = balance(book.withHiddenRecords, 'claim', {
    item: claim.id,
    without: billId,
  }).amount
  const unpaidAmount = amountToPay(claim, paidByOtherBills)
  if (!unpaidAmount) refuse('该报销单已转为支出')
  if (money > unpaidAmount) refuse(`金额不能大于报销单的待报销金额${formatAmount(unpaidAmount)}`)
  return claim
}
