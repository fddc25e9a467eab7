import { type Actions, type Context, decisions, needs, saving, viewing } from '../../actions'
import { balance, refuse, round, shown, slice, trail, yuan, type Book, type Request } from '../../books'
import { expenditure, type Bill } from '../bills/kinds'
import { answered, answerTotals, checkAnswers } from '../categories/attributes'
import { pettyCashAccount } from '../settlement/settling'
import { reimbursement, type Claim } from './claimKind'
import { pettyCashUse } from './loanKinds'

const auditTexts: Record<number, string> = { 1: '待审核', 2: '报销驳回', 3: '同意报销' }

/** How far a claim has come on its way to the money. */
const states = ['待报销', '报销审核中', '报销驳回', '已报销']
const stateOf = ({ audit_status, billed, paid }: Claim) =>
  audit_status === 2 ? 2 : paid ? 3 : billed ? 1 : 0

/** By what the claims of a state are found. 10: those that were granted and wait for their money. */
const found = {
  0: { audits: [1, 3], billed: 0 },
  1: { audits: [1, 3], billed: { from: 0.01 }, paid: 0 },
  2: { audits: [2] },
  3: { paid: { from: 1 } },
  10: { audits: [3], paid: 0 },
} as Record<string, { audits?: number[]; billed?: 0 | { from: number }; paid?: 0 | { from: number } }>

/** A claim as lists and its detail show it. */
const shownClaim = (claim: Claim) => ({
  ...shown(reimbursement, claim),
  status: stateOf(claim),
  status_cn: states[stateOf(claim)],
  audit_status_cn: auditTexts[claim.audit_status] ?? '',
})

function list(fields: Request, { book }: Context) {
  const { keyword, status = '' } = fields
  const { audits = [1, 2, 3], ...state } = found[status] ?? {}
  const decided = Number(fields.audit_status) || 0
  const audit_status = audits.filter((each) => !decided || each === decided)
  const where = {
    employee_id: fields.employee_id,
    category_id: fields.category_id,
    payee_id: fields.payee_id,
    project_id: fields.project_id,
    date: { from: fields.start_time, to: fields.end_time },
    add_time: { from: fields.start_time1, to: fields.end_time1 },
    audit_status,
    ...state,
  }
  const order = fields.sort_order === '2' ? '-date' : '-id'
  const { rows, count, money } = book.list(reimbursement, {
    where,
    keyword,
    order,
    page: fields,
    sum: ['money'],
  })
  const sum = (more: object) =>
    book.total(reimbursement, { where: { ...where, ...more }, keyword }, 'money').money
  const paid = state.paid === 0 ? 0 : sum({ paid: { from: 1 } })
  const rejected = audit_status.includes(2) ? sum({ audit_status: 2 }) : 0
  const answersOf = answered(book)
  return {
    reimbursementList: rows.map((claim) => ({
      ...shownClaim(claim),
      attribute: answersOf(claim).attribute,
    })),
    RecordCount: count,
    total_amount: yuan(money),
    total_audited_amount: yuan(paid),
    total_unaudit_amount: yuan(money - paid - rejected),
    NumberAttributeTotal: answerTotals(book, reimbursement, { where, keyword }),
  }
}

interface Claimant {
  employee_id: number
  employee_name: string
  amount: number
  paid: number
  waiting: number
}

/** What each claimant has asked for, whoever waits for most first. */
function claimants(book: Book): Claimant[] {
  return book.ask<Claimant>(
    `select employee_id, max(fields ->> 'employee_name') as employee_name, total(amount) as amount,
       total(amount) filter (where paid) as paid, total(amount) filter (where not paid and audit_status <> 2) as waiting
     from (select *, exists (select 1 from effects where ledger = 'claim' and item = records.id and quantity > 0) as paid
       from records where book = @book and kind = 'reimbursement' and deleted = 0)
     group by employee_id order by waiting desc, amount desc, employee_id`,
  )
}

