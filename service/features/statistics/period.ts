import { daysInMonth } from '../../../src/shared/calendar'
import { auditStatuses } from '../../../src/shared/approvals'
import { pseudoAccountIds } from '../../../src/shared/accounts'
import { reportPeriods } from '../../../src/shared/reports'
import { balanceFlows } from '../../../src/shared/memberFlows'
import { profitBases } from '../../records/money/profitTerms'
import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type Range,
  type RequestFields,
  visiblePostingsOnly,
  round,
  formatAmount,
  formatAmounts,
} from '../../core'
import { recordNames } from '../../core/links'
import { sumCustomFields } from '../../records/masterData/customFieldValues'
import { expenditure, income } from '../../records/money/bills'
import { receivable } from '../../records/money/debts'
import { type ProfitCriteria, sumFigures } from '../../records/money/profitFigures'
import { parseCategoryIds } from './profit'

// Service actions for reports of a day, a month, a year or any range: income, expenses, debts, advances, and turnover. Debts
// and advances count with the changes of their ledgers in that time, so that no money counts twice.

const units = {
  [reportPeriods.day]: 'day',
  [reportPeriods.month]: 'month',
  [reportPeriods.year]: 'year',
} as const
type Unit = keyof typeof units

/** Completes a date such as 2024 or 2024-2 with its first or its last day. */
function completeDate(date: string, completion: 'firstDay' | 'lastDay'): string {
  const isEnd = completion === 'lastDay'
  const [year = '', givenMonth, givenDay] = date.split('-')
  if (!year) return ''
  const month = givenMonth ?? (isEnd ? 12 : 1)
  const day = givenDay ?? (isEnd ? daysInMonth(Number(year), Number(month)) : 1)
  return [year, ...[month, day].map((part) => String(part).padStart(2, '0'))].join('-')
}

/**
 * Returns the range of days from `start_time` to `end_time` of a request. A month such as '2026-3', or a year, counts as a
 * whole. An empty field sets no limit.
 */
export const toDateRange = ({ start_time = '', end_time = '' }: RequestFields): Range => ({
  from: completeDate(start_time, 'firstDay'),
  to: completeDate(end_time, 'lastDay'),
})

/** Returns the whole day, month or year that contains `start_time`. */
function wholePeriod({ start_time = '' }: RequestFields, unit: Unit): Range {
  const period = start_time.split('-', datePartCounts[unit]).join('-')
  return toDateRange({ start_time: period, end_time: period })
}
/** Number of parts of a date such as 2024-02-28 that identify a day, a month or a year. */
const datePartCounts = { [reportPeriods.day]: 3, [reportPeriods.month]: 2, [reportPeriods.year]: 1 }

const total = <Row extends object>(rows: Row[], column: keyof Row & string) =>
  round(rows.reduce((sum, row) => sum + Number(row[column]), 0))

/** Converts sums to rows of the reply. The sum without a record comes last, under the name `unnamed`. */
const toNamedAmounts = (
  rows: { groupKey: string | number; name: string; money: number }[],
  unnamed: string,
) =>
  rows
    .toSorted((a, b) => Number(!a.groupKey) - Number(!b.groupKey))
    .map(({ groupKey, name, money }) => ({
      category_name: groupKey ? name : unnamed,
      amount: formatAmount(money),
    }))

/**
 * Returns how much a ledger, such as 'prereceivable', has changed in a range of days. The change is in yuan, and negative
 * for a decrease. Handling charges are already subtracted.
 */
export const sumLedgerChanges = (book: Book, ledger: string, { from, to }: Range): number =>
  book.query<{ sum: number }>(
    `select yuan(total(amount - charge)) as sum from effects
     where book = @book and ledger = @ledger and date >= @from and date <= @to || '~'`,
    { ledger, from: from || '', to: to || '9999' },
  )[0]!.sum

