import { type Book, jsonPath, toSearchTerm } from '../../core'
import { income } from './bills'
import { debtFlows } from './debts'
import {
  type ProfitFigure,
  type CategorizedKind,
  type ProfitBasis,
  categorizedKinds,
  settlingBillKinds,
  profitSigns,
  profitTerms,
} from './profitTerms'

// Adds up the terms in `profitTerms.ts`, by project, department, category or account.

/** The field by which figures are grouped. */
export type FigureGrouping = 'project_id' | 'department_id' | 'category_id' | 'paytype_id'

export interface ProfitCriteria {
  /** First and last date of the records. `start_time1` and `end_time1` are the same for the time of their entry. */
  start_time?: string
  end_time?: string
  start_time1?: string
  end_time1?: string
  keyword?: string
  payee_id?: number | string
  /** Id of a project. 0: only records that belong to a project. Undefined: all records. */
  project?: number
  basis: ProfitBasis
  /** Whether stock movements outside the company's orders count. */
  includesOtherStockMovements?: boolean
  figures?: ProfitFigure[]
  /** Ids of the selected categories, for each kind of record that is filtered by category. */
  categories?: Partial<Record<CategorizedKind, number[]>>
}

/** A posting of the settled part of a debt: to the project or department of the bill, or of the debt. */
interface SettlementShift {
  /** The ledger has settled amounts below 0. */
  amount: 'e.amount' | '-e.amount'
  /** SQL for the project or department to which the amount is added. */
  place: (column: string) => string
}
const fromBill: SettlementShift = { amount: 'e.amount', place: (column) => `r.${column}` }
const toDebt: SettlementShift = {
  amount: '-e.amount',
  place: (column) => `iif(debt.${column} > 0, debt.${column}, r.${column})`,
}
/**
 * What a bill has settled of a debt counts only once, and for the project of the debt. Example: a customer owes 100 for the
 * garden since January, and pays 130 for the shop in March.
 *
 *                        garden             shop
 *     basis 1 (deal)     100 in January     30 in March
 *     basis 2 (payment)  100 in March       30 in March
 *
 * If the 100 belonged to no project, the shop would get 130, and the figures without a project would be 100 lower.
 */
const shiftsByBasis: Record<ProfitBasis, SettlementShift[]> = {
  1: [
    {
      amount: 'e.amount',
      place: (column) => `iif(debt.${column} > 0 or r.${column} = 0, r.${column}, 0)`,
    },
  ],
  2: [fromBill, toDebt],
  3: [fromBill, toDebt],
}

/** A join that finds the settlements `e`, each with its bill `r` and its `debt`. */
interface SettlementJoin {
  from: string
  condition: string
  /** A + before a column keeps SQLite from using the ledger's index, where the join itself finds fewer rows. */
  noIndex: '' | '+'
}
const joinFromBills =
  'records r cross join effects e on e.record = r.id cross join records debt on debt.id = e.item'
const settlementJoins = {
  all: {
    from: 'effects e cross join records r on r.id = e.record cross join records debt on debt.id = e.item',
    condition: 'true',
    noIndex: '',
  },
  /** Starts from the bills of one project. */
  bills: { from: joinFromBills, condition: 'r.project_id = @project and r.project_id > 0', noIndex: '+' },
  /** Starts from the debts of one project, whichever bills have settled them. */
  debts: {
    from: 'records debt cross join effects e on e.item = debt.id cross join records r on r.id = e.record',
    condition: 'debt.project_id = @project and debt.project_id > 0',
    noIndex: '',
  },
  /** Starts from the bills of one project whose debts belong to no project. */
  others: {
    from: joinFromBills,
    condition: 'r.project_id = @project and r.project_id > 0 and not debt.project_id > 0',
    noIndex: '+',
  },
} satisfies Record<string, SettlementJoin>
const joinsFor = (project: number | undefined, { place }: SettlementShift): SettlementJoin[] =>
  !project
    ? [settlementJoins.all]
    : place === toDebt.place
      ? [settlementJoins.debts, settlementJoins.others]
      : [settlementJoins.bills]

