import { daysInMonth } from '../../../src/shared/calendar'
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
import { answerSums } from '../../records/basics/answers'
import { expenditure, income } from '../../records/money/bills'
import { receivable } from '../../records/money/debts'
import { type Asked, sumsOf } from '../../records/money/figures'
import { chosenIn } from './profit'

// What came in, went out, was owed and was paid in advance, over a day, a month, a year or any range. Money counts once:
// debts and advances with what their ledgers have moved in that time.

const units = { 1: 'day', 2: 'month', 3: 'year' } as const
type Unit = keyof typeof units

/** The first, or the last, day of what a date names: 2024-2 is a whole month. */
function edge(date: string, last: boolean): string {
  const [year = '', month, day] = date.split('-')
  if (!year) return ''
  const parts = [month ?? (last ? 12 : 1), day ?? (last ? daysInMonth(Number(year), Number(month ?? 12)) : 1)]
  return [year, ...parts.map((part) => String(part).padStart(2, '0'))].join('-')
}

/** From one date to another. */
export const rangeOf = ({ start_time = '', end_time = '' }: RequestFields): Range => ({
  from: edge(start_time, false),
  to: edge(end_time, true),
})

/** The whole day, month or year in which a date lies. */
function periodOf({ start_time = '' }: RequestFields, unit: Unit): Range {
  const named = start_time.split('-', 4 - unit).join('-')
  return rangeOf({ start_time: named, end_time: named })
}

const total = <Row extends object>(rows: Row[], of: keyof Row & string) =>
  round(rows.reduce((sum, row) => sum + Number(row[of]), 0))

/** Amounts by what they belong to; those without are told last. */
const named = (rows: { of: string | number; name: string; money: number }[], without: string) =>
  rows
    .toSorted((a, b) => Number(!a.of) - Number(!b.of))
    .map(({ of, name, money }) => ({ category_name: of ? name : without, amount: formatAmount(money) }))

/** What a ledger has moved in some time. */
export const movedIn = (book: Book, ledger: string, { from, to }: Range): number =>
  book.query<{ sum: number }>(
    `select yuan(total(amount - charge)) as sum from effects
     where book = @book and ledger = @ledger and date >= @from and date <= @to || '~'`,
    { ledger, from: from || '', to: to || '9999' },
  )[0]!.sum