/** Sums a ledger's changes by counterparty, the largest first. */
function changesByCounterparty(book: Book, ledger: string, { from, to }: Range) {
  const rows = book.query<{ party: number; amount: number }>(
    `select party, yuan(total(amount - charge)) as amount from effects
     where book = @book and ledger = @ledger and date >= @from and date <= @to || '~'
     group by party having total(amount - charge) <> 0 order by amount desc, party`,
    { ledger, from: from || '', to: to || '9999' },
  )
  const names = recordNames(
    book,
    rows.map(({ party }) => party),
  )
  return {
    sum: total(rows, 'amount'),
    list: rows.map(({ party, amount }) => ({
      name: names.get(party) || '未填写',
      amount: formatAmount(amount),
    })),
  }
}

type BillKind = typeof income | typeof expenditure
type Grouping = 'category_id' | 'sponsor_id' | 'payee_id' | (typeof units)[Unit]
type BillTotals = ReturnType<typeof sumBills>

/** Sums the income or the expenses that match `where`: in total, and by category, handler and custom field. */
function sumBills(book: Book, kind: BillKind, where: object) {
  const sumApprovedBy = (grouping: Grouping) =>
    book.sumApprovedBy(kind, grouping, { where }, 'money', 'charge_amount')
  const byCategory = sumApprovedBy('category_id')
  return {
    sumApprovedBy,
    money: total(byCategory, 'money'),
    handlingCharges: total(byCategory, 'charge_amount'),
    categories: toNamedAmounts(byCategory, '未分类'),
    sponsors: toNamedAmounts(sumApprovedBy('sponsor_id'), '未填写'),
    customFields: sumCustomFields(book, kind, { where: { ...where, audit_status: auditStatuses.approved } }),
  }
}

/** Returns income and expenses side by side, with a row for each counterparty, handler, category or period. */
function joinTotals(received: BillTotals, spent: BillTotals, grouping: Grouping) {
  const rows = new Map<
    number | string,
    { groupKey: number | string; name: string; income: number; expenditure: number }
  >()
  for (const [side, bills] of Object.entries({ income: received, expenditure: spent }))
    for (const { groupKey, name, money } of bills.sumApprovedBy(grouping)) {
      const row = rows.get(groupKey) ?? { groupKey, name, income: 0, expenditure: 0 }
      rows.set(groupKey, { ...row, [side]: money })
    }
  return [...rows.values()]
}

function periodReport(fields: RequestFields, { book }: Context) {
  const unit = (Number(fields.stat_type) in units ? Number(fields.stat_type) : reportPeriods.day) as Unit
  // The report of a period sends a day in it and the handler 0. Other reports send a range, with a handler or without the
  // field.
  const isPeriod = fields.sponsor_id === '0' && fields.start_time === fields.end_time
  const date = isPeriod ? wholePeriod(fields, unit) : toDateRange(fields)
  // Undefined means all categories.
  const parseCategories = (type: string, ids = '') =>
    ids ? parseCategoryIds(book, type, ids, { ignoresDisabled: true }) : undefined
  const incomeCategories = parseCategories('incometype', fields.incometype_ids)
  const expenseCategories = parseCategories('expendituretype', fields.expendituretype_ids)
  const filters = {
    sponsor_id: Number(fields.sponsor_id) || undefined,
    project_id: Number(fields.project_id) || undefined,
  }
  const received = sumBills(book, income, { date, ...filters, category_id: incomeCategories })
  const spent = sumBills(book, expenditure, { date, ...filters, category_id: expenseCategories })
  const isUnfiltered = !incomeCategories && !expenseCategories && !filters.sponsor_id && !filters.project_id
  return {
    TotalSum_Income: formatAmount(received.money),
    TotalSum_Expenditure: formatAmount(spent.money),
    TotalSum_Profit: formatAmount(received.money - spent.money),
    IncomeChargeAmount: formatAmount(received.handlingCharges),
    ExpenditureChargeAmount: formatAmount(spent.handlingCharges),
    StatisticList: joinTotals(received, spent, units[unit])
      .toSorted((a, b) => (a.groupKey < b.groupKey ? -1 : 1))
      .map(({ groupKey, income, expenditure }) => ({
        date: groupKey,
        income: formatAmount(income),
        expenditure: formatAmount(expenditure),
        profit: formatAmount(income - expenditure),
      })),
    IncomeTypeStatisticList: received.categories,
    ExpenditureTypeStatisticList: spent.categories,
    IncomeSponsorStatisticList: received.sponsors,
    ExpenditureSponsorStatisticList: spent.sponsors,
    ...(received.customFields.length && { IncomeNumberStatisticList: received.customFields }),
    ...(spent.customFields.length && { ExpenditureNumberStatisticList: spent.customFields }),
    // The other figures can't be filtered: debts and advances have neither handlers nor these categories.
    ...(isUnfiltered && otherFigures(book, date, received, spent)),
  }
}

