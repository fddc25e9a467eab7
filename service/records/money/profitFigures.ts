import { auditStatuses } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { type Book, jsonPath, keywordCondition } from '../../core'
import { income } from './bills'
import { debtFlows } from './debts'
import {
  type ProfitFigure,
  type ProfitTerm,
  type CategorizedKind,
  type ProfitBasis,
  categorizedKinds,
  settlingBillKinds,
  profitSigns,
  profitTerms,
  profitBases,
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

/** Returns whether the figures are restricted to a period, by the dates of the records or by the time of their entry. */
const hasPeriod = ({ start_time, end_time, start_time1, end_time1 }: ProfitCriteria): boolean =>
  !!(start_time || end_time || start_time1 || end_time1)

/**
 * What a bill has settled of a debt counts only once, and for the project of the debt. Example: a customer owes 100 for the
 * garden since January, and pays 130 for the shop in March.
 *
 *                        garden             shop
 *     basis 1 (deal)     100 in January     30 in March
 *     basis 2 (payment)  100 in March       30 in March
 *
 * If the 100 belonged to no project, the shop would get 130, and the figures without a project would be 100 lower.
 *
 * This also holds for users who may see only one of the two projects: they see the amount if they could see such a bill there.
 *
 * `signs` selects the postings for a settled amount: 1 subtracts it, -1 adds it. `isForBill` is the SQL condition for a posting to the
 * project or department of the bill. Otherwise it is for that of the debt.
 */
const settlementPostings = {
  byDeal: {
    signs: 'select 1 as sign',
    isForBill: (column: string) => `(debt.${column} > 0 or r.${column} = 0)`,
  },
  byPayment: {
    signs: 'select 1 as sign union all select -1',
    isForBill: (column: string) => `(sign = 1 or not debt.${column} > 0)`,
  },
}

/** A join that finds the settlements `e`, each with its bill `r` and its `debt`. */
interface SettlementJoin {
  from: string
  condition: string
  /** A + before a column keeps SQLite from using the ledger's index, where the join itself finds fewer rows. */
  noIndex: '' | '+'
}
const settlementJoins = {
  all: {
    from: 'main.effects e cross join main.records r on r.id = e.record cross join main.records debt on debt.id = e.item',
    condition: 'true',
    noIndex: '',
  },
  /** Starts from the bills of one project. */
  bills: {
    from: 'main.records r cross join main.effects e on e.record = r.id cross join main.records debt on debt.id = e.item',
    condition: 'r.project_id = @project and r.project_id > 0',
    noIndex: '+',
  },
  /** Starts from the debts of one project that other bills have settled. */
  debts: {
    from: 'main.records debt cross join main.effects e on e.item = debt.id cross join main.records r on r.id = e.record',
    condition: 'debt.project_id = @project and debt.project_id > 0 and r.project_id is not debt.project_id',
    noIndex: '',
  },
} satisfies Record<string, SettlementJoin>
const joinsFor = (project: number | undefined, basis: ProfitBasis): SettlementJoin[] => {
  const { all, bills, debts } = settlementJoins
  if (!project) return [all]
  // If debts count on the day of the deal, a settlement only changes the project of the bill.
  return basis === profitBases.deal ? [bills] : [bills, debts]
}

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
  /** Query with the columns `id`, `kind`, `date`, `figure`, `amount`, `groupKey` (id of the group) and `settled`. */
  rows: string
  /** The same query for records with a group only, if it covers all records of a kind. */
  rowsWithGroup?: string
}

/**
 * Builds the queries for the records that count. A row is the amount of one record for one figure and one group: a project,
 * department, category or account. Settled parts of debts have rows of their own, with `settled` 1.
 */
