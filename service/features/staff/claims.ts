import { auditStatuses } from '../../../src/shared/approvals'
import { claimStatuses } from '../../../src/shared/claims'
import { sortOrderCodes } from '../../../src/shared/reports'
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
import {
  formatCustomFieldSums,
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { reimbursement } from '../../records/money/expenseClaims'
import { toClaimReply, toClaimDetailReply } from '../../records/money/claimPayment'

const open = { from: 0.01 }
/**
 * Filters by the requested status. `waiting` is the total of payments that await approval, `open` the amount that isn't paid
 * yet.
 */
const statusFilters: Record<string, { audits?: number[]; waiting?: Criterion; open?: Criterion }> = {
  [claimStatuses.toPay]: { audits: [auditStatuses.pending, auditStatuses.approved], waiting: 0, open },
  [claimStatuses.paymentInApproval]: {
    audits: [auditStatuses.pending, auditStatuses.approved],
    waiting: { from: 0.01 },
  },
  [claimStatuses.rejected]: { audits: [auditStatuses.rejected] },
  [claimStatuses.paid]: { audits: [auditStatuses.approved], waiting: 0, open: { to: 0 } },
  [claimStatuses.approvedUnpaid]: { audits: [auditStatuses.approved], open },
}

function listClaims(fields: RequestFields, { book }: Context) {
  const { keyword, status = '' } = fields
  const {
    audits = [auditStatuses.pending, auditStatuses.rejected, auditStatuses.approved],
    ...amountFilter
  } = statusFilters[status] ?? {}
  const requestedStatus = Number(fields.audit_status) || 0
  const audit_status = audits.filter((status) => !requestedStatus || status === requestedStatus)
  const where = {
    employee_id: fields.employee_id,
    category_id: fields.category_id,
    payee_id: fields.payee_id,
    project_id: fields.project_id,
    date: { from: fields.start_time, to: fields.end_time },
    add_time: { from: fields.start_time1, to: fields.end_time1 },
    audit_status,
    ...amountFilter,
  }
  const order = fields.sort_order === String(sortOrderCodes.date) ? '-date' : '-add_time'
  const { rows, count, money } = book.list(reimbursement, {
    where,
    keyword,
    order,
    page: fields,
    sum: ['money'],
  })
  const sumByAuditStatus = (each: number) =>
    audit_status.includes(each)
      ? book.totals(reimbursement, { where: { ...where, audit_status: each }, keyword }, 'money', 'open')
      : { money: 0, open: 0 }
  const approved = sumByAuditStatus(auditStatuses.approved)
  const paidAmount = approved.money - approved.open
  const rejectedAmount = sumByAuditStatus(auditStatuses.rejected).money
  const answersOf = createCustomFieldFormatter(book)
  return {
    reimbursementList: rows.map((claim) => ({
      ...toClaimReply(claim),
      attribute: answersOf(claim).attribute,
    })),
    RecordCount: count,
    // For approved claims that await payment, the total is the open amount.
    total_amount: formatAmount(status === String(claimStatuses.approvedUnpaid) ? approved.open : money),
    total_audited_amount: formatAmount(paidAmount),
    total_unaudit_amount: formatAmount(money - paidAmount - rejectedAmount),
    NumberAttributeTotal: formatCustomFieldSums(book, reimbursement, { where, keyword }),
  }
}

interface Claimant {
  employee_id: number
  employee_name: string
  amount: number
  paid: number
  unpaid: number
}

/** Returns the sums of each employee's claims, the largest unpaid amount first. */
function sumByClaimant(book: Book): Claimant[] {
  return book.query<Claimant>(
    // SQLite calculates the sums from the index alone. Only the latest claim of each employee is read, for the name.
    `select claimants.*, fields ->> ${jsonPath(reimbursement, 'employee_name')} as employee_name from (
       select employee_id, max(id) as last, total(amount) as amount,
         total(amount - open) filter (where audit_status = ${auditStatuses.approved}) as paid, total(open) as unpaid
       from (select id, employee_id, amount, audit_status, ${ledgerFieldSql(reimbursement, 'open', book)} as open
         from records where book = @book and kind = 'reimbursement' and deleted = 0)
       group by employee_id) claimants join records on id = last
     order by unpaid desc, claimants.amount desc, claimants.employee_id`,
  )
}

export const EmployeeService = {
  GetReimbursementList: actionWithRight('reimbursement_list.show', listClaims),

  GetReimbursementEmployeeList: actionWithRight('reimbursement_list.show', (fields, { book }) => {
    const claimants = sumByClaimant(book)
    const { size, offset } = parsePage(fields)
    const sum = (name: 'amount' | 'paid' | 'unpaid') =>
      formatAmount(claimants.reduce((total, each) => total + each[name], 0))
    return {
      EmployeeList: claimants
        .slice(offset, offset + size)
        .map(({ employee_id, employee_name, paid, unpaid }) => ({
          employee_id,
          employee_name,
          total_audited_amount: formatAmount(paid),
          total_unaudit_amount: formatAmount(unpaid),
        })),
      RecordCount: claimants.length,
      total_amount: sum('amount'),
      total_audited_amount: sum('paid'),
      total_unaudit_amount: sum('unpaid'),
    }
  }),

  GetReimbursementInfo: viewAction(reimbursement, 'reimbursementId', (claim, context) => ({
    reimbursementInfo: toClaimDetailReply(claim, context),
  })),

  SaveReimbursementByUserId: actionWithRight(
    addOrEditRight('reimbursement_list', 'reimbursementId'),
    ({ reimbursementId, ...fields }, { book }) => {
      const claim = book.save(reimbursement, fields, reimbursementId)
      if (claim.money <= 0) refuse('输入金额不能为0')
      if (!claim.category_id) refuse('支出分类不能为空')
      requireUniqueCustomFields(book, reimbursement, claim)
      return { id: claim.id }
    },
  ),

  ...approvalActions(reimbursement, 'reimbursementId', {
    audit: 'AuditReimbursement',
    reopen: 'ReimbursementChangeStatus',
    remove: 'DeleteReimbursement',
  }),
} satisfies Actions
