import { debtSideCodes } from '../../../src/shared/debts'
import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  parsePage,
  keywordCondition,
  formatAmount,
  formatAmounts,
} from '../../core'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { addMonths } from '../../records/masterData/recurringDays'
import { type DebtSide, debtFlows, debtSides } from '../../records/money/debts'
import { listLedgerSums } from './ledgerSums'

// Service actions for receivables and payables: their totals by counterparty, and open debts by the time that they are
// overdue.

/**
 * Sums debts by counterparty: total, settled, open and written off, as they were at the end of the period. Its first day
 * leaves out earlier debts, together with their payments.
 */
function sumByCounterparty(ledger: 'receivable' | 'payable', fields: RequestFields, book: Book) {
  const { start_time, end_time, payee_ids } = fields
  const newDebtsOnly = `and item in (select item from effects
    where book = @book and ledger = @ledger and flow = ${debtFlows.owed} and date >= @from)`
  const { rows, all, count } = listLedgerSums(
    book,
    `select party as groupKey, total(amount) filter (where flow = ${debtFlows.owed}) as owed,
       total(-amount) filter (where flow = ${debtFlows.paid}) as settled, total(amount) as open,
       total(-amount) filter (where flow = ${debtFlows.writtenOff}) as bad
     from effects where book = @book and ledger = @ledger and date <= @until || '~' ${start_time ? newDebtsOnly : ''}
       ${payee_ids ? 'and party in (select value from json_each(@parties))' : ''}
     group by party`,
    {
      measures: { owed: 'yuan', settled: 'yuan', open: 'yuan', bad: 'yuan' },
      order: 'open desc, owed desc',
      values: {
        ledger,
        from: start_time || '',
        until: end_time || '',
        parties: JSON.stringify((payee_ids ?? '').split(',').map(Number)),
      },
      page: fields,
    },
  )
  return {
    rows: rows.map(({ name, owed, settled, open, bad }) => ({
      name,
      ...formatAmounts({ owed, settled, open, bad }),
    })),
    all: formatAmounts(all),
    RecordCount: count,
  }
}

function debtTotals(fields: RequestFields, { book }: Context) {
  if (fields.debt_type === String(debtSideCodes.receivable)) {
    const { rows, all, RecordCount } = sumByCounterparty('receivable', fields, book)
    return {
      RecordCount,
      TotalSum_Receivable: all.owed,
      TotalSum_Received: all.settled,
      TotalSum_UnReceive: all.open,
      TotalSum_ReceivableBad: all.bad,
      ReceivableStatisticList: rows.map(({ name, owed, settled, open, bad }) => ({
        payee_name: name,
        receivable_amount: owed,
        received_amount: settled,
        unreceive_amount: open,
        bad_amount: bad,
      })),
    }
  }
  const { rows, all, RecordCount } = sumByCounterparty('payable', fields, book)
  return {
    RecordCount,
    TotalSum_Payable: all.owed,
    TotalSum_Payed: all.settled,
    TotalSum_UnPay: all.open,
    TotalSum_PayableBad: all.bad,
    PayableStatisticList: rows.map(({ name, owed, settled, open, bad }) => ({
      payee_name: name,
      payable_amount: owed,
      payed_amount: settled,
      unpay_amount: open,
      bad_amount: bad,
    })),
  }
}

/** Months overdue by the codes of the filter: more than `above`, up to `upTo`. */
const overdueRanges = new Map<string, { above: number; upTo?: number }>([
  ['1', { above: 0, upTo: 1 }],
  ['2', { above: 1, upTo: 3 }],
  ['3', { above: 3, upTo: 6 }],
  ['4', { above: 6 }],
])

interface OpenDebt {
  id: number
  due: string
  open: number
  /** Number of rows on all pages. */
  count: number
}

/**
 * Lists open debts, the longest overdue first. A debt without a due date is never overdue. The credits of a counterparty
 * reduce its oldest debts, so that its rows add up to its balance.
 */
function listOpenDebts({ kind }: DebtSide, fields: RequestFields, { book, today }: Context) {
  const overdueMonths = overdueRanges.get(fields.overdue_days_type ?? '')
  const { size, offset } = parsePage(fields)
  const [matches, keyword] = keywordCondition(fields.keyword)
  const rows = book.query<OpenDebt>(
    // Few counterparties have credits, and sorting all debts for the sums would be slow. Such a sum begins with the credits,
    // which are below 0. It stays there until they are used up.
    `with debts as materialized
       (select id, due, payee_id, category_id, words, ${ledgerFieldSql(kind, 'amount_balance', book)} as open
        from records where book = @book and kind = @kind and deleted = 0),
     creditors as materialized (select distinct payee_id from debts where open < 0),
     sums as (select *, round(sum(open) over (partition by payee_id order by open > 0, due = '', due, id), 2) as sum_so_far
       from debts where open <> 0 and payee_id in creditors)
     select id, due, open, count(*) over () as count from
       (select id, due, category_id, words, open from debts where payee_id not in creditors
        union all select id, due, category_id, words, min(open, sum_so_far) from sums)
     where open > 0 and due < @before and due >= @from ${overdueMonths ? "and due <> ''" : ''}
       ${keyword && `and ${matches}`} and (@category = 0 or category_id = @category)
     order by due = '', due, id limit @size offset @offset`,
    {
      kind: kind.name,
      keyword,
      category: Number(fields.category_id) || 0,
      before: overdueMonths ? addMonths(today, -overdueMonths.above) : '~', // '~' sorts after all days
      from: overdueMonths?.upTo ? addMonths(today, -overdueMonths.upTo) : '',
      size,
      offset,
    },
  )
  return {
    RecordCount: rows[0]?.count ?? 0,
    rows: rows.map(({ id, due, open }) => {
      const { payee_name, category_name, amount, remark } = book.get(kind, id)
      const millisecondsPerDay = 86_400_000
      const daysSinceDue = due ? (Date.parse(today) - Date.parse(due.slice(0, 10))) / millisecondsPerDay : 0
      return {
        id,
        payee_name,
        category_name,
        account_period: due,
        overdue_days: Math.max(0, daysSinceDue),
        amount: formatAmount(amount),
        amount_balance: formatAmount(open),
        remark,
      }
    }),
  }
}

export const FinanceService = {
  DebtStatistic2: actionWithRight('statistics_receivablepayable.show', debtTotals),
  GetReceivableAging: actionWithRight('receivable_aging.show', (fields, context) => {
    const { rows, RecordCount } = listOpenDebts(debtSides.receivable, fields, context)
    return { ReceivableAgingList: rows, RecordCount }
  }),
  GetPayableAging: actionWithRight('payable_aging.show', (fields, context) => {
    const { rows, RecordCount } = listOpenDebts(debtSides.payable, fields, context)
    return { PayableAgingList: rows, RecordCount }
  }),
} satisfies Actions
