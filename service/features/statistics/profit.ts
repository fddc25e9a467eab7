import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, round, parsePage, formatAmount } from '../../core'
import { recordNames } from '../../core/links'
import { category } from '../../records/basics/categories'
import {
  type Asked,
  type Figures,
  type Grouping,
  figuresBy,
  periodProfit,
  sumsOf,
} from '../../records/money/figures'
import { type Figure, type Filed, filed, signs } from '../../records/money/terms'

// What the company earns: as a whole, by category, by project and by department. On the accrual basis what was agreed on
// counts by its day, on the cash basis only money that has moved.

/** The categories by which a filter chooses records of a kind. */
const lists: Record<Filed, { field: string; type: string }> = {
  income: { field: 'incometype_ids', type: 'incometype' },
  expenditure: { field: 'expendituretype_ids', type: 'expendituretype' },
  receivable: { field: 'receivabletype_ids', type: 'receivabletype' },
  payable: { field: 'payabletype_ids', type: 'payabletype' },
  reimbursement: { field: 'reimbursement_ids', type: 'expendituretype' },
}
/** What a filter counts only where it is switched on. */
const switches: Record<string, Figure> = {
  payroll: 'total_payroll',
  piecework: 'total_payroll_peicework',
  timework: 'total_payroll_timework',
  commission: 'total_commission',
  inbound: 'total_inbound',
  outbound: 'total_outbound',
}

/** The categories that a list names; nothing to say where it names every one: then what has none counts, too. */
export function chosenIn(
  book: Book,
  category_type: string,
  ids: string,
  status?: number,
): number[] | undefined {
  if (ids === '-1') return
  const chosen = ids.split(',').map(Number)
  const offered = book.ids(category, { where: { category_type, parent_id: 0, status } })
  return offered.every((id) => chosen.includes(id)) ? undefined : chosen
}

const isCash = ({ profit_statistics_mode }: RequestFields) => profit_statistics_mode === '2'

function askedOf(fields: RequestFields, book: Book): Asked {
  const off = Object.entries(switches).flatMap(([name, figure]) =>
    Number(fields[name]) === 1 ? [] : [figure],
  )
  return {
    view: isCash(fields) ? 3 : 1,
    start_time: fields.start_time,
    end_time: fields.end_time,
    payee_id: fields.payee_id,
    project: Number(fields.project_id) || undefined,
    inOut: true,
    figures: (Object.keys(signs) as Figure[]).filter((figure) => !off.includes(figure)),
    categories: Object.fromEntries(
      filed.map((kind) => {
        const ids = fields[lists[kind].field]
        return [kind, ids ? chosenIn(book, lists[kind].type, ids) : []]
      }),
    ),
  }
}

/** Nothing hides its line. */
const amount = (sum: number) => (round(sum) ? formatAmount(sum) : 0)

function byCategory(fields: RequestFields, { book }: Context) {
  const sums = sumsOf(book, askedOf(fields, book), 'category_id')
  const names = recordNames(
    book,
    sums.map(({ of }) => of),
  )
  const list = (figure: Figure) =>
    sums
      .filter((sum) => sum.figure === figure && round(sum.amount))
      .toSorted((a, b) => Number(!a.of) - Number(!b.of) || b.amount - a.amount)
      .map(({ of, amount }) => ({ category_name: names.get(of) || '未分类', amount: formatAmount(amount) }))
  const total = (figure: Figure, part: 'amount' | 'settled' = 'amount') =>
    round(sums.reduce((sum, each) => sum + (each.figure === figure ? each[part] : 0), 0))
  const figures = Object.fromEntries(
    (Object.keys(signs) as Figure[]).map((figure) => [figure, total(figure)]),
  ) as Figures
  return {
    total_profit: formatAmount(periodProfit(figures)),
    income_list: list('total_income'),
    total_income_amount: formatAmount(figures.total_income),
    expenditure_list: list('total_expense'),
    total_expenditure_amount: formatAmount(figures.total_expense),
    charge_amount: amount(figures.total_charge_amount),
    ...(!isCash(fields) && {
      receivable_list: list('total_receivable'),
      total_receivable_amount: formatAmount(figures.total_receivable),
      total_income_amount_received: formatAmount(-total('total_income', 'settled')),
      receivable_bad_amount: amount(figures.receivable_bad_amount),
      payable_list: list('total_payable'),
      total_payable_amount: formatAmount(figures.total_payable),
      total_expenditure_amount_paid: formatAmount(-total('total_expense', 'settled')),
      payable_bad_amount: amount(figures.payable_bad_amount),
      reimbursement_list: list('total_reimbursement'),
      total_reimbursement_amount: formatAmount(figures.total_reimbursement),
      payroll_amount: amount(figures.total_payroll),
      payroll_piecework_amount: amount(figures.total_payroll_peicework),
      payroll_timework_amount: amount(figures.total_payroll_timework),
      commission_amount: amount(figures.total_commission),
      inbound_amount: amount(figures.total_inbound),
      outbound_amount: amount(figures.total_outbound),
    }),
  }
}

