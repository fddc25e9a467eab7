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
import { answered } from '../basics/answers'
import { type Claim, reimbursement } from './claims'
import { keepPettyCashUse } from './loans'

const auditTexts: Record<number, string> = { 1: '待审核', 2: '报销驳回', 3: '同意报销' }

/** How far a claim has come on its way to the money. */
const states = ['待报销', '报销审核中', '报销驳回', '已报销']
const stateOf = ({ audit_status, waiting, open }: Claim) =>
  audit_status === 2 ? 2 : waiting ? 1 : open > 0 ? 0 : 3

/** A claim as lists and its detail show it. */
export const shownClaim = (claim: Claim) => ({
  ...toReply(reimbursement, claim),
  status: stateOf(claim),
  status_cn: states[stateOf(claim)],
  audit_status_cn: auditTexts[claim.audit_status] ?? '',
})

/** What no bill was made for yet. */
const unpaid = ({ money }: Claim, billed: number) => Math.max(0, round(money - billed))

export function detail(claim: Claim, context: Context) {
  const { book, hasRight } = context
  const { id, audit_status, billed, money, employee_id, is_recyclebin } = claim
  const bills = book
    .all(expenditure, { where: { relation_type: 2, relation_id: id, audit_status: [1, 3] }, order: 'id' })
    .filter((bill) => canOpen(context, expenditure, bill))
  const pays = hasRight('expenditure_list.add')
  const payable = audit_status === 3 && billed < money && !is_recyclebin && pays
  const holds = pays || hasRight('petty_cash_list.show')
  return {
    ...shownClaim(claim),
    ...answered(book)(claim),
    ...approvalTrail(book.approval(reimbursement, id)),
    expenditure_list: bills.map(({ id, category_name, money, date, detail }) => ({
      id,
      category_name: category_name || '多类别',
      amount: formatAmount(money),
      date,
      remark: detail,
    })),
    amount_balance: formatAmount(unpaid(claim, billed)),
    expenditure_id: bills.at(-1)?.id ?? 0,
    petty_cash_amount: formatAmount(
      holds ? balance(book.unrestricted, 'petty_cash', { party: employee_id }).amount : 0,
    ),
    action_list: {
      ...allowedActions(book, reimbursement, claim, hasRight),
      transfer_expenditure: payable ? '1' : '0',
      view_expenditure: bills.length ? '1' : '0',
    },
  }
}

/**
 * After an expense bill made from a claim was saved: it pays a claim that was granted, and no more than those before it
 * have left open. What it takes from the employee's petty cash shows among the employee's records.
 */
export function payClaim(book: Book, bill: Bill): void {
  const { id, relation_id, money } = bill
  const claim = book.unrestricted.get(reimbursement, relation_id)
  if (claim.audit_status !== 3) refuse('该报销单未通过审核,不能转为支出')
  const open = unpaid(claim, balance(book.unrestricted, 'claim', { item: claim.id, without: id }).amount)
  if (!open) refuse('该报销单已转为支出')
  if (money > open) refuse(`金额不能大于报销单的待报销金额${formatAmount(open)}`)

  keepPettyCashUse(book, bill, claim.employee_id)
}
