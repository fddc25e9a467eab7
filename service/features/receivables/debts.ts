import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  accountBook,
  fieldNamed,
  refuse,
  round,
  formatAmount,
} from '../../core'
import type { Filter } from '../../core/query'
import { answered } from '../../records/basics/answers'
import { subUnit } from '../../records/basics/counterparties'
import { type DebtSide, debtSides, paidOf } from '../../records/money/debts'
import { enterDebt, shownDebt, orderOf } from '../../records/money/debtEntry'

function save(side: DebtSide, fields: RequestFields, context: Context) {
  const { relation_id, relation_type, ...given } = fields
  // A form links its debt to an outsourcing task alone; other links are made by the documents themselves.
  const link = side.kind.name === 'payable' && relation_type === '4' ? { relation_id, relation_type } : {}
  const debt = enterDebt(context, side, { ...given, ...link, id: fields[side.id] })
  if (!debt.category_id) refuse(`请选择${side.kind.title}类型`)
  const { is_account_period_required } = context.company.get(accountBook, context.book.id)
  // The short form has no field for it.
  const asksDueDate = fields.account_period !== undefined && is_account_period_required === 1
  if (asksDueDate && !debt.account_period) refuse('请选择账期')
  return { id: debt.id }
}

type Selected = Filter<DebtSide['kind']['shape']>

/** What the debts asked for come to. Those that await approval, or were rejected, don't count. */
export function debtSums({ kind }: DebtSide, book: Book, query: Selected) {
  const sums = book.totals(
    kind,
    { ...query, where: { ...query.where, audit_status: 3 } },
    'amount',
    'amount_balance',
    'written_off',
    'set_off',
  )
  return {
    amount: sums.amount,
    balance: sums.amount_balance,
    bad: round(-sums.written_off),
    paid: paidOf(sums),
  }
}

/** The same as the lists of debts, and of what settles them, show it above their rows. */
export function debtTotals(side: DebtSide, book: Book, query: Selected) {
  const { amount, balance, paid } = debtSums(side, book, query)
  return {
    total_amount: formatAmount(amount),
    balance_amount: formatAmount(balance),
    ...fieldNamed(side.settled, formatAmount(paid)),
  }
}

function list(side: DebtSide, fields: RequestFields, book: Book) {
  const { kind } = side
  const { payee_id, payee_project_id, project_id, category_id, keyword } = fields
  const query: Selected = {
    where: {
      payee_id,
      payee_project_id,
      project_id,
      category_id,
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword,
  }
  const { rows, count } = book.list(kind, { ...query, order: orderOf(fields), page: fields })
  const answersOf = answered(book)
  return {
    rows: rows.map((debt) => ({ ...shownDebt(side, debt, book), attribute: answersOf(debt).attribute })),
    RecordCount: count,
    ...debtTotals(side, book, query),
    have_payee_project: hasSubUnits(book, payee_id) ? 1 : 0,
  }
}

const hasSubUnits = (book: Book, payee_id = '') =>
  Number(payee_id) > 0 && book.totals(subUnit, { where: { payee_id } }).count > 0

export const FinanceService = {
  SaveReceivable: actionWithRight(addOrEditRight('receivable_list', 'receivableId'), (fields, context) =>
    save(debtSides.receivable, fields, context),
  ),
  SavePayable: actionWithRight(addOrEditRight('payable_list', 'payableId'), (fields, context) =>
    save(debtSides.payable, fields, context),
  ),
  GetReceivableList: actionWithRight('receivable_list.show', (fields, { book }) => {
    const { rows, ...totals } = list(debtSides.receivable, fields, book)
    return { ReceivableList: rows, ...totals }
  }),
  GetPayableList: actionWithRight('payable_list.show', (fields, { book }) => {
    const { rows, ...totals } = list(debtSides.payable, fields, book)
    return { PayableList: rows, ...totals }
  }),
} satisfies Actions