interface Entry {
  of: number
  name: string
  figures: Figures
  profit: number
}

/** Projects or departments, the most profitable first; what belongs to none of them stands at the end. */
function entriesBy(by: Grouping, without: string, fields: RequestFields, book: Book): Entry[] {
  const found = figuresBy(book, askedOf(fields, book), by)
  const names = recordNames(book, [...found.keys()])
  return [...found]
    .map(([of, sums]) => {
      const figures = Object.fromEntries(
        Object.entries(sums).map(([figure, sum]) => [figure, round(sum)]),
      ) as Figures
      return { of, name: names.get(of) || without, figures, profit: round(periodProfit(figures)) }
    })
    .filter(({ figures }) => Object.values(figures).some(Boolean))
    .toSorted((a, b) => Number(!a.of) - Number(!b.of) || b.profit - a.profit || a.of - b.of)
}
const sumOf = (entries: Entry[]) => formatAmount(entries.reduce((sum, { profit }) => sum + profit, 0))

const amounts = ({ figures, profit }: Entry) => ({
  profit: formatAmount(profit),
  amount_1: formatAmount(figures.total_income),
  amount_2: formatAmount(figures.total_expense),
  amount_3: formatAmount(figures.total_receivable),
  amount_4: formatAmount(figures.total_payable),
  amount_7: formatAmount(figures.total_payroll),
  amount_8: formatAmount(figures.total_reimbursement),
  amount_9: formatAmount(figures.total_inbound),
  amount_10: formatAmount(figures.total_outbound),
  amount_11: formatAmount(figures.total_commission),
  amount_12: formatAmount(figures.total_charge_amount),
})

function byProject(fields: RequestFields, { book }: Context) {
  const entries = entriesBy('project_id', '未关联项目', fields, book)
  const { size, offset } = parsePage(fields)
  const page = entries.slice(offset, offset + size)
  return {
    recordCount: entries.length,
    total_profit: sumOf(page),
    data_list: page.map((entry) => ({
      project_name: entry.name,
      ...amounts(entry),
      amount_13: formatAmount(entry.figures.receivable_bad_amount),
      amount_14: formatAmount(entry.figures.payable_bad_amount),
      amount_15: formatAmount(entry.figures.total_payroll_peicework),
      amount_16: formatAmount(entry.figures.total_payroll_timework),
    })),
  }
}

function byDepartment(fields: RequestFields, { book }: Context) {
  const entries = entriesBy('department_id', '未关联部门', fields, book)
  return {
    total_profit: sumOf(entries),
    data_list: entries.map((entry) => {
      const { figures } = entry
      return {
        department_name: entry.name,
        ...amounts(entry),
        // It has no lines for bad debts and for what work will be paid: these stand where they belong.
        amount_3: formatAmount(figures.total_receivable - figures.receivable_bad_amount),
        amount_4: formatAmount(figures.total_payable - figures.payable_bad_amount),
        amount_7: formatAmount(
          figures.total_payroll + figures.total_payroll_peicework + figures.total_payroll_timework,
        ),
      }
    }),
  }
}

export const FinanceService = {
  ProfitStatistic2: actionWithRight('statistics_project_profit.show', byCategory),
  ProjectStatistic: actionWithRight('statistics_project_profit.show', byProject),
  DepartmentStatistic: actionWithRight('statistics_project_profit.show', byDepartment),
} satisfies Actions