function detail(claim: Claim, { book, may }: Context) {
  const { id, audit_status, billed, money, employee_id, is_recyclebin } = claim
  const bills = book.whole.all(expenditure, {
    where: { relation_type: 2, relation_id: id, audit_status: [1, 3] },
    order: 'id',
  })
  const pays = may('expenditure_list.add')
  const payable = audit_status === 3 && billed < money && !is_recyclebin && pays
  const holds = pays || may('petty_cash_list.show')
  return {
    ...shownClaim(claim),
    ...answered(book)(claim),
    ...trail(book.approval(reimbursement, id)),
    expenditure_list: bills.map(({ id, category_name, money, date, detail }) => ({
      id,
      category_name: category_name || '多类别',
      amount: yuan(money),
      date,
      remark: detail,
    })),
    expenditure_id: bills.at(-1)?.id ?? 0,
    petty_cash_amount: yuan(holds ? balance(book.whole, 'petty_cash', { party: employee_id }).amount : 0),
    action_list: {
      ...book.actions(reimbursement, claim, may),
      transfer_expenditure: payable ? '1' : '0',
      view_expenditure: bills.length ? '1' : '0',
    },
  }
}

export const EmployeeService: Actions = {
  GetReimbursementList: needs('reimbursement_list.show', list),

  GetReimbursementEmployeeList: needs('reimbursement_list.show', (fields, { book }) => {
    const all = claimants(book)
    const { size, offset } = slice(fields)
    const sum = (name: 'amount' | 'paid' | 'waiting') =>
      yuan(all.reduce((total, each) => total + each[name], 0))
    return {
      EmployeeList: all.slice(offset, offset + size).map(({ employee_id, employee_name, paid, waiting }) => ({
        employee_id,
        employee_name,
        total_audited_amount: yuan(paid),
        total_unaudit_amount: yuan(waiting),
      })),
      RecordCount: all.length,
      total_amount: sum('amount'),
      total_audited_amount: sum('paid'),
      total_unaudit_amount: sum('waiting'),
    }
  }),

  GetReimbursementInfo: viewing(reimbursement, 'reimbursementId', (claim, context) => ({
    reimbursementInfo: detail(claim, context),
  })),

  SaveReimbursementByUserId: needs(
    saving('reimbursement_list', 'reimbursementId'),
    ({ reimbursementId, ...fields }, { book }) => {
      const claim = book.save(reimbursement, fields, reimbursementId)
      if (claim.money <= 0) refuse('输入金额不能为0')
      if (!claim.category_id) refuse('支出分类不能为空')
      checkAnswers(book, reimbursement, claim)
      return { id: claim.id }
    },
  ),

  ...decisions(reimbursement, 'reimbursementId', {
    audit: 'AuditReimbursement',
    reopen: 'ReimbursementChangeStatus',
    remove: 'DeleteReimbursement',
  }),
}

/**
 * After an expense bill made from a claim was saved: it pays a claim that was granted, and one more only as long as
 * those before it don't cover it. What it takes from the employee's petty cash shows among the employee's records.
 */
export function payClaim(book: Book, bill: Bill): void {
  const { id, relation_id, petty_cash_list, date, detail, sponsor_id } = bill
  const claim = book.whole.get(reimbursement, relation_id)
  if (claim.audit_status !== 3) refuse('该报销单未通过审核,不能转为支出')
  const others = balance(book.whole, 'claim', { item: claim.id, without: id }).amount
  if (round(others) >= claim.money) refuse('该报销单已转为支出')

  const money = petty_cash_list[0]?.money ?? 0
  const use = { category_id: 4, employee_id: claim.employee_id, money, date, sponsor_id, remark: detail }
  // How much there is left may be another matter once the bill is passed.
  const uses = bill.is_petty_cash_offset === 1 || bill.paytype_id === pettyCashAccount
  book.own(bill, pettyCashUse, uses ? [use] : [])
}
