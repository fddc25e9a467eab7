import { monthRange } from '../../../src/shared/calendar'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { formatCustomFieldSums, createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import {
  type Book,
  type Range,
  type RequestFields,
  type User,
  type Right,
  parsePage,
  formatAmount,
} from '../../core'
import { type Bill, type BillSide, billSides } from '../../records/money/bills'
import { debtSides } from '../../records/money/debts'
import {
  findProjectBillIds,
  calculateProjectFigures,
  listRecordsInFigures,
} from '../../records/money/profitFigures'
import { creditOffset } from '../../records/money/offsets'
import { memberConsumptionType } from '../../records/money/billSettlement'
import { toBillReply } from '../../records/money/billReply'

/** Bills with which members have paid for purchases are also listed for users who may see what members consume. */
const listRights = ({ relation_type }: RequestFields): Right[] =>
  Number(relation_type) === memberConsumptionType
    ? ['income_list.show', 'consume_list.show']
    : ['income_list.show']

export const FinanceService = {
  GetIncomeList: actionWithRight(listRights, (fields, context) => {
    const { rows, ...totals } = list(billSides.income, fields, context)
    return { IncomeList: rows, ...totals }
  }),
  GetExpenditureList: actionWithRight('expenditure_list.show', (fields, context) => {
    const { rows, ...totals } = list(billSides.expenditure, fields, context)
    return { ExpenditureList: rows, ...totals }
  }),
} satisfies Actions

function list(side: BillSide, fields: RequestFields, context: Context) {
  const { book, today, user } = context
  const { kind } = side
  const byPayment = fields.project_detail_show_type === '2'
  const projectBills = byPayment && { project_id: undefined, id: findProjectBillIds(book, fields.project_id) }
  const where = { ...filterConditions(fields), ...projectBills }
  const query = { where, keyword: fields.keyword }
  const { rows, count, awaiting, money, charge_amount } = book.list(kind, {
    ...query,
    order:
      orders[Number(fields.sort_order)] ??
      (fields.sort ? (fields.sort === '2' ? 'date' : '-date') : defaultOrder(user)),
    page: fields,
    sum: ['money', 'charge_amount'],
  })
  const monthQuery = { ...query, where: { ...where, date: intersectPeriods(where.date, monthRange(today)) } }
  const formatCustomFields = createCustomFieldFormatter(book)
  const billRows = rows.map((bill) => ({
    ...toBillReply(side, bill),
    attribute: formatCustomFields(bill).attribute,
  }))
  const { size, offset } = parsePage(fields)
  const offsetRows = byPayment ? listOffsets(side, fields, context) : []
  return {
    // Credit offsets are listed after the bills.
    rows: [...billRows, ...offsetRows.slice(Math.max(0, offset - count), Math.max(0, offset + size - count))],
    RecordCount: count + offsetRows.length,
    TotalMoney: formatAmount(fields.project_detail_show_type ? sumProjectFigure(side, fields, book) : money),
    TotalMoney_Month: formatAmount(book.totals(kind, monthQuery, 'money').money),
    TotalChargeAmount: formatAmount(charge_amount),
    UnAuditCount: awaiting,
    NumberAttributeTotal: formatCustomFieldSums(book, kind, query),
  }
}

const profitFigure = ({ kind }: BillSide) => (kind.name === 'income' ? 'total_income' : 'total_expense')

/**
 * Lists the credit offsets that settle a debt of one project with a credit of another. They change the figures of both
 * projects, although there is no bill.
 */
function listOffsets(side: BillSide, fields: RequestFields, { book, hasRight }: Context) {
  const debts = debtSides[side.kind.name === 'income' ? 'receivable' : 'payable']
  const project = Number(fields.project_id) || 0
  if (!project || !hasRight(`${debts.module}.show`)) return []
  const offsetRecords = listRecordsInFigures(
    book,
    { ...fields, basis: 2, figures: [profitFigure(side)] },
    project,
    [creditOffset.name],
    9999,
    0,
  )
  return offsetRecords.map(({ id, date, amount, name }) => {
    const { credit_id, add_time } = book.unrestricted.get(creditOffset, id)
    const billValues = {
      id,
      date,
      money: amount,
      payee_name: name,
      category_name: creditOffset.title,
      add_time,
    }
    const bill = { ...side.kind.defaults, ...billValues, audit_status: 3 } as Bill
    return { ...toBillReply(side, bill), attribute: '', credit_id }
  })
}

/** Returns the total of the listed bills in the figures of their project, in yuan. These count no money twice. */
function sumProjectFigure(side: BillSide, fields: RequestFields, book: Book): number {
  const figure = profitFigure(side)
  const basis = fields.project_detail_show_type === '2' ? 2 : 1
  const id = Number(fields.project_id) || 0
  return calculateProjectFigures(book, { ...fields, basis, figures: [figure] }, id)(id)[figure]
}

const orders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  1: '-add_time',
  2: '-date',
  3: '-last_modify_time',
}

/** Returns the order that the user has set for lists of bills. It applies if the request has none. */
function defaultOrder({ account_sort_field, account_sort_type }: User) {
  const field = account_sort_field === 2 ? 'date' : 'add_time'
  return account_sort_type === 2 ? field : (`-${field}` as const)
}

function filterConditions(fields: RequestFields) {
  const time = { from: fields.start_time, to: fields.end_time }
  const entryTime = { from: fields.start_time1, to: fields.end_time1 }
  const isByEntryTime = fields.time_type === '2'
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
    // 12 selects all bills that aren't approved.
    audit_status: fields.status === '12' ? [1, 2] : fields.status,
    money: { from: fields.start_amount, to: fields.end_amount },
    date: isByEntryTime ? {} : time,
    add_time: isByEntryTime ? intersectPeriods(time, entryTime) : entryTime,
  }
}

/** Returns the period that is in both periods. */
const intersectPeriods = (first: Range, second: Range): Range => ({
  from: [first.from ?? '', second.from ?? ''].toSorted()[1],
  to: [first.to, second.to].filter(Boolean).toSorted()[0],
})