/**
 * SQL for the share of a settled amount that belongs to one part of a split bill. The shares are rounded to cents and add up
 * to the whole amount.
 */
const shareUpTo = (
  comparison: string,
) => `round(e.amount * (select total(value ->> ${jsonPath(income, 'paytype_list', 'money')})
  from json_each(r.fields, ${jsonPath(income, 'paytype_list')}) where key ${comparison} part.key) / r.amount)`
const partShare = `iif(part.value is null, e.amount, ${shareUpTo('<=')} - ${shareUpTo('<')})`

interface FigureQuery {
  /** Query with the columns `id`, `kind`, `date`, `figure`, `amount`, `of` (id of the group) and `settled`. */
  rows: string
  /** The same query for records with a group only, if it covers all records of a kind. */
  rowsWithGroup?: string
}

/**
 * Builds the queries for the records that count. A row is the amount of one record for one figure and one group: a project,
 * department, category or account. Settled parts of debts have rows of their own, with `settled` 1.
 */
function buildFigureQueries(criteria: ProfitCriteria, grouping: FigureGrouping): FigureQuery[] {
  const { basis, includesOtherStockMovements, figures, categories = {}, project } = criteria
  const isRequested = ({ figure }: { figure: ProfitFigure }) => !figures || figures.includes(figure)
  const hasAllCategories = !categories.income && !categories.expenditure

  // The parts of split bills are read only if they count separately.
  const countsParts = grouping === 'category_id' || grouping === 'paytype_id' || !hasAllCategories
  const hasParts = (kind: string) => countsParts && settlingBillKinds.some((bills) => bills.kind === kind)
  const joinParts = (kind: string) =>
    hasParts(kind)
      ? `left join json_each(iif(r.paytype_id = 0, r.fields, null), ${jsonPath(income, 'paytype_list')}) part`
      : ''
  const columnOrPart = (kind: string, column: string, field = column) =>
    hasParts(kind) ? `iif(part.value is null, r.${column}, part.value ->> '${field}')` : `r.${column}`

  const dateConditions = (day: string, from?: string, to?: string, bounds = ['@from', '@to']) => [
    ...(from ? [`${day} >= ${bounds[0]}`] : []),
    ...(to ? [`${day} <= ${bounds[1]} || '~'`] : []),
  ]
  const conditions = (kind: string, day: string, place: string, entered = 'r.add_time') =>
    [
      ...(criteria.keyword?.trim() ? ['instr(r.words, @keyword) > 0'] : []),
      ...dateConditions(day, criteria.start_time, criteria.end_time),
      ...dateConditions(entered, criteria.start_time1, criteria.end_time1, ['@from1', '@to1']),
      ...(Number(criteria.payee_id) > 0 ? ['r.payee_id = @payee and r.payee_id > 0'] : []),
      ...(project === undefined ? [] : [project ? `${place} = @project and ${place} > 0` : `${place} > 0`]),
      ...(categories[kind as CategorizedKind]
        ? [`${columnOrPart(kind, 'category_id')} in (select value from json_each(@${kind}))`]
        : []),
    ].join(' and ') || 'true'

  const groupsWholeBills = grouping === 'project_id' || grouping === 'department_id'
  const termQueries = profitTerms
    .filter(isRequested)
    .filter(
      (term) =>
        term.bases.includes(basis) &&
        (includesOtherStockMovements || !term.isOtherStockMovement) &&
        (hasAllCategories || !term.hasNoCategory),
    )
    .map(({ figure, kind, amount, condition, countsWriteOffs, usesEmployeeDepartment }) => {
      const partColumns: Record<string, string> = {
        'r.amount': columnOrPart(kind, 'amount', 'money'),
        'r.charge_amount': columnOrPart(kind, 'charge_amount'),
      }
      const employeeDepartment = '(select department_id from main.records where id = r.employee_id)'
      // A part of a split bill has its own account and category, but the project and department of the bill.
      const group =
        usesEmployeeDepartment && grouping === 'department_id'
          ? employeeDepartment
          : groupsWholeBills
            ? `r.${grouping}`
            : columnOrPart(kind, grouping)
      const day = countsWriteOffs ? 'e.date' : 'r.date'
      const entered = countsWriteOffs
        ? '(select add_time from main.records where id = e.record)'
        : 'r.add_time'
      const joinWriteOffs = `cross join effects e on e.book = r.book and e.ledger = '${kind}' and e.item = r.id
        and e.flow = ${debtFlows.writtenOff}`
      const selectRows = (
        where: string,
        noIndex = '',
      ) => `select r.id, r.kind, ${day} as date, '${figure}' as figure, ${partColumns[amount] ?? amount} as amount,
          coalesce(${group}, 0) as of, 0 as settled from records r ${countsWriteOffs ? joinWriteOffs : joinParts(kind)}
        where ${noIndex}r.book = @book and ${noIndex}r.kind = '${kind}' and r.deleted = 0 and r.audit_status = 3
          and ${conditions(kind, day, 'r.project_id', entered)} and ${where}`
      const rows = selectRows(condition ?? 'true')
      if (condition) return { rows }
      // SQLite finds the records of projects by an index of their own.
      const rowsWithGroup =
        grouping === 'project_id'
          ? selectRows('r.project_id > 0', '+')
          : `select * from (${rows}) where of <> 0`
      return { rows, rowsWithGroup }
    })

  // On bases 2 and 3, settlements only move amounts from one project or department to another.
  const shifts = basis === 1 || groupsWholeBills || project !== undefined ? shiftsByBasis[basis] : []
  const settlementQueries = settlingBillKinds.filter(isRequested).flatMap(({ figure, kind, ledger }) =>
    shifts.flatMap((shift) =>
      joinsFor(project, shift).map(({ from, condition, noIndex }) => ({
        rows: `select r.id, r.kind, e.date, '${figure}' as figure,
            yuan(${hasParts(kind) ? shift.amount.replace('e.amount', partShare) : shift.amount}) as amount,
            coalesce(${groupsWholeBills ? shift.place(grouping) : columnOrPart(kind, grouping)}, 0) as of, 1 as settled
          from ${from} ${joinParts(kind)}
          where ${condition} and ${noIndex}e.book = @book and ${noIndex}e.ledger = '${ledger}' and e.flow = ${debtFlows.paid}
            ${basis === 2 ? '' : `and r.kind = '${kind}'`} and ${conditions(kind, 'e.date', shift.place('project_id'))}`,
      })),
    ),
  )
  return [...termQueries, ...settlementQueries]
}
const queryParameters = (criteria: ProfitCriteria) => ({
  project: criteria.project ?? 0,
  payee: Number(criteria.payee_id) || 0,
  keyword: toSearchTerm(criteria.keyword),
  from: criteria.start_time || '',
  to: criteria.end_time || '9999',
  from1: criteria.start_time1 || '',
  to1: criteria.end_time1 || '9999',
  ...Object.fromEntries(
    categorizedKinds.map((kind) => [kind, JSON.stringify(criteria.categories?.[kind] ?? [])]),
  ),
})