function buildFigureQueries(book: Book, criteria: ProfitCriteria, grouping: FigureGrouping): FigureQuery[] {
  const { basis, includesOtherStockMovements, figures, categories = {}, project } = criteria
  const isRequested = ({ figure }: { figure: ProfitFigure }) => !figures || figures.includes(figure)
  const hasAllCategories = !categories.income && !categories.expenditure
  const recordSql = createRecordSql(criteria, grouping)

  const termQueries = profitTerms
    .filter(isRequested)
    .filter(
      (term) =>
        term.bases.includes(basis) &&
        (includesOtherStockMovements || !term.isOtherStockMovement) &&
        (hasAllCategories || !term.hasNoCategory),
    )
    .map((term) => buildTermQuery(term, grouping, recordSql))

  // Unless debts count on the day of the deal, settlements only move amounts from one project or department to another. These may
  // be hidden from the user.
  const countsSettlements =
    basis === profitBases.deal || isFieldOfWholeBill(grouping) || project !== undefined || book.isRestricted
  const joins = countsSettlements ? joinsFor(project, basis) : []
  const settlementQueries = settlingBillKinds.filter(isRequested).flatMap((bills) =>
    joins.map((join) => ({
      rows: buildSettlementQuery(book, bills, { join, basis, grouping }, recordSql),
    })),
  )
  const debtPaymentQueries =
    basis === profitBases.deal
      ? settlingBillKinds
          .filter(isRequested)
          .map((bills) => ({ rows: buildDebtPaymentQuery(bills, grouping, recordSql) }))
      : []
  const movesClaimPayments =
    basis === profitBases.deal &&
    hasPeriod(criteria) &&
    isRequested({ figure: 'total_expense' }) &&
    isRequested({ figure: 'total_reimbursement' })
  const claimPaymentQueries = movesClaimPayments
    ? buildClaimPaymentQueries(criteria, grouping, recordSql)
    : []
  return [...termQueries, ...settlementQueries, ...debtPaymentQueries, ...claimPaymentQueries]
}

/** A part of a split bill has its own account and category, but the project and department of the bill. */
const isFieldOfWholeBill = (grouping: FigureGrouping) =>
  grouping === 'project_id' || grouping === 'department_id'

/**
 * Creates functions that build SQL for the records `r` of a kind. If the parts of split bills count separately, each part is
 * a separate row, with its values in `part`.
 */
function createRecordSql(criteria: ProfitCriteria, grouping: FigureGrouping) {
  const { categories = {}, project } = criteria
  // The parts of split bills are read only if they count separately.
  const countsParts = !isFieldOfWholeBill(grouping) || !!categories.income || !!categories.expenditure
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
  /** The criteria of the report. The arguments are SQL for the date, the project, the time of entry and the counterparty of a row. */
  const conditions = (
    kind: string,
    day: string,
    projectId: string,
    entered = 'r.add_time',
    payeeId = 'r.payee_id',
  ) =>
    [
      ...(criteria.keyword?.trim() ? [keywordCondition(criteria.keyword, 'r.words')[0]] : []),
      ...dateConditions(day, criteria.start_time, criteria.end_time),
      // The + keeps SQLite from searching all records by their time of entry, in place of those of the project.
      ...dateConditions(`${project ? '+' : ''}${entered}`, criteria.start_time1, criteria.end_time1, [
        '@from1',
        '@to1',
      ]),
      ...(Number(criteria.payee_id) > 0 ? [`${payeeId} = @payee and ${payeeId} > 0`] : []),
      ...(project === undefined
        ? []
        : [project ? `${projectId} = @project and ${projectId} > 0` : `${projectId} > 0`]),
      ...(categories[kind as CategorizedKind]
        ? [`${columnOrPart(kind, 'category_id')} in (select value from json_each(@${kind}))`]
        : []),
    ].join(' and ') || 'true'
  return { hasParts, joinParts, columnOrPart, conditions }
}
type RecordSql = ReturnType<typeof createRecordSql>
type SettlingBills = (typeof settlingBillKinds)[number]

