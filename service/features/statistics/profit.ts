import { categoryStatuses } from '../../../src/shared/categoryTypes'
import { profitModes } from '../../../src/shared/profit'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, round, parsePage, formatAmount } from '../../core'
import { recordNames } from '../../core/links'
import { category } from '../../records/masterData/categories'
import {
  type ProfitCriteria,
  type ProfitFigures,
  type FigureGrouping,
  calculateFiguresByGroup,
  calculateProfit,
  sumFigures,
} from '../../records/money/profitFigures'
import {
  type ProfitFigure,
  type CategorizedKind,
  categorizedKinds,
  profitSigns,
  profitBases,
} from '../../records/money/profitTerms'

// Service actions for the company's profit: in total, by category, by project and by department. On the accrual basis, deals
// count by their date; on the cash basis, only money that was paid counts.

/** For each kind of record: the request field with its categories, and their type. */
const categoryFilters: Record<CategorizedKind, { field: string; type: string }> = {
  income: { field: 'incometype_ids', type: 'incometype' },
  expenditure: { field: 'expendituretype_ids', type: 'expendituretype' },
  receivable: { field: 'receivabletype_ids', type: 'receivabletype' },
  payable: { field: 'payabletype_ids', type: 'payabletype' },
  reimbursement: { field: 'reimbursement_ids', type: 'expendituretype' },
}
/** Figures that count only if their request field is 1. */
const optionalFigures: Record<string, ProfitFigure> = {
  payroll: 'total_payroll',
  piecework: 'total_payroll_peicework',
  timework: 'total_payroll_timework',
  commission: 'total_commission',
  inbound: 'total_inbound',
  outbound: 'total_outbound',
}

/**
 * Converts a request field with category ids to numbers. Returns undefined if the field selects all categories.
 * - `ids`: ids separated by commas, or "-1" for all categories. Don't pass an empty text.
 * - A list that contains every top-level category also selects all. With `ignoresDisabled`, disabled categories may be
 *   missing.
 */
export function parseCategoryIds(
  book: Book,
  category_type: string,
  ids: string,
  { ignoresDisabled = false } = {},
): number[] | undefined {
  if (ids === '-1') return
  const requestedIds = ids.split(',').map(Number)
  const status = ignoresDisabled ? categoryStatuses.shown : undefined
  const topLevelIds = book.ids(category, { where: { category_type, parent_id: 0, status } })
  const selectsAll = topLevelIds.every((id) => requestedIds.includes(id))
  return selectsAll ? undefined : requestedIds
}

const isCashBasis = ({ profit_statistics_mode }: RequestFields) =>
  profit_statistics_mode === String(profitModes.cash)

function profitCriteria(fields: RequestFields, book: Book): ProfitCriteria {
  const excludedFigures = Object.entries(optionalFigures)
    .filter(([field]) => Number(fields[field]) !== 1)
    .map(([, figure]) => figure)
  return {
    basis: isCashBasis(fields) ? profitBases.cash : profitBases.deal,
    start_time: fields.start_time,
    end_time: fields.end_time,
    payee_id: fields.payee_id,
    project: Number(fields.project_id) || undefined,
    includesOtherStockMovements: true,
    figures: (Object.keys(profitSigns) as ProfitFigure[]).filter(
      (figure) => !excludedFigures.includes(figure),
    ),
    categories: Object.fromEntries(
      categorizedKinds.map((kind) => {
        const { field, type } = categoryFilters[kind]
        const ids = fields[field]
        // An empty list leaves out the kind, undefined includes all of its categories.
        return [kind, ids ? parseCategoryIds(book, type, ids) : []]
      }),
    ),
  }
}

/** Formats an amount. The app hides the line of a number 0. */
const amountOrZero = (sum: number) => (round(sum) ? formatAmount(sum) : 0)

