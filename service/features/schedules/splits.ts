import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, date, money, refuse, round, rows, text } from '../../core'
import { sharedCustomFieldValues } from '../../records/masterData/customFieldValues'
import { saveBill } from '../../records/money/billEntry'
import { type BillSide, billSides } from '../../records/money/bills'
import { saveDebt } from '../../records/money/debtEntry'
import { type DebtSide, debtSides } from '../../records/money/debts'

// Splits an amount into several records with different dates: an income or expense that is spread over periods, or a
// receivable or payable that is settled in instalments.

const parts = rows({
  money,
  detail: text,
  income_date: date,
  expenditure_date: date,
  amount: money,
  remark: text,
  date,
  account_period: date,
})
type Part = ReturnType<typeof parts.parse>[number]

/**
 * Saves a record for each part of `divide_list`. `totalField` is the name of the field with the amount; if the parts don't
 * add up to the request's total, the request is refused with `mismatchError`. The saved records aren't linked to another one
 * (`relation_id`).
 */
function saveParts(
  { book }: Context,
  { divide_list, relation_id: _, relation_type: __, ...common }: RequestFields,
  totalField: 'money' | 'amount',
  mismatchError: string,
  save: (fields: Record<string, unknown>, part: Part) => unknown,
) {
  const list = parts.parse(divide_list ?? '', 'divide_list')
  const sumOfParts = round(list.reduce((sum, part) => sum + part[totalField], 0))
  if (!list.length || sumOfParts !== Number(common[totalField])) refuse(mismatchError)
  const customFieldValues = sharedCustomFieldValues(common, book.nextId())
  list.forEach((part, index) => {
    if (!part[totalField]) refuse(`第${index + 1}期金额为0`)
    save({ ...common, answers: customFieldValues, id: 0, [totalField]: part[totalField] }, part)
  })
}

const saveSpreadBill = (fields: RequestFields, context: Context, side: BillSide) =>
  saveParts(context, fields, 'money', '分摊总额不相等', (common, { detail, ...dates }) =>
    saveBill(context, side, { ...common, detail, date: dates[side.dateField] }),
  )

const saveInstalments = (fields: RequestFields, context: Context, side: DebtSide) =>
  saveParts(context, fields, 'amount', '分期总额不相等', (common, { remark, date, account_period }) =>
    saveDebt(context, side, { ...common, remark, date, account_period }),
  )

export const FinanceService = {
  SaveDivideIncome: actionWithRight('income_list.add', (fields, context) =>
    saveSpreadBill(fields, context, billSides.income),
  ),
  SaveDivideExpenditure: actionWithRight('expenditure_list.add', (fields, context) =>
    saveSpreadBill(fields, context, billSides.expenditure),
  ),
  SaveDivideReceivable: actionWithRight('receivable_list.add', (fields, context) =>
    saveInstalments(fields, context, debtSides.receivable),
  ),
  SaveDividePayable: actionWithRight('payable_list.add', (fields, context) =>
    saveInstalments(fields, context, debtSides.payable),
  ),
} satisfies Actions