/** Builds the query for the records of one profit term. Write-offs have the date and the time of entry of the write-off. */
function buildTermQuery(
  { figure, kind, amount, condition, countsWriteOffs, usesEmployeeDepartment }: ProfitTerm,
  grouping: FigureGrouping,
  { joinParts, columnOrPart, conditions }: RecordSql,
): FigureQuery {
  const partColumns: Record<string, string> = {
    'r.amount': columnOrPart(kind, 'amount', 'money'),
    'r.charge_amount': columnOrPart(kind, 'charge_amount'),
  }
  const groupColumn = isFieldOfWholeBill(grouping) ? `r.${grouping}` : columnOrPart(kind, grouping)
  const groupId =
    usesEmployeeDepartment && grouping === 'department_id'
      ? "(select id from records where id = r.fields ->> 'employee_department_id')" // 0 if the user can't see it
      : groupColumn
  const day = countsWriteOffs ? 'e.date' : 'r.date'
  const entered = countsWriteOffs ? '(select add_time from main.records where id = e.record)' : 'r.add_time'
  const joinWriteOffs = `cross join effects e on e.book = r.book and e.ledger = '${kind}' and e.item = r.id
        and e.flow = ${debtFlows.writtenOff}`
  const selectRows = (
    where: string,
    noIndex = '',
  ) => `select r.id, r.kind, ${day} as date, '${figure}' as figure, ${partColumns[amount] ?? amount} as amount,
          coalesce(${groupId}, 0) as groupKey, 0 as settled from records r ${countsWriteOffs ? joinWriteOffs : joinParts(kind)}
        where ${noIndex}r.book = @book and ${noIndex}r.kind = '${kind}' and r.deleted = 0 and r.audit_status = ${auditStatuses.approved}
          and ${conditions(kind, day, 'r.project_id', entered)} and ${where}`
  const rows = selectRows(condition ?? 'true')
  if (condition) return { rows }
  // SQLite finds the records of projects by an index of their own.
  const rowsWithGroup =
    grouping === 'project_id'
      ? selectRows('r.project_id > 0', '+')
      : `select * from (${rows}) where groupKey <> 0`
  return { rows, rowsWithGroup }
}

/** Builds the query for the debts that bills of one kind have settled. */
function buildSettlementQuery(
  book: Book,
  { figure, kind, ledger, debtCategory }: SettlingBills,
  { join, basis, grouping }: { join: SettlementJoin; basis: ProfitBasis; grouping: FigureGrouping },
  { hasParts, joinParts, columnOrPart, conditions }: RecordSql,
): string {
  const isByDeal = basis === profitBases.deal
  const { signs, isForBill } = settlementPostings[isByDeal ? 'byDeal' : 'byPayment']
  const amount = hasParts(kind) ? partShare : 'e.amount' // The ledger has settled amounts below 0.
  const placeOf = (column: string) => `iif(${isForBill(column)}, r.${column}, debt.${column})`
  const [project_id, department_id] = [placeOf('project_id'), placeOf('department_id')]
  const staysWithBill = `${isForBill('project_id')} and ${isForBill('department_id')}`
  // Users see what they have created themselves: the bill, or the debt if the amount is moved to its place.
  const owner = (column: string) => `iif(${staysWithBill}, r.${column}, debt.${column})`
  const groupId = isFieldOfWholeBill(grouping) ? placeOf(grouping) : columnOrPart(kind, grouping)
  // Within one project and department, both postings cancel out, unless the user sees only the bill or the debt, as its creator.
  const changesFigures = `(debt.project_id > 0 and debt.project_id is not r.project_id
    or debt.department_id > 0 and debt.department_id is not r.department_id
    or not ${book.couldSee('r', { id: '0', user_id: '0' })})`
  return `select r.id, r.kind, e.date, '${figure}' as figure, yuan(sign * ${amount}) as amount,
            coalesce(${groupId}, 0) as groupKey, 1 as settled
          from ${join.from} cross join (${signs}) ${joinParts(kind)}
          where ${join.condition} and ${join.noIndex}e.book = @book and ${join.noIndex}e.ledger = '${ledger}' and e.flow = ${debtFlows.paid}
            ${basis === profitBases.payment ? '' : `and r.kind = '${kind}'`} and ${conditions(kind, 'e.date', project_id)}
            and ${book.couldSee('r', { project_id, department_id, id: owner('id'), user_id: owner('user_id') })}
            and ${isByDeal ? `not ${onlyPaysDebts(debtCategory)}` : changesFigures}`
}

