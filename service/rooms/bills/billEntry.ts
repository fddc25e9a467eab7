import { type Actions, type Context, decisions, needs, saving } from '../../actions'
import { type Request, accountBook, refuse, yuan } from '../../books'
import { type Side, billSides } from '../../records/money/bills'
import { enterBill } from '../../records/money/billEntry'
import { consumedBill } from '../../records/money/settling'
import { counterparty } from '../../records/basics/counterparties'
import { earnPoints, followBill } from '../../records/members/ledgers'

function save(context: Context, side: Side, fields: Request) {
  const given = { ...fields, id: fields[side.id], date: fields[side.date] }
  refuseDuplicate(context, side, given)
  const bill = enterBill(context, side, given)
  const asked = context.company.find(accountBook, context.book.id)?.is_payee_required === 1
  if (asked && !bill.payee_id) refuse('来往单位不能为空')
  return bill
}

/** Cash that a member pays at the counter: the one new bill of a member's whose form doesn't look for similar ones. */
const fromMember = (
  { incomeId, is_duplicate_bill_judgment, relation_type, payee_id }: Request,
  { book }: Context,
) =>
  !(Number(incomeId) > 0) &&
  is_duplicate_bill_judgment === undefined &&
  !Number(relation_type) &&
  book.find(counterparty, payee_id)?.is_member === 1

/** What a member got for its money follows a correction of the bill. */
function saveIncome(fields: Request, context: Context) {
  const { book } = context
  const collects = fromMember(fields, context)
  const bill = save(context, billSides.income, {
    ...fields,
    ...(collects && { relation_type: `${consumedBill}` }),
  })
  if (collects) earnPoints(book, bill, 'cash', bill.money)
  else followBill(book, bill)
  return { id: bill.id }
}

export const FinanceService = {
  SaveIncome: needs(
    (fields, context) => [
      saving('income_list', 'incomeId')(fields),
      ...(fromMember(fields, context) ? (['billing_cashier.add'] as const) : []),
    ],
    saveIncome,
  ),
  SaveExpenditure: needs(saving('expenditure_list', 'expenditureId'), (fields, context) => ({
    id: save(context, billSides.expenditure, fields).id,
  })),
  ...decisions(billSides.income.kind, 'incomeId', {
    audit: 'AuditIncome',
    applyRevoke: 'ApplyRevokeIncome',
    auditRevoke: 'AuditRevokeIncome',
    reopen: 'IncomeChangeStatus',
    remove: 'DeleteIncome',
  }),
  ...decisions(billSides.expenditure.kind, 'expenditureId', {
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
function refuseDuplicate({ settings, book }: Context, { kind }: Side, fields: Request): void {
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
      DuplicateBillList: rows.map(({ id, date, money, paytype_name, sponsor_name, detail }) => ({
        id,
        date,
        amount: yuan(money),
        paytype_name,
        sponsor_name,
        detail,
      })),
    })
}