/** The same by counterparty: the largest sum first. */
function moved(book: Book, ledger: string, { from, to }: Range) {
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

type Kinds = typeof income | typeof expenditure
type Part = 'category_id' | 'sponsor_id' | 'payee_id' | (typeof units)[Unit]
type Bills = ReturnType<typeof billsOf>

/** The bills of one side that a question asks for. */
function billsOf(book: Book, kind: Kinds, where: object) {
  const by = (of: Part) => book.sumsBy(kind, of, { where }, 'money', 'charge_amount')
  const byCategory = by('category_id')
  return {
    by,
    money: total(byCategory, 'money'),
    charge: total(byCategory, 'charge_amount'),
    categories: named(byCategory, '未分类'),
    sponsors: named(by('sponsor_id'), '未填写'),
    numbers: answerSums(book, kind, { where: { ...where, audit_status: 3 } }),
  }
}

/** What both sides come to by one of their parts. */
function together(received: Bills, spent: Bills, by: Part) {
  const rows = new Map<
    number | string,
    { of: number | string; name: string; income: number; expenditure: number }
  >()
  for (const [side, bills] of Object.entries({ income: received, expenditure: spent }))
    for (const { of, name, money } of bills.by(by))
      rows.set(of, { ...(rows.get(of) ?? { of, name, income: 0, expenditure: 0 }), [side]: money })
  return [...rows.values()]
}

function statistic(fields: RequestFields, { book }: Context) {
  const unit = (Number(fields.stat_type) in units ? Number(fields.stat_type) : 1) as Unit
  // The report of a period names a day in it, and no handler; other reports name a handler or don't speak of any.
  const isPeriod = fields.sponsor_id === '0' && fields.start_time === fields.end_time
  const date = isPeriod ? periodOf(fields, unit) : rangeOf(fields)
  const categories = (type: string, ids = '') => (ids ? chosenIn(book, type, ids, 1) : undefined)
  const [category_id, spentOn] = [
    categories('incometype', fields.incometype_ids),
    categories('expendituretype', fields.expendituretype_ids),
  ]
  const concerning = {
    sponsor_id: Number(fields.sponsor_id) || undefined,
    project_id: Number(fields.project_id) || undefined,
  }
  const received = billsOf(book, income, { date, ...concerning, category_id })
  const spent = billsOf(book, expenditure, { date, ...concerning, category_id: spentOn })
  const isWhole = !category_id && !spentOn && !concerning.sponsor_id && !concerning.project_id
  return {
    TotalSum_Income: formatAmount(received.money),
    TotalSum_Expenditure: formatAmount(spent.money),
    TotalSum_Profit: formatAmount(received.money - spent.money),
    IncomeChargeAmount: formatAmount(received.charge),
    ExpenditureChargeAmount: formatAmount(spent.charge),
    StatisticList: together(received, spent, units[unit])
      .toSorted((a, b) => (a.of < b.of ? -1 : 1))
      .map(({ of, income, expenditure }) => ({
        date: of,
        income: formatAmount(income),
        expenditure: formatAmount(expenditure),
        profit: formatAmount(income - expenditure),
      })),
    IncomeTypeStatisticList: received.categories,
    ExpenditureTypeStatisticList: spent.categories,
    IncomeSponsorStatisticList: received.sponsors,
    ExpenditureSponsorStatisticList: spent.sponsors,
    ...(received.numbers.length && { IncomeNumberStatisticList: received.numbers }),
    ...(spent.numbers.length && { ExpenditureNumberStatisticList: spent.numbers }),
    // Debts, advances and the charges of other money have neither handlers nor such categories.
    ...(isWhole && besides(book, date, received, spent)),
  }
}

/** What else belongs to the figures of a day, a month or a year. */
function besides(book: Book, date: Range, received: Bills, spent: Bills) {
  const owed = moved(book, 'receivable', date)
  const owing = moved(book, 'payable', date)
  const paidAhead = moved(book, 'prereceivable', date)
  const paidOut = moved(book, 'prepayable', date)
  const kinds = ['prereceivable', 'prepayable', 'investment', 'dividend', 'transfer']
  const charges = book.query<{ kind: string; charge: number }>(
    `select kind, total(charge_amount) as charge from records
     where book = @book and kind in (select value from json_each(@kinds)) and deleted = 0 and audit_status = 3
       and date >= @from and date <= @to || '~'
       and (kind <> 'transfer' or paytype_id in (select id from records where kind = 'account')) group by kind`,
    { kinds: JSON.stringify(kinds), from: date.from || '', to: date.to || '9999' },
  )
  const charge = (of: string) => charges.find(({ kind }) => kind === of)?.charge ?? 0
  const charged = received.charge + spent.charge + total(charges, 'charge')
  return {
    ...formatAmounts({
      Profit: received.money + owed.sum - spent.money - owing.sum - charged,
      Total_Receivable: owed.sum,
      Total_Payable: owing.sum,
      Total_ReceivablePayable: owed.sum - owing.sum,
      Total_PreReceivable: paidAhead.sum,
      Total_PrePayable: paidOut.sum,
      Total_PreReceivablePayable: paidAhead.sum - paidOut.sum,
      TotalChargeAmount: charged,
      PreReceivableChargeAmount: charge('prereceivable'),
      PrePayableChargeAmount: charge('prepayable'),
      InvestmentChargeAmount: charge('investment'),
      BonusChargeAmount: charge('dividend'),
      TransferChargeAmount: charge('transfer'),
    }),
    RecevableStatisticList: owed.list,
    PayableStatisticList: owing.list,
    PreRecevableStatisticList: paidAhead.list,
    PrePayableStatisticList: paidOut.list,
    PayeeIncomeExpenditureList: together(received, spent, 'payee_id')
      .toSorted(
        (a, b) => Number(!a.of) - Number(!b.of) || b.income + b.expenditure - a.income - a.expenditure,
      )
      .map(({ name, income, expenditure }) => ({
        name: name || '未填写',
        income_amount: formatAmount(income),
        expenditure_amount: formatAmount(expenditure),
      })),
  }
}

/** What stands in an account's place where something else pays. */
const payments = new Map([
  [-1, '预收款抵扣'],
  [0, '未填写'],
])

/** What was sold: money that came in for it, and what is owed for it in full. What settles debts is told apart. */
function turnover(fields: RequestFields, { book }: Context) {
  const { start_time, end_time } = fields
  const date = { from: start_time, to: end_time }
  const asked: Asked = { view: 1, start_time, end_time, figures: ['total_income'] }
  const lines = (by: 'category_id' | 'paytype_id', without: (of: number) => string) => {
    const sums = sumsOf(book, asked, by).toSorted(
      (a, b) => Number(a.of <= 0) - Number(b.of <= 0) || b.amount - a.amount,
    )
    const names = recordNames(
      book,
      sums.map(({ of }) => of),
    )
    return sums.map(({ of, amount, settled }) => ({
      category_name: names.get(of) || without(of),
      amount: formatAmount(amount),
      settled,
    }))
  }
  const byCategory = lines('category_id', () => '未分类')
  const cash = total(byCategory, 'amount')
  const owed = book.sumsBy(receivable, 'payee_id', { where: { date } }, 'amount')
  const counted = { where: { date, audit_status: 3 } }
  const numbers = {
    income: answerSums(book, income, counted),
    receivable: answerSums(book, receivable, counted),
  }
  const shown = ({ category_name, amount }: (typeof byCategory)[number]) => ({ category_name, amount })
  const isThere = ({ amount }: { amount: string }) => Number(amount) !== 0
  return {
    Total_Turnover: formatAmount(cash + total(owed, 'amount')),
    Total_Income: formatAmount(cash),
    Total_ChargeAmount: formatAmount(book.totals(income, counted, 'charge_amount').charge_amount),
    Total_Receivable: formatAmount(total(owed, 'amount')),
    card_consume_amount: formatAmount(paidByCard(book, date)),
    received_amount: formatAmount(-total(byCategory, 'settled')),
    prereceivable_amount: formatAmount(movedIn(book, 'prereceivable', date)),
    PayTypeStatisticList: lines('paytype_id', (of) => payments.get(of) ?? '')
      .filter(isThere)
      .map(shown),
    IncomeTypeStatisticList: byCategory.filter(isThere).map(shown),
    ReceivableStatisticList: owed
      .filter(({ amount }) => amount)
      .map(({ name, amount }) => ({ payee_name: name || '未填写', receivable_amount: formatAmount(amount) })),
    ...(numbers.income.length && { IncomeNumberStatisticList: numbers.income }),
    ...(numbers.receivable.length && { ReceivableNumberStatisticList: numbers.receivable }),
  }
}

/** What members have paid out of the balance of their cards. */
const paidByCard = (book: Book, { from, to }: Range): number =>
  book.query<{ amount: number }>(
    `select yuan(total(-amount)) as amount from effects
     where book = @book and ledger = 'memberBalance' and flow = 2 and date >= @from and date <= @to || '~'${visiblePostingsOnly(book)}`,
    { from: from || '', to: to || '9999' },
  )[0]!.amount

export const FinanceService = {
  AdvanceStatistic: actionWithRight('statistics_advanced.show', statistic),
  TurnoverStatistic: actionWithRight('statistics_turnover.show', turnover),
} satisfies Actions
