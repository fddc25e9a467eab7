import { auditStatuses } from '../../../src/shared/approvals'
import { debtRelationTypes } from '../../../src/shared/debts'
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
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { counterparty, subUnit } from '../../records/masterData/counterparties'
import { counterpartyDueDate } from '../../records/masterData/dueDate'
import { type DebtSide, debtSides, paidAmount } from '../../records/money/debts'
import { saveDebt, toDebtReply, parseDebtOrder } from '../../records/money/debtEntry'

function save(side: DebtSide, fields: RequestFields, context: Context) {
  const { relation_id, relation_type, ...values } = fields
  // A form can link a debt only to an outsourcing task. Other links are made by the documents.
  const link =
    side.kind.name === 'payable' && relation_type === String(debtRelationTypes.outsourcing)
      ? { relation_id, relation_type }
      : {}
  const id = Number(fields[side.idField]) || 0
  // The short form has no field for the due date.
  const hasDueDateField = fields.account_period !== undefined
  const { is_account_period_required } = context.company.get(accountBook, context.book.id)
  const isDueDateRequired = hasDueDateField && is_account_period_required === 1
  // An empty date means that the user wants none, unless the company requires one.
  const usesAgreedDate = !id && !fields.account_period && (!hasDueDateField || isDueDateRequired)
  const account_period = usesAgreedDate ? agreedDueDate(side, fields, context.book) : fields.account_period
  const debt = saveDebt(context, side, { ...values, ...link, id, account_period })
  if (!debt.category_id) refuse(`请选择${side.kind.title}类型`)
  if (isDueDateRequired && !debt.account_period) refuse('请选择账期')
  return { id: debt.id }
}

/** Returns the due date by the credit period of the counterparty. Returns '' if no period was agreed. */
function agreedDueDate({ ledger }: DebtSide, { payee_id, date = '' }: RequestFields, book: Book): string {
  const payee = book.find(counterparty, payee_id)
  return payee ? counterpartyDueDate(payee, ledger, date) : ''
}

type DebtQuery = Filter<DebtSide['kind']['shape']>

/**
 * Returns sums of the debts that match `query`, in yuan. Debts that await approval or were rejected don't count.
 * - `amount`: the full amount
 * - `balance`: the open part
 * - `bad`: the part that was written off
 * - `paid`: the part that was paid
 */
export function sumDebts({ kind }: DebtSide, book: Book, query: DebtQuery) {
  const sums = book.totals(
    kind,
    { ...query, where: { ...query.where, audit_status: auditStatuses.approved } },
    'amount',
    'amount_balance',
    'written_off',
    'set_off',
  )
  return {
    amount: sums.amount,
    balance: sums.amount_balance,
    bad: round(-sums.written_off),
    paid: paidAmount(sums),
  }
}

/** Returns the reply fields with the totals of all debts that match `query`: the full, the open and the paid amount. */
export function debtTotalsReply(side: DebtSide, book: Book, query: DebtQuery) {
  const { amount, balance, paid } = sumDebts(side, book, query)
  return {
    total_amount: formatAmount(amount),
    balance_amount: formatAmount(balance),
    ...fieldNamed(side.settledAmountField, formatAmount(paid)),
  }
}

function list(side: DebtSide, fields: RequestFields, book: Book) {
  const { kind } = side
  const { payee_id, payee_project_id, project_id, category_id, keyword } = fields
  const query: DebtQuery = {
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
  const { rows, count } = book.list(kind, { ...query, order: parseDebtOrder(fields), page: fields })
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    rows: rows.map((debt) => ({
      ...toDebtReply(side, debt, book),
      attribute: formatCustomFields(debt).attribute,
    })),
    RecordCount: count,
    ...debtTotalsReply(side, book, query),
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
