import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  kinds,
  visiblePostingsOnly,
  parsePage,
  toSearchTerm,
  formatAmount,
  formatAmounts,
} from '../../core'
import { flowNames, outgoing } from '../../records/basics/accounts'
import { flowSetting } from '../../records/money/cashFlow'
import { movedIn, rangeOf } from './period'

// The money that has moved through the accounts in a month or a year, record by record; and what of it was deleted.

/** The flows and ledgers that a setting switches on or off. */
const switched = {
  show_income: 1,
  show_expenditure: 2,
  show_prereceivable: 3,
  show_prepayable: 4,
} as const

interface Moved {
  id: number
  flow: number
  date: string
  amount: number
  payee_name: string | null
  detail: string | null
}

/** One row for each record and kind of flow, however many accounts took part. */
function inPeriod(fields: RequestFields, { book }: Context) {
  const range = rangeOf(fields)
  const setting = book.getOrCreate(flowSetting)
  const hidden = Object.entries(switched).flatMap(([name, flow]) =>
    setting[name as keyof typeof switched] === 1 ? [] : [flow],
  )
  const found = `select record, flow, date as day, total(amount) as amount, total(charge) as charge from effects
    where book = @book and ledger = 'account' and date >= @from and date <= @to || '~'
      and flow not in (select value from json_each(@hidden))${visiblePostingsOnly(book)}
    group by record, flow`
  const values = { from: range.from || '', to: range.to || '9999', hidden: JSON.stringify(hidden) }
  // What goes against its kind, such as a refund, counts where it went; charges are spent.
  const [sums] = book.query<{ count: number; income: number; expenditure: number }>(
    `select count(*) as count, yuan(total(amount) filter (where flow < 9 and amount > 0)) as income,
       yuan(total(charge) - total(amount) filter (where flow < 9 and amount < 0)) as expenditure from (${found})`,
    values,
  )
  const { size, offset } = parsePage(fields)
  const order = fields.sort === '2' ? 'day, record, flow' : 'day desc, record desc, flow'
  const rows = book.query<Moved>(
    `select id, flow, day as date, yuan(found.amount) as amount, fields ->> 'payee_name' as payee_name,
       coalesce(fields ->> 'detail', fields ->> 'remark') as detail
     from (select * from (${found}) order by ${order} limit @size offset @offset) found
       cross join records on id = record order by ${order}`,
    { ...values, size, offset },
  )
  const [owed, owing] = [movedIn(book, 'receivable', range), movedIn(book, 'payable', range)]
  const income = sums!.income + (setting.show_receivable === 1 ? owed : 0)
  const expenditure = sums!.expenditure + (setting.show_payable === 1 ? owing : 0)
  return {
    FinanceFlow: rows.map(shownFlow),
    RecordCount: sums!.count,
    ...formatAmounts({
      amount_balance: income - expenditure,
      total_amount_income: income,
      total_amount_expenditure: expenditure,
      total_amount_receivable: owed,
      total_amount_payable: owing,
      total_amount_prereceivable: movedIn(book, 'prereceivable', range),
      total_amount_prepayable: movedIn(book, 'prepayable', range),
    }),
  }
}

const shownFlow = <Row extends Moved>({ id, flow, amount, ...row }: Row) => ({
  ...row,
  data_id: id,
  data_type: flow,
  flow_type: flowNames[flow],
  amount: formatAmount(amount),
})

interface Deleted extends Moved {
  deleted_time: string
}

/** One page of the records in the recycle bin that moved money or would have, the last deleted first. */
function deleted(book: Book, { flow_type, keyword = '', start_time, end_time, ...page }: RequestFields) {
  const known = [...kinds.values()]
    .flatMap(({ name, moneyFlows: flows }) => flows.map((flow) => ({ name, flow })))
    .filter(({ flow }) => !Number(flow_type) || flow === Number(flow_type))
  const found = `from json_each(@known) known
    cross join records on book = @book and kind = known.value ->> 'name' and deleted = 1
    where date >= @from and date <= @to || '~' and instr(words, @keyword) > 0`
  const values = {
    known: JSON.stringify(known),
    keyword: toSearchTerm(keyword),
    from: start_time || '',
    to: end_time || '9999',
  }
  const { size, offset } = parsePage(page)
  const rows = book.query<Deleted>(
    `select records.id, flow, date, amount, last_modify_time as deleted_time,
       fields ->> 'payee_name' as payee_name, coalesce(fields ->> 'detail', fields ->> 'remark') as detail
     from (select records.id as one, known.value ->> 'flow' as flow ${found}
       order by last_modify_time desc, records.id desc, flow desc limit @size offset @offset)
     cross join records on records.id = one order by last_modify_time desc, records.id desc, flow desc`,
    { ...values, size, offset },
  )
  const [{ count }] = book.query<{ count: number }>(`select count(*) as count ${found}`, values) as [
    { count: number },
  ]
  return { rows, count }
}

export const FinanceService = {
  GetFinanceFlow: actionWithRight(
    ({ is_recycle_bin }) => (is_recycle_bin === '1' ? 'total_flow.show' : 'finance_report.show'),
    (fields, context) => {
      if (fields.is_recycle_bin !== '1') return inPeriod(fields, context)
      const { rows, count } = deleted(context.book, fields)
      const signed = (row: Deleted) => ({
        ...row,
        amount: outgoing.includes(row.flow) ? -row.amount : row.amount,
      })
      return { FinanceFlow: rows.map((row) => shownFlow(signed(row))), RecordCount: count }
    },
  ),

  GetFinanceFlowSetting: actionWithRight('finance_report.show', (_, { book }) => ({
    FinanceFlowSetting: { ...book.getOrCreate(flowSetting), book_id: book.id },
  })),

  SaveFinanceFlowSetting: actionWithRight('finance_report.show', (fields, { book }) => {
    book.save(flowSetting, fields, book.getOrCreate(flowSetting).id)
  }),
} satisfies Actions