/** SQL condition: the expense bill `r` pays an expense claim, whose id is in its `relation_id`. */
const paysClaim = `r.relation_id > 0 and r.relation_type = ${billRelationTypes.expenseClaim}`

/**
 * SQL condition: the bill `r`, or each part of a split bill, has the built-in category for payments of debts. Bills of orders,
 * contracts, claims and tasks don't match, because they may be the only record of their income or cost.
 */
const onlyPaysDebts = (debtCategory: string) => {
  const categoryId = `(select id from main.records where book = @book and kind = 'category' and deleted = 0
    and fields ->> 'is_sys' = 1 and fields ->> 'category_name' = '${debtCategory}')`
  const parts = `json_each(r.fields, ${jsonPath(income, 'paytype_list')})`
  const haveAllParts = `(select min(value ->> 'category_id' is ${categoryId}) from ${parts}) is 1`
  // SQLite finds these bills faster by the table `mentions`, which also contains former categories of a bill.
  return `(r.id in (select record from mentions where named = ${categoryId})
    and (r.category_id is ${categoryId} or r.category_id = 0 and ${haveAllParts})
    and r.owner_id = 0 and r.contract_id = 0 and r.relation_type in (${billRelationTypes.none}, ${billRelationTypes.debt}))`
}

/**
 * Builds the query that deducts the bills of one kind that only pay debts. Their whole amount counts as settled, also if the
 * debts were never entered.
 */
function buildDebtPaymentQuery(
  { figure, kind, debtCategory }: SettlingBills,
  grouping: FigureGrouping,
  { joinParts, columnOrPart, conditions }: RecordSql,
): string {
  const groupId = isFieldOfWholeBill(grouping) ? `r.${grouping}` : columnOrPart(kind, grouping)
  return `select r.id, r.kind, r.date, '${figure}' as figure, -${columnOrPart(kind, 'amount', 'money')} as amount,
            coalesce(${groupId}, 0) as groupKey, 1 as settled
          from records r ${joinParts(kind)}
          where r.book = @book and r.kind = '${kind}' and r.deleted = 0 and r.audit_status = ${auditStatuses.approved}
            and ${onlyPaysDebts(debtCategory)} and ${conditions(kind, 'r.date', 'r.project_id')}`
}

/**
 * Builds the queries that move the bills for expense claims from their own day to the day of the claim. So the profit of past
 * months doesn't change when their claims are paid. These amounts aren't moved:
 * - bills for claims that the report leaves out, because these claims didn't count before their payment
 * - what such a bill has settled of a debt, because the debt counts itself
 */
