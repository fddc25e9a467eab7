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
import { commission } from '../../records/deals/commission'
import { payroll, piecework, timework } from '../../records/making/wages'

/** One page of what the staff have earned, by project, state and day. */
function list<S extends Shape>(
  kind: Kind<S>,
  { project_id, keyword, ...fields }: RequestFields,
  book: Book,
  owed: 'amount' | 'amount_balance' | 'wage' = 'amount',
) {
  const where = {
    project_id,
    status: fields.pay_status ?? fields.status,
    // A contract owes its commissions once it has been approved.
    audit_status: 3,
    date: { from: fields.start_time, to: fields.end_time },
    add_time: { from: fields.start_time1, to: fields.end_time1 },
  }
  const { rows, count, ...sums } = book.list(kind as Kind, {
    where,
    keyword,
    order: '-date',
    page: fields,
    sum: [owed],
  })
  return {
    rows: rows.map((row) => toReply(kind, row as StoredRecord<S>)),
    all: { RecordCount: count, total_amount: formatAmount(sums[owed]!) },
  }
}

/** What reported work is paid, in the place of what it comes to. */
const paid = <Row extends { wage: string }>({ wage: amount, ...row }: Row) => ({ ...row, amount })

export const EmployeeService = {
  GetPayrollDetailList: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, all } = list(payroll, fields, book, 'amount_balance')
    const PayrollList = rows.map((row) => {
      const some = Number(row.paid_amount) > 0
      const pay_status_cn = row.status === 2 ? '已发放' : some ? '部分发放' : '待发放'
      return { ...row, pay_status_cn }
    })
    return { PayrollList, ...all }
  }),
  GetTimeworkListByUserId: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, all } = list(timework, fields, book, 'wage')
    return { TimeworkList: rows.map(paid), ...all }
  }),
  GetPieceworkListByUserId: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, all } = list(piecework, fields, book, 'wage')
    return { PieceworkList: rows.map(paid), ...all }
  }),
} satisfies Actions

export const StockService = {
  GetCommissionToPayList: actionWithRight('payroll_list.show', (fields, { book }) => {
    const { rows, all } = list(commission, fields, book)
    return { CommissionList: rows, ...all }
  }),
} satisfies Actions
