import { type Actions, type Context, decisions, needs, saving } from '../../actions'
import { type Request, refuse, yuan } from '../../books'
import { type Side, billSides } from '../../records/money/bills'
import { enterBill } from '../../records/money/billEntry'

function save(context: Context, side: Side, fields: Request) {
  const given = { ...fields, id: fields[side.id], date: fields[side.date] }
  refuseDuplicate(context, side, given)
  return { id: enterBill(context, side, given).id }
}

export const FinanceService = {
  SaveIncome: needs(saving('income_list', 'incomeId'), (fields, context) =>
    save(context, billSides.income, fields),
  ),
  SaveExpenditure: needs(saving('expenditure_list', 'expenditureId'), (fields, context) =>
    save(context, billSides.expenditure, fields),
  ),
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