/** Returns debts, advances, charges and the profit of the period. */
function otherFigures(book: Book, date: Range, received: BillTotals, spent: BillTotals) {
  const receivables = changesByCounterparty(book, 'receivable', date)
  const payables = changesByCounterparty(book, 'payable', date)
  const advancesReceived = changesByCounterparty(book, 'prereceivable', date)
  const advancesPaid = changesByCounterparty(book, 'prepayable', date)
  const kinds = ['prereceivable', 'prepayable', 'investment', 'dividend', 'transfer']
  // The charge of a transfer belongs to the account that pays it. The user may see only the other account.
  const charges = book.query<{ kind: string; charge: number }>(
    `select kind, total(charge_amount) as charge from records
     where book = @book and kind in (select value from json_each(@kinds)) and deleted = 0 and audit_status = ${auditStatuses.approved}
       and date >= @from and date <= @to || '~'
       and (kind <> 'transfer' or paytype_id in (select id from records where kind = 'account')) group by kind`,
    { kinds: JSON.stringify(kinds), from: date.from || '', to: date.to || '9999' },
  )
  const chargeOf = (kindName: string) => charges.find(({ kind }) => kind === kindName)?.charge ?? 0
  const totalCharge = received.handlingCharges + spent.handlingCharges + total(charges, 'charge')
  return {
    ...formatAmounts({
      Profit: received.money + receivables.sum - spent.money - payables.sum - totalCharge,
      Total_Receivable: receivables.sum,
      Total_Payable: payables.sum,
      Total_ReceivablePayable: receivables.sum - payables.sum,
      Total_PreReceivable: advancesReceived.sum,
      Total_PrePayable: advancesPaid.sum,
      Total_PreReceivablePayable: advancesReceived.sum - advancesPaid.sum,
      TotalChargeAmount: totalCharge,
      PreReceivableChargeAmount: chargeOf('prereceivable'),
      PrePayableChargeAmount: chargeOf('prepayable'),
      InvestmentChargeAmount: chargeOf('investment'),
      BonusChargeAmount: chargeOf('dividend'),
      TransferChargeAmount: chargeOf('transfer'),
    }),
    RecevableStatisticList: receivables.list,
    PayableStatisticList: payables.list,
    PreRecevableStatisticList: advancesReceived.list,
    PrePayableStatisticList: advancesPaid.list,
    // The counterparties with the highest amounts come first, bills without a counterparty last.
    PayeeIncomeExpenditureList: joinTotals(received, spent, 'payee_id')
      .toSorted(
        (a, b) =>
          Number(!a.groupKey) - Number(!b.groupKey) || b.income + b.expenditure - a.income - a.expenditure,
      )
      .map(({ name, income, expenditure }) => ({
        name: name || '未填写',
        income_amount: formatAmount(income),
        expenditure_amount: formatAmount(expenditure),
      })),
  }
}

