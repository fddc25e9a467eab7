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
import { syncPettyCashUse } from './loans'

const auditTexts: Record<number, string> = { 1: '待审核', 2: '报销驳回', 3: '同意报销' }

/** Progress of a claim until it is paid. The index is the `status` in replies. */
const statusTexts = ['待报销', '报销审核中', '报销驳回', '已报销']
const claimStatus = ({ audit_status, waiting, open }: ExpenseClaim) =>
  audit_status === 2 ? 2 : waiting ? 1 : open > 0 ? 0 : 3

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
  const { id, audit_status, billed, money, employee_id, is_recyclebin } = claim
  const bills = book
    .all(expenditure, { where: { relation_type: 2, relation_id: id, audit_status: [1, 3] }, order: 'id' })
    .filter((bill) => canOpen(context, expenditure, bill))
  const canAddExpenses = hasRight('expenditure_list.add')
  const canPay = audit_status === 3 && billed < money && !is_recyclebin && canAddExpenses
  const canSeePettyCash = canAddExpenses || hasRight('petty_cash_list.show')
  return {
    ...toClaimReply(claim),
    ...createCustomFieldFormatter(book)(claim),
    ...approvalTrail(book.approval(reimbursement, id)),
    expenditure_list: bills.map(({ id, category_name, money, date, detail }) => ({
      id,
      category_name: category_name || '多类别',
      amount: formatAmount(money),
      date,
      remark: detail,
    })),
    amount_balance: formatAmount(amountToPay(claim, billed)),
    expenditure_id: bills.at(-1)?.id ?? 0,
    petty_cash_amount: formatAmount(
      canSeePettyCash ? balance(book.unrestricted, 'petty_cash', { party: employee_id }).amount : 0,
    ),
    action_list: {
      ...allowedActions(book, reimbursement, claim, hasRight),
      transfer_expenditure: canPay ? '1' : '0',
      view_expenditure: bills.length ? '1' : '0',
    },
  }
}

/**
 * Checks an expense bill that pays an expense claim, and updates the employee's petty cash list. Call it right after the
 * save of a bill with `relation_type` 2. Throws a refusal, which undoes the save, in these cases:
 * - The claim isn't approved.
 * - The claim is already paid in full.
 * - The bill exceeds the unpaid part of the claim.
 */
export function applyClaimPayment(book: Book, bill: Bill): void {
  const { id, relation_id, money } = bill
  const claim = book.unrestricted.get(reimbursement, relation_id)
  if (claim.audit_status !== 3) refuse('该报销单未通过审核,不能转为支出')
  const open = amountToPay(claim, balance(book.unrestricted, 'claim', { item: claim.id, without: id }).amount)
  if (!open) refuse('该报销单已转为支出')
  if (money > open) refuse(`金额不能大于报销单的待报销金额${formatAmount(open)}`)

  syncPettyCashUse(book, bill, claim.employee_id)
}
