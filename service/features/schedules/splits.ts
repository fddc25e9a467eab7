import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, date, money, refuse, round, rows, text } from '../../core'
import { sharedAnswers } from '../../records/basics/answers'
import { enterBill } from '../../records/money/billEntry'
import { type Side, billSides } from '../../records/money/bills'
import { enterDebt } from '../../records/money/debtEntry'
import { type DebtSide, debtSides } from '../../records/money/debts'

// One amount, entered as records that follow each other: an income or expense spread over periods, a receivable or
// payable that is settled in instalments.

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

/** Enters a record for each part: all of them, or none. None is linked to a document. */
function divide(
  { book }: Context,
  { divide_list, relation_id: _, relation_type: __, ...common }: RequestFields,
  total: 'money' | 'amount',
  different: string,
  enter: (fields: Record<string, unknown>, part: Part) => unknown,
) {
  const list = parts.parse(divide_list ?? '', 'divide_list')
  const sum = round(list.reduce((all, part) => all + part[total], 0))
  if (!list.length || sum !== Number(common[total])) refuse(different)
  const answers = sharedAnswers(common, book.nextId())
  list.forEach((part, index) => {
    if (!part[total]) refuse(`第${index + 1}期金额为0`)
    enter({ ...common, answers, id: 0, [total]: part[total] }, part)
  })
}

const spread = (fields: RequestFields, context: Context, side: Side) =>
  divide(context, fields, 'money', '分摊总额不相等', (common, { detail, ...dates }) =>
    enterBill(context, side, { ...common, detail, date: dates[side.date] }),
  )

const settleInParts = (fields: RequestFields, context: Context, side: DebtSide) =>
  divide(context, fields, 'amount', '分期总额不相等', (common, { remark, date, account_period }) =>
    enterDebt(context, side, { ...common, remark, date, account_period }),
  )

export const FinanceService = {
  SaveDivideIncome: actionWithRight('income_list.add', (fields, context) =>
    spread(fields, context, billSides.income),
  ),
  SaveDivideExpenditure: actionWithRight('expenditure_list.add', (fields, context) =>
    spread(fields, context, billSides.expenditure),
  ),
  SaveDivideReceivable: actionWithRight('receivable_list.add', (fields, context) =>
    settleInParts(fields, context, debtSides.receivable),
  ),
  SaveDividePayable: actionWithRight('payable_list.add', (fields, context) =>
    settleInParts(fields, context, debtSides.payable),
  ),
} satisfies Actions