export interface FigureSum {
  of: number
  figure: ProfitFigure
  amount: number
  /** The part of `amount` that comes from settled debts. */
  settled: number
}
/**
 * Builds the query that adds up the rows of one figure. Most rows may have no group. They are added up separately, because
 * sorting them for `group by` is slow.
 */
const sumQuery = ({ rows, rowsWithGroup }: FigureQuery) =>
  `select of, figure, total(amount) as amount, settled from (${rowsWithGroup ?? rows}) group by of` +
  (rowsWithGroup
    ? ` union all select 0, figure, total(amount), settled from (${rows}) where of = 0 having count(*)`
    : '')

/**
 * Returns profit figures as a flat list. Each row contains one figure of one group, such as the income of a project.
 * `grouping` is the field by which records are grouped, such as 'project_id' or 'category_id'.
 *
 * A row contains:
 * - `of`: the id of the group. 0 for records without a group.
 * - `figure`: the name of the figure, such as 'total_income'.
 * - `amount`: the sum of the figure, in yuan. It includes `settled`.
 * - `settled`: the part of `amount` that comes from settled debts.
 *   - `criteria.basis` 1: a negative number or 0. What bills have settled is deducted, because the debts count themselves.
 *   - `criteria.basis` 2 or 3: what settlements have moved from other groups to this one. Negative if moved away from it.
 */