function profitByCategory(fields: RequestFields, { book }: Context) {
  const sums = sumFigures(book, profitCriteria(fields, book), 'category_id')
  const names = recordNames(
    book,
    sums.map(({ groupKey }) => groupKey),
  )
  /** Lists the amounts of a figure by category, the highest first. The amount without a category is last. */
  const list = (figure: ProfitFigure) =>
    sums
      .filter((sum) => sum.figure === figure && round(sum.amount))
      .toSorted((a, b) => Number(!a.groupKey) - Number(!b.groupKey) || b.amount - a.amount)
      .map(({ groupKey, amount }) => ({
        category_name: names.get(groupKey) || '未分类',
        amount: formatAmount(amount),
      }))
  const total = (figure: ProfitFigure, part: 'amount' | 'settled' = 'amount') =>
    round(sums.reduce((sum, row) => sum + (row.figure === figure ? row[part] : 0), 0))
  const figures = Object.fromEntries(
    (Object.keys(profitSigns) as ProfitFigure[]).map((figure) => [figure, total(figure)]),
  ) as ProfitFigures
  return {
    total_profit: formatAmount(calculateProfit(figures)),
    income_list: list('total_income'),
    total_income_amount: formatAmount(figures.total_income),
    expenditure_list: list('total_expense'),
    total_expenditure_amount: formatAmount(figures.total_expense),
    charge_amount: amountOrZero(figures.total_charge_amount),
    ...(!isCashBasis(fields) && {
      receivable_list: list('total_receivable'),
      total_receivable_amount: formatAmount(figures.total_receivable),
      total_income_amount_received: formatAmount(-total('total_income', 'settled')),
      receivable_bad_amount: amountOrZero(figures.receivable_bad_amount),
      payable_list: list('total_payable'),
      total_payable_amount: formatAmount(figures.total_payable),
      total_expenditure_amount_paid: formatAmount(-total('total_expense', 'settled')),
      payable_bad_amount: amountOrZero(figures.payable_bad_amount),
      reimbursement_list: list('total_reimbursement'),
      total_reimbursement_amount: formatAmount(figures.total_reimbursement),
      payroll_amount: amountOrZero(figures.total_payroll),
      payroll_piecework_amount: amountOrZero(figures.total_payroll_peicework),
      payroll_timework_amount: amountOrZero(figures.total_payroll_timework),
      commission_amount: amountOrZero(figures.total_commission),
      inbound_amount: amountOrZero(figures.total_inbound),
      outbound_amount: amountOrZero(figures.total_outbound),
    }),
  }
}

interface ProfitRow {
  groupKey: number
  name: string
  figures: ProfitFigures
  profit: number
}

/**
 * Returns the figures of each project or department, the most profitable first. Records without one are last, named
 * `unnamed`.
 */
function profitRows(
  grouping: FigureGrouping,
  unnamed: string,
  fields: RequestFields,
  book: Book,
): ProfitRow[] {
  const figuresById = calculateFiguresByGroup(book, profitCriteria(fields, book), grouping)
  const names = recordNames(book, [...figuresById.keys()])
  const rows = [...figuresById].map(([groupKey, exactFigures]) => {
    const figures = Object.fromEntries(
      Object.entries(exactFigures).map(([figure, sum]) => [figure, round(sum)]),
    ) as ProfitFigures
    return {
      groupKey,
      name: names.get(groupKey) || unnamed,
      figures,
      profit: round(calculateProfit(figures)),
    }
  })
  return rows
    .filter(({ figures }) => Object.values(figures).some(Boolean))
    .toSorted(
      (a, b) => Number(!a.groupKey) - Number(!b.groupKey) || b.profit - a.profit || a.groupKey - b.groupKey,
    )
}
const totalProfit = (rows: ProfitRow[]) => formatAmount(rows.reduce((sum, { profit }) => sum + profit, 0))

/** Returns the amounts that both reports contain. Their fields are numbered. */
const amountFields = ({ figures, profit }: ProfitRow) => ({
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

function profitByProject(fields: RequestFields, { book }: Context) {
  const rows = profitRows('project_id', '未关联项目', fields, book)
  const { size, offset } = parsePage(fields)
  const rowsOnPage = rows.slice(offset, offset + size)
  return {
    recordCount: rows.length,
    total_profit: totalProfit(rowsOnPage), // the app adds up the pages that it has loaded
    data_list: rowsOnPage.map((row) => ({
      project_name: row.name,
      ...amountFields(row),
      amount_13: formatAmount(row.figures.receivable_bad_amount),
      amount_14: formatAmount(row.figures.payable_bad_amount),
      amount_15: formatAmount(row.figures.total_payroll_peicework),
      amount_16: formatAmount(row.figures.total_payroll_timework),
    })),
  }
}

function profitByDepartment(fields: RequestFields, { book }: Context) {
  const rows = profitRows('department_id', '未关联部门', fields, book)
  return {
    total_profit: totalProfit(rows),
    data_list: rows.map((row) => {
      const { figures } = row
      return {
        department_name: row.name,
        ...amountFields(row),
        // This report has no fields for bad debts, piecework and timework. They are included in debts and payroll.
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
  ProfitStatistic2: actionWithRight('statistics_project_profit.show', profitByCategory),
  ProjectStatistic: actionWithRight('statistics_project_profit.show', profitByProject),
  DepartmentStatistic: actionWithRight('statistics_project_profit.show', profitByDepartment),
} satisfies Actions
