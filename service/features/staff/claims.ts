import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  addOrEditRight,
  viewAction,
} from '../../actions'
import {
  type Book,
  type Criterion,
  type RequestFields,
  jsonPath,
  refuse,
  parsePage,
  formatAmount,
} from '../../core'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { answerTotals, answered, checkAnswers } from '../../records/basics/answers'
import { reimbursement } from '../../records/money/claims'
import { shownClaim, detail } from '../../records/money/claimPayment'

/** By what the claims of a state are found. 10: those that were granted and wait for their money. */
const open = { from: 0.01 }
const found: Record<string, { audits?: number[]; waiting?: Criterion; open?: Criterion }> = {
  0: { audits: [1, 3], waiting: 0, open },
  1: { audits: [1, 3], waiting: { from: 0.01 } },
  2: { audits: [2] },
  3: { audits: [3], waiting: 0, open: { to: 0 } },
  10: { audits: [3], open },
}

function list(fields: RequestFields, { book }: Context) {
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
  const order = fields.sort_order === '2' ? '-date' : '-add_time'
  const { rows, count, money } = book.list(reimbursement, {
    where,
    keyword,
    order,
    page: fields,
    sum: ['money'],
  })
  const sums = (status: number) =>
    audit_status.includes(status)
      ? book.totals(reimbursement, { where: { ...where, audit_status: status }, keyword }, 'money', 'open')
      : { money: 0, open: 0 }
  const granted = sums(3)
  const paid = granted.money - granted.open
  const rejected = sums(2).money
  const answersOf = answered(book)
  return {
    reimbursementList: rows.map((claim) => ({
      ...shownClaim(claim),
      attribute: answersOf(claim).attribute,
    })),
    RecordCount: count,
    // Of those that wait for money, what is still to be paid.
    total_amount: formatAmount(status === '10' ? granted.open : money),
    total_audited_amount: formatAmount(paid),
    total_unaudit_amount: formatAmount(money - paid - rejected),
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
  return book.query<Claimant>(
    // The sums are found in the index alone; one claim of each is opened for the name.
    `select claimants.*, fields ->> ${jsonPath(reimbursement, 'employee_name')} as employee_name from (
       select employee_id, max(id) as last, total(amount) as amount,
         total(amount - open) filter (where audit_status = 3) as paid, total(open) as waiting
       from (select id, employee_id, amount, audit_status, ${ledgerFieldSql(reimbursement, 'open', book)} as open
         from records where book = @book and kind = 'reimbursement' and deleted = 0)
       group by employee_id) claimants join records on id = last
     order by waiting desc, claimants.amount desc, claimants.employee_id`,
  )
}

export const EmployeeService = {
  GetReimbursementList: actionWithRight('reimbursement_list.show', list),

  GetReimbursementEmployeeList: actionWithRight('reimbursement_list.show', (fields, { book }) => {
    const all = claimants(book)
    const { size, offset } = parsePage(fields)
    const sum = (name: 'amount' | 'paid' | 'waiting') =>
      formatAmount(all.reduce((total, each) => total + each[name], 0))
    return {
      EmployeeList: all.slice(offset, offset + size).map(({ employee_id, employee_name, paid, waiting }) => ({
        employee_id,
        employee_name,
        total_audited_amount: formatAmount(paid),
        total_unaudit_amount: formatAmount(waiting),
      })),
      RecordCount: all.length,
      total_amount: sum('amount'),
      total_audited_amount: sum('paid'),
      total_unaudit_amount: sum('waiting'),
    }
  }),

  GetReimbursementInfo: viewAction(reimbursement, 'reimbursementId', (claim, context) => ({
    reimbursementInfo: detail(claim, context),
  })),

  SaveReimbursementByUserId: actionWithRight(
    addOrEditRight('reimbursement_list', 'reimbursementId'),
    ({ reimbursementId, ...fields }, { book }) => {
      const claim = book.save(reimbursement, fields, reimbursementId)
      if (claim.money <= 0) refuse('输入金额不能为0')
      if (!claim.category_id) refuse('支出分类不能为空')
      checkAnswers(book, reimbursement, claim)
      return { id: claim.id }
    },
  ),

  ...approvalActions(reimbursement, 'reimbursementId', {
    audit: 'AuditReimbursement',
    reopen: 'ReimbursementChangeStatus',
    remove: 'DeleteReimbursement',
  }),
} satisfies Actions
