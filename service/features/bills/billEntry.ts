import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  canOpen,
  addOrEditRight,
} from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  accountBook,
  money,
  refuse,
  round,
  formatAmount,
} from '../../core'
import { type Bill, type Side, billSides } from '../../records/money/bills'
import { boundCharge, enterBill } from '../../records/money/billEntry'
import { type Debt, collecting, debtSides } from '../../records/money/debts'
import { consumedBill, fromPettyCash, refusePettyCash, settlingOf } from '../../records/money/settling'
import { counterparty } from '../../records/basics/counterparties'
import { earnPoints, followBill } from '../../records/members/ledgers'

/** The debt that a new bill is made from, where it is with whoever owes that. */
function debtBehind({ id, kind }: Side, fields: RequestFields, book: Book): Debt | undefined {
  if (Number(fields[id]) > 0 || Number(fields.relation_type) !== 1) return
  const debt = book.find(debtSides[settlingOf(kind).ledger].kind, fields.relation_id)
  return debt?.payee_id === Number(fields.payee_id) ? debt : undefined
}

/** The rights of which one saves a bill: whoever settles a deal also collects what that has left open. */
const entering =
  (side: Side) =>
  (fields: RequestFields, { book }: Context): Right[] => {
    const debt = debtBehind(side, fields, book)
    return [addOrEditRight(side.module, side.id)(fields), ...(debt ? collecting(debt, book) : [])]
  }

function save(context: Context, side: Side, fields: RequestFields) {
  const given = { ...fields, id: fields[side.id], date: fields[side.date] }
  refuseDuplicate(context, side, given)
  const collected = context.hasRight(`${side.module}.add`)
    ? undefined
    : debtBehind(side, fields, context.book)
  const bill = enterBill(context, side, { ...given, ...(collected && { employee_id: 0 }) })
  if (collected) refuseMore(context, side, bill, collected)
  // Where somebody else has used what the form has told of petty cash, no account pays in its place in silence.
  const left = fromPettyCash(bill)
  if (money.parse(fields.petty_cash_amount ?? '', '备用金抵扣') > left) refusePettyCash(left)
  // The small editors have no field for it: what a book asks for since then keeps no older bill from a change.
  const asks = !Number(given.id) || fields.payee_id !== undefined
  const asked = asks && context.company.find(accountBook, context.book.id)?.is_payee_required === 1
  if (asked && !bill.payee_id) refuse('来往单位不能为空')
  return bill
}

/**
 * Who may enter no other bill takes what is open of the debt, also where the company lets its money pay beyond that. What
 * nobody will pay any more is up to those who enter debts.
 */
function refuseMore(context: Context, side: Side, bill: Bill, { amount_balance: open }: Debt): void {
  const { ledger, debt } = settlingOf(side.kind)
  const { money, bad_amount } = bill
  if (bad_amount && !context.hasRight(`${debtSides[ledger].module}.add`)) refuse(`暂无处理${debt}坏账权限`)
  if (Math.abs(round(money + bad_amount)) > Math.abs(open))
    refuse(`金额不能大于${debt}余额${formatAmount(open)}`)
  boundCharge(context, side, bill)
}

/** Cash that a member pays at the counter: the one new bill of a member's whose form doesn't look for similar ones. */
const fromMember = (
  { incomeId, is_duplicate_bill_judgment, relation_type, payee_id }: RequestFields,
  { book }: Context,
) =>
  !(Number(incomeId) > 0) &&
  is_duplicate_bill_judgment === undefined &&
  !Number(relation_type) &&
  book.find(counterparty, payee_id)?.is_member === 1

/** What a member got for its money follows a correction of the bill. */
function saveIncome(fields: RequestFields, context: Context) {
  const { book } = context
  const collects = fromMember(fields, context)
  // A form only says it of a record that it makes the bill from.
  const said = Number(fields.relation_id) > 0 ? fields.relation_type : '0'
  const relation_type = collects ? `${consumedBill}` : said
  const bill = save(context, billSides.income, { ...fields, relation_type })
  if (collects) earnPoints(book, bill, 'cash', bill.money)
  else followBill(book, bill)
  return { id: bill.id }
}

export const FinanceService = {
  SaveIncome: actionWithRight(
    (fields, context) => [
      ...entering(billSides.income)(fields, context),
      ...(fromMember(fields, context) ? (['billing_cashier.add'] as const) : []),
    ],
    saveIncome,
  ),
  SaveExpenditure: actionWithRight(entering(billSides.expenditure), (fields, context) => ({
    id: save(context, billSides.expenditure, fields).id,
  })),
  ...approvalActions(billSides.income.kind, 'incomeId', {
    audit: 'AuditIncome',
    applyRevoke: 'ApplyRevokeIncome',
    auditRevoke: 'AuditRevokeIncome',
    reopen: 'IncomeChangeStatus',
    remove: 'DeleteIncome',
  }),
  ...approvalActions(billSides.expenditure.kind, 'expenditureId', {
    audit: 'AuditExpenditure',
    applyRevoke: 'ApplyRevokeExpenditure',
    auditRevoke: 'AuditRevokeExpenditure',
    reopen: 'ExpenditureChangeStatus',
    remove: 'DeleteExpenditure',
  }),
} satisfies Actions

/** By which fields a company may want bills compared, in the order of their codes. The amount always counts. */
const criteria = [
  'money',
  'date',
  'payee_id',
  'paytype_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'category_id',
] as const

/** Refuses a new bill that looks like one entered before, and names those; the app asks whether it is meant. */
function refuseDuplicate(context: Context, { kind, module }: Side, fields: RequestFields): void {
  const { settings, book } = context
  if (fields.is_duplicate_bill_judgment !== '1' || Number(fields.id) > 0) return
  if (!settings.is_duplicate_bill_judgment) return
  const codes = ['0', ...settings.duplicate_bill_judgment.split(',')]
  const where = Object.fromEntries(
    criteria.filter((_, code) => codes.includes(`${code}`)).map((name) => [name, fields[name] || 0]),
  )
  const { rows, count } = book.list(kind, { where, page: {} })
  if (count)
    refuse('已有相似的账单', {
      DuplicateRecordCount: count,
      DuplicateBillList: rows
        // Whoever reads the list of bills finds them there as well.
        .filter((bill) => context.hasRight(`${module}.show`) || canOpen(context, kind, bill))
        .map(({ id, date, money, paytype_name, sponsor_name, detail }) => ({
          id,
          date,
          amount: formatAmount(money),
          paytype_name,
          sponsor_name,
          detail,
        })),
    })
}
