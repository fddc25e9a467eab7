import { auditStatuses } from '../../../src/shared/approvals'
import { payStatuses } from '../../../src/shared/wages'
import { type Actions, actionWithRight } from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  type Shape,
  type StoredRecord,
  toReply,
  formatAmount,
} from '../../core'
import { commission } from '../../records/deals/commissions'
import { payroll, piecework, timework } from '../../records/production/wages'

/**
 * Returns a page of wages or commissions, filtered by project, status and date, with the total of `amountField`. For payrolls,
 * `amount_balance` is the amount that isn't paid yet.
 */
function listEarnings<S extends Shape>(
  kind: Kind<S>,
  { project_id, keyword, ...fields }: RequestFields,
  book: Book,
  amountField: 'amount' | 'amount_balance' | 'wage' = 'amount',
) {
  const where = {
    project_id,
    status: fields.pay_status ?? fields.status,
    // Commissions are due only after the approval of their order or contract.
    audit_status: auditStatuses.approved,
    date: { from: fields.start_time, to: fields.end_time },
    add_time: { from: fields.start_time1, to: fields.end_time1 },
  }
  const { rows, count, ...sums } = book.list(kind as Kind, {
    where,
    keyword,
    order: '-date',
    page: fields,
    sum: [amountField],
  })
  return {
    rows: rows.map((row) => toReply(kind, row as StoredRecord<S>)),
    totals: { RecordCount: count, total_amount: formatAmount(sums[amountField]!) },
  }
}

/** Returns a work report with its wage as `amount`. */
const wageToAmount = <Row extends { wage: string }>({ wage: amount, ...row }: Row) => ({ ...row, amount })

export const EmployeeService = {
  GetPayrollDetailList: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, totals } = listEarnings(payroll, fields, book, 'amount_balance')
    const PayrollList = rows.map((row) => {
      const unpaidText = Number(row.paid_amount) > 0 ? '部分发放' : '待发放'
      return { ...row, pay_status_cn: row.status === payStatuses.paid ? '已发放' : unpaidText }
    })
    return { PayrollList, ...totals }
  }),
  GetTimeworkListByUserId: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, totals } = listEarnings(timework, fields, book, 'wage')
    return { TimeworkList: rows.map(wageToAmount), ...totals }
  }),
  GetPieceworkListByUserId: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, totals } = listEarnings(piecework, fields, book, 'wage')
    return { PieceworkList: rows.map(wageToAmount), ...totals }
  }),
} satisfies Actions

export const StockService = {
  GetCommissionToPayList: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, totals } = listEarnings(commission, fields, book)
    return { CommissionList: rows, ...totals }
  }),
} satisfies Actions
