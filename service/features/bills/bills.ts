import { monthRange } from '../../../src/shared/calendar'
import { auditStatuses } from '../../../src/shared/approvals'
import { billRelationTypes, unapprovedBills } from '../../../src/shared/bills'
import { billSortDirections, dateSortFields } from '../../../src/shared/settings'
import { dateTypes, sortOrderCodes } from '../../../src/shared/reports'
import { projectFigureBases } from '../../../src/shared/profit'
import { profitBases } from '../../records/money/profitTerms'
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
import { toBillReply } from '../../records/money/billReply'

/** Bills with which members have paid for purchases are also listed for users who may see what members consume. */
const listRights = ({ relation_type }: RequestFields): Right[] =>
  Number(relation_type) === billRelationTypes.memberPayment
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
  const byPayment = fields.project_detail_show_type === String(projectFigureBases.payment)
  // On the day of payment, a project also gets what bills of other projects have paid for its debts.
  const projectBills = byPayment && { project_id: undefined, id: findProjectBillIds(book, fields.project_id) }
  const where = { ...filterConditions(fields), ...projectBills }
  const isUnapproved = fields.status === String(unapprovedBills)
  const listedStatus = isUnapproved ? [auditStatuses.pending, auditStatuses.rejected] : fields.status
  const query = { where, keyword: fields.keyword, listedStatus }
  const { rows, count, awaiting, money, charge_amount } = book.list(kind, {
    ...query,
    order: parseBillOrder(fields, user),
    page: fields,
    sum: ['money', 'charge_amount'],
  })
  const monthQuery = { ...query, where: { ...where, date: intersectPeriods(where.date, monthRange(today)) } }
  const formatCustomFields = createCustomFieldFormatter(book)
  const billRows = rows.map((bill) => ({
    ...toBillReply(side, bill),
    attribute: formatCustomFields(bill).attribute,
  }))
  const offsetRows = byPayment ? listOffsets(side, fields, context) : []
  // Credit offsets are listed after all bills, so they begin on the page on which the bills end.
  const { size, offset } = parsePage(fields)
  const [pageStart, pageEnd] = [offset - count, offset + size - count]
  const offsetRowsOfPage = offsetRows.slice(Math.max(0, pageStart), Math.max(0, pageEnd))
  return {
    rows: [...billRows, ...offsetRowsOfPage],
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
  const projectId = Number(fields.project_id) || 0
  if (!projectId || !hasRight(`${debts.module}.show`)) return []
  const offsetRecords = listRecordsInFigures(
    book,
    { ...fields, basis: profitBases.payment, figures: [profitFigure(side)] },
    { projectId, kinds: [creditOffset.name] },
  )
  return offsetRecords.map(({ id, date, amount, name }) => {
    const { credit_id, add_time } = book.withHiddenRecords.get(creditOffset, id)
    const billValues = {
      id,
      date,
      money: amount,
      payee_name: name,
      category_name: creditOffset.title,
      add_time,
    }
    // The list shows an offset like a bill.
    const bill = { ...side.kind.defaults, ...billValues, audit_status: auditStatuses.approved } as Bill
    return { ...toBillReply(side, bill), attribute: '', credit_id }
  })
}

/** Returns the total of the listed bills in the figures of their project, in yuan. These count no money twice. */
function sumProjectFigure(side: BillSide, fields: RequestFields, book: Book): number {
  const figure = profitFigure(side)
  const basis =
    fields.project_detail_show_type === String(projectFigureBases.payment)
      ? profitBases.payment
      : profitBases.deal
  const id = Number(fields.project_id) || 0
  return calculateProjectFigures(book, { ...fields, basis, figures: [figure] }, id)(id)[figure]
}

/** Returns the order of a list of bills, from one of two request fields, or else the order that the user has set. */
function parseBillOrder({ sort_order, sort }: RequestFields, user: User) {
  const order = orders[Number(sort_order)]
  if (order) return order
  if (!sort) return defaultOrder(user)
  return sort === '2' ? 'date' : '-date'
}
const orders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  [sortOrderCodes.entryTime]: '-add_time',
  [sortOrderCodes.date]: '-date',
  [sortOrderCodes.lastChange]: '-last_modify_time',
}

/** Returns the order that the user has set for lists of bills. It applies if the request has none. */
function defaultOrder({ account_sort_field, account_sort_type }: User) {
  const field = account_sort_field === dateSortFields.date ? 'date' : 'add_time'
  return account_sort_type === billSortDirections.oldestFirst ? field : (`-${field}` as const)
}

function filterConditions(fields: RequestFields) {
  const time = { from: fields.start_time, to: fields.end_time }
  const entryTime = { from: fields.start_time1, to: fields.end_time1 }
  // Users can choose which time the first period means.
  const isByEntryTime = fields.time_type === String(dateTypes.entryTime)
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