function buildClaimPaymentQueries(
  { categories }: ProfitCriteria,
  grouping: FigureGrouping,
  { joinParts, columnOrPart, conditions }: RecordSql,
): FigureQuery[] {
  const kind = 'expenditure'
  const groupId = isFieldOfWholeBill(grouping) ? `r.${grouping}` : columnOrPart(kind, grouping)
  const settledAmount = `(select yuan(total(-amount)) from main.effects
    where record = r.id and ledger = 'payable' and flow = ${debtFlows.paid})`
  const amount = `${columnOrPart(kind, 'amount', 'money')} * (1 - ${settledAmount} / r.amount)`
  const isClaimIncluded = categories?.reimbursement
    ? 'claim.category_id in (select value from json_each(@reimbursement))'
    : 'true'
  const fromBills = 'records r cross join main.records claim on claim.id = r.relation_id'
  // The + before the id lets SQLite use the index of `relation_id`, which has another type. For each claim, the other indexes
  // would lead to all bills of the project or counterparty.
  const fromClaims = 'main.records claim cross join records r on r.relation_id = +claim.id'
  const selectRows = (from: string, noIndex: '' | '+', day: 'r' | 'claim', sign: '' | '-') =>
    `select r.id, r.kind, ${day}.date, 'total_expense' as figure, ${sign}${amount} as amount,
       coalesce(${groupId}, 0) as groupKey, 0 as settled
     from ${from} ${joinParts(kind)}
     where ${paysClaim} and ${noIndex}r.book = @book and ${noIndex}r.kind = '${kind}' and ${noIndex}r.deleted = 0
       and r.audit_status = ${auditStatuses.approved}
       and claim.book = @book and claim.kind = 'reimbursement' and claim.deleted = 0 and ${isClaimIncluded}
       and ${conditions(kind, `${day}.date`, `${noIndex}r.project_id`, `${day}.add_time`, `${noIndex}r.payee_id`)}`
  return [{ rows: selectRows(fromBills, '', 'r', '-') }, { rows: selectRows(fromClaims, '+', 'claim', '') }]
}

const queryParameters = (criteria: ProfitCriteria) => ({
  project: criteria.project ?? 0,
  payee: Number(criteria.payee_id) || 0,
  keyword: keywordCondition(criteria.keyword)[1],
  from: criteria.start_time || '',
  to: criteria.end_time || '9999',
  from1: criteria.start_time1 || '',
  to1: criteria.end_time1 || '9999',
  ...Object.fromEntries(
    categorizedKinds.map((kind) => [kind, JSON.stringify(criteria.categories?.[kind] ?? [])]),
  ),
})

export interface FigureSum {
  groupKey: number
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
  `select groupKey, figure, total(amount) as amount, settled from (${rowsWithGroup ?? rows}) group by groupKey` +
  (rowsWithGroup
    ? ` union all select 0, figure, total(amount), settled from (${rows}) where groupKey = 0 having count(*)`
    : '')

/**
 * Returns profit figures as a flat list. Each row contains one figure of one group, such as the income of a project.
 * `grouping` is the field by which records are grouped, such as 'project_id' or 'category_id'.
 *
 * A row contains:
 * - `groupKey`: the id of the group. 0 for records without a group.
 * - `figure`: the name of the figure, such as 'total_income'.
 * - `amount`: the sum of the figure, in yuan. It includes `settled`.
 * - `settled`: the part of `amount` that comes from settled debts.
 *   - `criteria.basis` `deal`: a negative number or 0. What bills have settled is deducted, because the debts count themselves.
 *   - otherwise: what settlements have moved from other groups to this one. Negative if moved away from it.
 */
export const sumFigures = (book: Book, criteria: ProfitCriteria, grouping: FigureGrouping) =>
  book.query<FigureSum>(
    `select groupKey, figure, total(amount) as amount, total(amount) filter (where settled) as settled
     from (${buildFigureQueries(book, criteria, grouping).map(sumQuery).join(' union all ')}) group by groupKey, figure`,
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
  for (const { groupKey, figure, amount } of sumFigures(book, criteria, grouping))
    figuresById.set(groupKey, { ...(figuresById.get(groupKey) ?? noFigures), [figure]: amount })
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
 * records of all projects. `kinds` are the kinds of record to list, such as 'income'. Without `pageSize`, all records are
 * listed. `count` in each row is the number of records on all pages.
 */
export function listRecordsInFigures(
  book: Book,
  criteria: ProfitCriteria,
  {
    projectId,
    kinds,
    pageSize = -1, // no limit in SQLite
    offset = 0,
  }: { projectId: number; kinds: string[]; pageSize?: number; offset?: number },
) {
  const rows = buildFigureQueries(book, { ...criteria, project: projectId }, 'project_id').map(
    (query) => query.rows,
  )
  // Records whose amounts add up to 0 are left out.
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
