import { monthRange } from '../../../src/shared/calendar'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { answerTotals, answered } from '../../records/basics/answers'
import {
  type Book,
  type Range,
  type RequestFields,
  type User,
  type Right,
  parsePage,
  formatAmount,
} from '../../core'
import { type Bill, type Side, billSides } from '../../records/money/bills'
import { debtSides } from '../../records/money/debts'
import { billsOf, figuresOf, recordsOf } from '../../records/money/figures'
import { creditOffset } from '../../records/money/offsets'
import { consumedBill } from '../../records/money/settling'
import { shownBill } from '../../records/money/shownBill'

/** What members have paid in cash is also what they have consumed. */
const listing = ({ relation_type }: RequestFields): Right[] =>
  Number(relation_type) === consumedBill ? ['income_list.show', 'consume_list.show'] : ['income_list.show']

export const FinanceService = {
  GetIncomeList: actionWithRight(listing, (fields, context) => {
    const { rows, ...totals } = list(billSides.income, fields, context)
    return { IncomeList: rows, ...totals }
  }),
  GetExpenditureList: actionWithRight('expenditure_list.show', (fields, context) => {
    const { rows, ...totals } = list(billSides.expenditure, fields, context)
    return { ExpenditureList: rows, ...totals }
  }),
} satisfies Actions

function list(side: Side, fields: RequestFields, context: Context) {
  const { book, today, user } = context
  const { kind } = side
  const byPayment = fields.project_detail_show_type === '2'
  const of = byPayment && { project_id: undefined, id: billsOf(book, fields.project_id) }
  const where = { ...criteria(fields), ...of }
  const query = { where, keyword: fields.keyword }
  const { rows, count, awaiting, money, charge_amount } = book.list(kind, {
    ...query,
    order:
      orders[Number(fields.sort_order)] ??
      (fields.sort ? (fields.sort === '2' ? 'date' : '-date') : usual(user)),
    page: fields,
    sum: ['money', 'charge_amount'],
  })
  const inMonth = { ...query, where: { ...where, date: both(where.date, monthRange(today)) } }
  const answersOf = answered(book)
  const shown = rows.map((bill) => ({ ...shownBill(side, bill), attribute: answersOf(bill).attribute }))
  const { size, offset } = parsePage(fields)
  const offsets = byPayment ? offsetsOf(side, fields, context) : []
  return {
    // What was set off comes after the bills.
    rows: [...shown, ...offsets.slice(Math.max(0, offset - count), Math.max(0, offset + size - count))],
    RecordCount: count + offsets.length,
    TotalMoney: formatAmount(fields.project_detail_show_type ? earned(side, fields, book) : money),
    TotalMoney_Month: formatAmount(book.totals(kind, inMonth, 'money').money),
    TotalChargeAmount: formatAmount(charge_amount),
    UnAuditCount: awaiting,
    NumberAttributeTotal: answerTotals(book, kind, query),
  }
}

const figureOf = ({ kind }: Side) => (kind.name === 'income' ? 'total_income' : 'total_expense')

/** A credit for one project may have settled the debt of another: that counts for both as money does, without a bill. */
function offsetsOf(side: Side, fields: RequestFields, { book, hasRight }: Context) {
  const debts = debtSides[side.kind.name === 'income' ? 'receivable' : 'payable']
  const project = Number(fields.project_id) || 0
  if (!project || !hasRight(`${debts.module}.show`)) return []
  const found = recordsOf(
    book,
    { ...fields, view: 2, figures: [figureOf(side)] },
    project,
    [creditOffset.name],
    9999,
    0,
  )
  return found.map(({ id, date, amount, name }) => {
    const { credit_id, add_time } = book.unrestricted.get(creditOffset, id)
    const told = { id, date, money: amount, payee_name: name, category_name: creditOffset.title, add_time }
    const bill = { ...side.kind.defaults, ...told, audit_status: 3 } as Bill
    return { ...shownBill(side, bill), attribute: '', credit_id }
  })
}

/** What the bills asked for come to in the figures of their project, which count no money twice. */
function earned(side: Side, fields: RequestFields, book: Book): number {
  const figure = figureOf(side)
  const view = fields.project_detail_show_type === '2' ? 2 : 1
  const id = Number(fields.project_id) || 0
  return figuresOf(book, { ...fields, view, figures: [figure] }, id)(id)[figure]
}

const orders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  1: '-add_time',
  2: '-date',
  3: '-last_modify_time',
}

/** The order in which the user wants to find bills where the list asks for none. */
function usual({ account_sort_field, account_sort_type }: User) {
  const field = account_sort_field === 2 ? 'date' : 'add_time'
  return account_sort_type === 2 ? field : (`-${field}` as const)
}

function criteria(fields: RequestFields) {
  const time = { from: fields.start_time, to: fields.end_time }
  const added = { from: fields.start_time1, to: fields.end_time1 }
  const byEntry = fields.time_type === '2'
  return {
    category_id: fields.category_id,
    category_id2: fields.category_id2,
    sponsor_id: fields.sponsor_id,
    paytype_id: fields.paytype_id,
    payee_id: fields.payee_id,
    payee_project_id: fields.payee_project_id,
    project_id: fields.project_id,
    department_id: fields.department_id,
    is_need_invoice: fields.is_need_invoice,
    relation_type: fields.relation_type,
    // 12: all that is not approved.
    audit_status: fields.status === '12' ? [1, 2] : fields.status,
    money: { from: fields.start_amount, to: fields.end_amount },
    date: byEntry ? {} : time,
    add_time: byEntry ? both(time, added) : added,
  }
}

/** The days that lie in two periods. */
const both = (one: Range, other: Range): Range => ({
  from: [one.from ?? '', other.from ?? ''].toSorted()[1],
  to: [one.to, other.to].filter(Boolean).toSorted()[0],
})