/** Names shown instead of an account, by the negative or missing account id. */
const pseudoAccountNames = new Map([
  [pseudoAccountIds.advanceReceived, '预收款抵扣'],
  [0, '未填写'],
])

/** Turnover: money received for sales, and all receivables of the period. Money that settles debts is listed separately. */
function turnoverReport(fields: RequestFields, { book }: Context) {
  const { start_time, end_time } = fields
  const date = { from: start_time, to: end_time }
  const criteria: ProfitCriteria = {
    basis: profitBases.deal,
    start_time,
    end_time,
    figures: ['total_income'],
  }
  const listSums = (grouping: 'category_id' | 'paytype_id', unnamed: (groupKey: number) => string) => {
    // The highest amounts come first, those without a category or real account last.
    const sums = sumFigures(book, criteria, grouping).toSorted(
      (a, b) => Number(a.groupKey <= 0) - Number(b.groupKey <= 0) || b.amount - a.amount,
    )
    const names = recordNames(
      book,
      sums.map(({ groupKey }) => groupKey),
    )
    return sums.map(({ groupKey, amount, settled }) => ({
      category_name: names.get(groupKey) || unnamed(groupKey),
      amount: formatAmount(amount),
      settled,
    }))
  }
  const byCategory = listSums('category_id', () => '未分类')
  const receivedForSales = total(byCategory, 'amount')
  const receivables = book.sumApprovedBy(receivable, 'payee_id', { where: { date } }, 'amount')
  const receivablesTotal = total(receivables, 'amount')
  const approvedOnly = { where: { date, audit_status: auditStatuses.approved } }
  const incomeCustomFields = sumCustomFields(book, income, approvedOnly)
  const receivableCustomFields = sumCustomFields(book, receivable, approvedOnly)
  const toAmountRow = ({ category_name, amount }: (typeof byCategory)[number]) => ({ category_name, amount })
  const isNotZero = ({ amount }: { amount: string }) => Number(amount) !== 0
  return {
    Total_Turnover: formatAmount(receivedForSales + receivablesTotal),
    Total_Income: formatAmount(receivedForSales),
    Total_ChargeAmount: formatAmount(book.totals(income, approvedOnly, 'charge_amount').charge_amount),
    Total_Receivable: formatAmount(receivablesTotal),
    card_consume_amount: formatAmount(sumCardPayments(book, date)),
    received_amount: formatAmount(-total(byCategory, 'settled')), // money that has settled debts
    prereceivable_amount: formatAmount(sumLedgerChanges(book, 'prereceivable', date)),
    PayTypeStatisticList: listSums('paytype_id', (groupKey) => pseudoAccountNames.get(groupKey) ?? '')
      .filter(isNotZero)
      .map(toAmountRow),
    IncomeTypeStatisticList: byCategory.filter(isNotZero).map(toAmountRow),
    ReceivableStatisticList: receivables
      .filter(({ amount }) => amount)
      .map(({ name, amount }) => ({ payee_name: name || '未填写', receivable_amount: formatAmount(amount) })),
    ...(incomeCustomFields.length && { IncomeNumberStatisticList: incomeCustomFields }),
    ...(receivableCustomFields.length && { ReceivableNumberStatisticList: receivableCustomFields }),
  }
}

/** Sums what members have paid from the balance of their cards, in yuan. */
const sumCardPayments = (book: Book, { from, to }: Range): number =>
  book.query<{ amount: number }>(
    `select yuan(total(-amount)) as amount from effects
     where book = @book and ledger = 'memberBalance' and flow = ${balanceFlows.spent} and date >= @from and date <= @to || '~'${visiblePostingsOnly(book)}`,
    { from: from || '', to: to || '9999' },
  )[0]!.amount

export const FinanceService = {
  AdvanceStatistic: actionWithRight('statistics_advanced.show', periodReport),
  TurnoverStatistic: actionWithRight('statistics_turnover.show', turnoverReport),
} satisfies Actions
