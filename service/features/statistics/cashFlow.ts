import { accountFlows } from '../../../src/shared/moneyFlows'
import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  kinds,
  visiblePostingsOnly,
  parsePage,
  keywordCondition,
  formatAmount,
  formatAmounts,
} from '../../core'
import { flowNamesByCode, outgoingFlows, earnedOrSpentSql } from '../../records/masterData/accounts'
import { flowSetting } from '../../records/money/cashFlowSettings'
import { sumLedgerChanges, toDateRange } from './period'

// Service actions for the money flow of a month or a year, with a row for each record, and for deleted records.

/** Settings that show or hide a flow, with the code of the flow. */
const flowsBySetting = {
  show_income: accountFlows.income,
  show_expenditure: accountFlows.expense,
  show_prereceivable: accountFlows.advanceReceived,
  show_prepayable: accountFlows.advancePaid,
} as const

interface FlowRow {
  id: number
  flow: number
  date: string
  amount: number
  payee_name: string | null
  detail: string | null
}

/**
 * Lists the money flow of a period, and its totals. There is one row for each record and flow, even if several accounts were
 * used.
 */
function listFlow(fields: RequestFields, { book }: Context) {
  const range = toDateRange(fields)
  const setting = book.getOrCreate(flowSetting)
  const hiddenFlows = Object.entries(flowsBySetting)
    .filter(([name]) => setting[name as keyof typeof flowsBySetting] !== 1)
    .map(([, flow]) => flow)
  const flowSql = `select record, flow, date as day, total(amount) as amount, total(charge) as charge from effects
    where book = @book and ledger = 'account' and date >= @from and date <= @to || '~'
      and flow not in (select value from json_each(@hidden))${visiblePostingsOnly(book)}
    group by record, flow`
  const values = { from: range.from || '', to: range.to || '9999', hidden: JSON.stringify(hiddenFlows) }
  // A refund of income counts as an expense, and the other way round. Charges are expenses.
  const [sums] = book.query<{ count: number; income: number; expenditure: number }>(
    `select count(*) as count, yuan(total(amount) filter (where ${earnedOrSpentSql} and amount > 0)) as income,
       yuan(total(charge) - total(amount) filter (where ${earnedOrSpentSql} and amount < 0)) as expenditure from (${flowSql})`,
    values,
  )
  const { size, offset } = parsePage(fields)
  const order = fields.sort === '2' ? 'day, record, flow' : 'day desc, record desc, flow'
  const rows = book.query<FlowRow>(
    `select id, flow, day as date, yuan(found.amount - charge) as amount, fields ->> 'payee_name' as payee_name,
       coalesce(fields ->> 'detail', fields ->> 'remark') as detail
     from (select * from (${flowSql}) order by ${order} limit @size offset @offset) found
       cross join records on id = record order by ${order}`,
    { ...values, size, offset },
  )
  const receivables = sumLedgerChanges(book, 'receivable', range)
  const payables = sumLedgerChanges(book, 'payable', range)
  // Users can choose whether the change of open debts counts as well.
  const income = sums!.income + (setting.show_receivable === 1 ? receivables : 0)
  const expenditure = sums!.expenditure + (setting.show_payable === 1 ? payables : 0)
  return {
    FinanceFlow: rows.map(toFlowReply),
    RecordCount: sums!.count,
    ...formatAmounts({
      amount_balance: income - expenditure,
      total_amount_income: income,
      total_amount_expenditure: expenditure,
      total_amount_receivable: receivables,
      total_amount_payable: payables,
      total_amount_prereceivable: sumLedgerChanges(book, 'prereceivable', range),
      total_amount_prepayable: sumLedgerChanges(book, 'prepayable', range),
    }),
  }
}

const toFlowReply = <Row extends FlowRow>({ id, flow, amount, ...row }: Row) => ({
  ...row,
  data_id: id,
  data_type: flow,
  flow_type: flowNamesByCode[flow],
  amount: formatAmount(amount),
})

interface DeletedRow extends FlowRow {
  deleted_time: string
}

/**
 * Lists one page of the deleted records that have moved money, or would have after their approval. The last deleted come
 * first.
 */
function listDeletedFlow(book: Book, { flow_type, start_time, end_time, ...fields }: RequestFields) {
  // A record has one row for each way in which its kind moves money: two for a transfer.
  const listedFlows = [...kinds.values()]
    .flatMap(({ name, moneyFlows }) => moneyFlows.map((flow) => ({ name, flow })))
    .filter(({ flow }) => !Number(flow_type) || flow === Number(flow_type))
  const [matches, keyword] = keywordCondition(fields.keyword)
  const source = `from json_each(@listedFlows) listed
    cross join records on book = @book and kind = listed.value ->> 'name' and deleted = 1
    where date >= @from and date <= @to || '~' and ${matches}`
  const values = {
    listedFlows: JSON.stringify(listedFlows),
    keyword,
    from: start_time || '',
    to: end_time || '9999',
  }
  const { size, offset } = parsePage(fields)
  const rows = book.query<DeletedRow>(
    `select records.id, flow, date, amount, last_modify_time as deleted_time,
       fields ->> 'payee_name' as payee_name, coalesce(fields ->> 'detail', fields ->> 'remark') as detail
     from (select records.id as recordId, listed.value ->> 'flow' as flow ${source}
       order by last_modify_time desc, records.id desc, flow desc limit @size offset @offset)
     cross join records on records.id = recordId order by last_modify_time desc, records.id desc, flow desc`,
    { ...values, size, offset },
  )
  const [total] = book.query<{ count: number }>(`select count(*) as count ${source}`, values)
  return { rows, count: total!.count }
}

export const FinanceService = {
  GetFinanceFlow: actionWithRight(
    ({ is_recycle_bin }) => (is_recycle_bin === '1' ? 'total_flow.show' : 'finance_report.show'),
    (fields, context) => {
      if (fields.is_recycle_bin !== '1') return listFlow(fields, context)
      const { rows, count } = listDeletedFlow(context.book, fields)
      // An expense is stored with a positive amount, but shown with a negative one.
      const withSign = (row: DeletedRow) => ({
        ...row,
        amount: outgoingFlows.includes(row.flow) ? -row.amount : row.amount,
      })
      return { FinanceFlow: rows.map((row) => toFlowReply(withSign(row))), RecordCount: count }
    },
  ),

  GetFinanceFlowSetting: actionWithRight('finance_report.show', (_, { book }) => ({
    FinanceFlowSetting: { ...book.getOrCreate(flowSetting), book_id: book.id },
  })),

  SaveFinanceFlowSetting: actionWithRight('finance_report.show', (fields, { book }) => {
    book.save(flowSetting, fields, book.getOrCreate(flowSetting).id)
  }),
} satisfies Actions