export const sumFigures = (book: Book, criteria: ProfitCriteria, grouping: FigureGrouping) =>
  book.query<FigureSum>(
    `select of, figure, total(amount) as amount, total(amount) filter (where settled) as settled
     from (${buildFigureQueries(criteria, grouping).map(sumQuery).join(' union all ')}) group by of, figure`,
    queryParameters(criteria),
  )

export type ProfitFigures = Record<ProfitFigure, number>
const noFigures = Object.fromEntries(Object.keys(profitSigns).map((name) => [name, 0])) as ProfitFigures

/**
 * Returns the profit figures of each project, department, category or account, in yuan. `grouping` is the field by which
 * records are grouped, such as 'project_id'. The keys of the map are the values of that field. The key 0 is for records
 * without a value. Groups without any figure are missing in the map.
 */
export function calculateFiguresByGroup(
  book: Book,
  criteria: ProfitCriteria,
  grouping: FigureGrouping,
): Map<number, ProfitFigures> {
  const figuresById = new Map<number, ProfitFigures>()
  for (const { of, figure, amount } of sumFigures(book, criteria, grouping))
    figuresById.set(of, { ...(figuresById.get(of) ?? noFigures), [figure]: amount })
  return figuresById
}

/**
 * Calculates the profit figures of projects, in yuan. Returns a function that takes the id of a project and returns its
 * figures. With `projectId`, only this project is calculated, otherwise all projects.
 */
export function calculateProjectFigures(
  book: Book,
  criteria: ProfitCriteria,
  projectId = 0,
): (projectId: number) => ProfitFigures {
  const figuresById = calculateFiguresByGroup(book, { ...criteria, project: projectId }, 'project_id')
  return (id) => figuresById.get(id) ?? noFigures
}

/** Returns the profit in yuan: income and other gains minus all costs. */
export const calculateProfit = (figures: ProfitFigures) =>
  (Object.keys(profitSigns) as ProfitFigure[]).reduce(
    (sum, name) => sum + profitSigns[name] * figures[name],
    0,
  )

/**
 * Lists the records that are included in the profit figures of a project, newest first. If `projectId` is 0, lists the
 * records of all projects. `kinds` are the kinds of record to list, such as 'income'. `count` in each row is the number of
 * records on all pages.
 */
export function listRecordsInFigures(
  book: Book,
  criteria: ProfitCriteria,
  projectId: number,
  kinds: string[],
  pageSize: number,
  offset: number,
) {
  const rows = buildFigureQueries({ ...criteria, project: projectId }, 'project_id').map(
    (query) => query.rows,
  )
  return book.query<{ id: number; kind: string; date: string; amount: number; name: string; count: number }>(
    `select counted.id, counted.kind, counted.date, counted.amount, count(*) over () as count,
       coalesce(nullif(fields ->> 'payee_name', ''), fields ->> 'employee_name', '') as name
     from (select id, kind, date, total(amount) as amount
       from (${rows.join(' union all ')}) group by id) counted
       join records on records.id = counted.id
     where abs(counted.amount) >= 0.005 and counted.kind in (select value from json_each(@kinds))
     order by counted.date desc, counted.id desc limit @size offset @offset`,
    {
      ...queryParameters({ ...criteria, project: projectId }),
      kinds: JSON.stringify(kinds),
      size: pageSize,
      offset,
    },
  )
}

/**
 * Returns the ids of all income and expense bills of a project, including bills that paid its receivables and payables.
 * Returns an empty array without `projectId`.
 */
export const findProjectBillIds = (book: Book, projectId: string | undefined): number[] =>
  book
    .query<{ id: number }>(
      `select id from records
       where book = @book and kind in ('income', 'expenditure') and project_id = @project and project_id > 0
       union select e.record from records debt cross join effects e on e.item = debt.id
       where debt.project_id = @project and debt.project_id > 0
         and e.book = @book and e.ledger in ('receivable', 'payable') and e.flow = ${debtFlows.paid}`,
      { project: Number(projectId) || 0 },
    )
    .map(({ id }) => id)
