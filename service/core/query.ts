import { auditStatuses } from '../../src/shared/approvals'
import type { Book } from './book'
import type { Shape, Values } from './fields'
import { briefIndexColumns, linkColumns, type BaseRecord, type Kind } from './kind'
import { ledgerFieldSql } from './ledgerFields'
import { keywordCondition } from './searchText'

type Scalar = string | number
/** A range with both bounds included. Empty bounds are ignored. With a date as `to`, the whole day is included. */
export interface Range {
  from?: Scalar
  to?: Scalar
  /** Excludes this value. */
  not?: Scalar
}
/** A value, a list of possible values, or a range. Undefined and '' match everything. */
export type Criterion = Scalar | Scalar[] | Range | undefined

/** Returns an id or a code from a request as a criterion. The app sends 0 or -1 for "all": then it is undefined. */
export const positiveId = (id: string | undefined) => (Number(id) > 0 ? Number(id) : undefined)

/** A field by which records can be filtered and sorted. */
type QueryField<S extends Shape> = keyof Values<S> | keyof BaseRecord

/** Criteria for records of a kind. All of them have to match. */
export interface Filter<S extends Shape> {
  where?: { [K in QueryField<S>]?: Criterion }
  /** Limits the ledger balances that the records show to one party, such as a warehouse. */
  ledgerParty?: number
  /** Words that the search fields have to contain, in any order. */
  keyword?: string
  /** The approval status that users see: pending while a correction awaits approval. See `approvalStatusReply`. */
  listedStatus?: Scalar | Scalar[]
  /** Whether the acting user has read the record, see `markAsRead`. */
  isRead?: boolean
  /** Whether the record owns others of a kind: `{ bomMaterial: true }`. */
  hasOwned?: Record<string, boolean | undefined>
  /** Searches the recycle bin instead. */
  deleted?: boolean
}
/** Additional sums over parts of the records that match: for each name, the field to sum and further criteria. */
export interface Subtotals<S extends Shape, Part extends string> {
  subtotals?: Record<Part, [sum: keyof S & string, where: Filter<S>['where']]>
}
type Order<S extends Shape> = QueryField<S> | `-${QueryField<S> & string}`
export interface Query<S extends Shape> extends Filter<S> {
  /**
   * A field to sort by. A minus reverses the order, as in '-income_date'. The default is '-id', the newest first. A second
   * value is the order of records that have the same value in this field.
   */
  order?: Order<S> | readonly [Order<S>, 'id' | '-id']
}
/**
 * Order of records to which users give sort numbers. Most have none, so the newest of these come first: users look there for
 * what they have just added.
 */
export const sortNumberOrder = ['sort_id', '-id'] as const

/** The fields by which a request asks for one page of a list. */
export interface Page {
  pageSize?: string
  pageIndex?: string
}
/**
 * Converts the page that a request asks for to `size` and `offset`, for an SQL query.
 * - `pageSize` is the number of rows on a page, by default 20.
 * - `pageIndex` is the number of the page, from 1. The default is the first page.
 */
export function parsePage({ pageSize, pageIndex }: Page): { size: number; offset: number } {
  const parse = (text: string | undefined, defaultValue: number, max: number) =>
    Math.min(Math.max(Math.trunc(Number(text)) || defaultValue, 1), max)
  const size = parse(pageSize, 20, 10_000)
  return { size, offset: (parse(pageIndex, 1, 1e9) - 1) * size }
}

/** The columns that `toRecord` needs. The others only repeat fields. */
export const recordColumns =
  'id, kind, deleted, audit_status, user_id, add_time, last_modify_time, revision, owner_id, fields, approval'

/** Whether only a few records have the same value in a column. */
const isSparseColumn = (column: string) => ['id', ...linkColumns].includes(column)
const baseColumns = ['id', 'audit_status', 'user_id', 'add_time', 'last_modify_time', 'revision', 'owner_id']

/** What a query depends on in its book. */
type QueriedBook = Pick<Book, 'id' | 'isRestricted'>

/** Returns the columns for the ledger balances in the records of a kind, each after a comma. */
export const ledgerFieldColumns = (kind: Kind, book: QueriedBook, party?: number) =>
  kind.ledgerFields.map((name) => `, ${ledgerFieldSql(kind, name, book, party)} as "ledger.${name}"`).join('')

/** What sums are grouped by: a field, or a period of the date. */
export type GroupBy<S extends Shape> = QueryField<S> | keyof typeof periodLengths
/** How many characters of a date identify the period. */
const periodLengths = { day: 10, month: 7, year: 4 }
const isPeriod = (by: PropertyKey): by is keyof typeof periodLengths => Object.hasOwn(periodLengths, by)

/**
 * Returns the SQL query for `Book.sumApprovedBy`, as `{ text, values }`. The query sums `sumFields` over approved records,
 * grouped by `groupBy`. If a bill is split over several accounts or categories, its parts are summed separately when
 * `groupBy` or `query.where` uses the account or category.
 */
export function buildSumsQuery<S extends Shape>(
  book: QueriedBook,
  kind: Kind<S>,
  groupBy: GroupBy<S>,
  query: Filter<S>,
  sumFields: string[],
) {
  const [, ...splitFields] = kind.splitFields
  const isGiven = (criterion: unknown) => !!criterion || criterion === 0
  const filteredFields = Object.entries(query.where ?? {}).flatMap(([field, criterion]) =>
    isGiven(criterion) ? field : [],
  )
  const byParts = [groupBy, ...filteredFields].some((field) => splitFields.includes(field as string))
  const approved = { ...query, where: { ...query.where, audit_status: auditStatuses.approved } }
  return buildQuery(book, kind, approved as Query<S>, byParts).sums(groupBy as string, sumFields)
}

type AddCondition = (text: string, ...bound: Scalar[]) => void

/**
 * Builds the SQL for a query, with one function for each type of result. Names come from the kind's declaration, values are
 * always bound. With `byParts` each part of a split record is a row of its own; other records are one row.
 */
export function buildQuery<S extends Shape>(
  book: QueriedBook,
  kind: Kind<S>,
  query: Query<S>,
  byParts = false,
) {
  const names = kind.combinedKinds ?? [kind.name]
  const conditions: string[] = []
  const values: Scalar[] = []
  const addCondition: AddCondition = (text, ...bound) => {
    conditions.push(text)
    values.push(...bound)
  }
  const [partsField, ...splitFields] = kind.splitFields
  const isInParts = (field: string) => byParts && !!kind.shape[partsField]!.rowShape![field]
  /** Returns the SQL expression for a field. */
  const fieldSql = (field: string): string =>
    isInParts(field)
      ? `iif(part is null, ${recordFieldSql(field)}, part ->> '${field}')`
      : recordFieldSql(field)
  const recordFieldSql = (field: string): string => {
    if (baseColumns.includes(field)) return field
    if (field === kind.belongsTo) return 'owner_id'
    // 'answers.cf_12' is a value inside the field `answers`.
    const [name = '', innerKey] = field.split('.')
    if (!kind.shape[name]) throw new Error(`A record of kind ${kind.name} has no field ${field}.`)
    const column = kind.columnsByField[name]
    const { ledger } = kind.shape[name]
    if (ledger) return ledgerFieldSql(kind, name, book, query.ledgerParty)
    if (!column) return `fields ->> '$.${field}'`
    return innerKey ? `${column} ->> '$.${innerKey}'` : column
  }
  /** Converts a criterion to the field's type: to SQLite, the text "1" doesn't equal the number 1. */
  const toFieldType = (field: string, value: Scalar): Scalar => {
    if (!baseColumns.includes(field)) return kind.shape[field]!.parse(value, field) as Scalar
    return field.endsWith('_time') ? value : Number(value)
  }

  const listedStatus = kind.hasCorrections
    ? `iif(id in (select record from awaited where code = ${kind.approvalCode}), ${auditStatuses.pending}, audit_status)`
    : 'audit_status'

  // SQLite uses the partial indexes of reference columns only if the query repeats their condition, `column > 0`. For a
  // sparse column the unary + keeps it from choosing another index.
  const referenceColumns = (Object.entries(query.where ?? {}) as [string, Criterion][])
    .filter(([, criterion]) => [criterion].flat().every((id) => Number(id) > 0))
    .map(([field]) => recordFieldSql(field))
    .filter((column) => ['payee_id', 'project_id'].includes(column) || isSparseColumn(column))
  const unindexed = referenceColumns.some(isSparseColumn) ? '+' : ''
  addCondition(`${unindexed}book = ?`, book.id)
  addCondition(`${unindexed}kind in (${names.map(() => '?').join(', ')})`, ...names)
  addCondition(`${unindexed}deleted = ?`, query.deleted ? 1 : 0)
  for (const column of referenceColumns) addCondition(`${column} > 0`)

  const addCriteria = (where: Query<S>['where'] = {}, add: AddCondition) => {
    for (const [field, criterion] of Object.entries(where) as [string, Criterion][])
      if (criterion !== undefined && criterion !== '') addCriterion(field, criterion, add)
  }
  const filteredFields: string[] = []
  const isInBriefIndex = (field: string) =>
    briefIndexColumns.includes(kind.columnsByField[field] ?? field) || kind.ledgerFields.includes(field)
  const addCriterion = (field: string, criterion: Scalar | Scalar[] | Range, add: AddCondition) => {
    filteredFields.push(field)
    if (typeof criterion === 'object' && !Array.isArray(criterion)) addRange(field, criterion, add)
    else addValues(field, criterion, add)
  }
  const addRange = (field: string, { from = '', to = '', not = '' }: Range, add: AddCondition) => {
    if (not !== '') add(`${fieldSql(field)} <> ?`, toFieldType(field, not))
    if (from !== '') add(`${fieldSql(field)} >= ?`, toFieldType(field, from))
    if (to !== '') {
      const last = toFieldType(field, to)
      // '~' sorts after every time of that day.
      add(`${fieldSql(field)} <= ?`, typeof last === 'string' ? `${last}~` : last)
    }
  }
  const addValues = (field: string, criterion: Scalar | Scalar[], add: AddCondition) => {
    const wanted = [criterion].flat().map((value) => toFieldType(field, value))
    // SQLite limits the number of bound values. A JSON text with any number of them is only one.
    const isLongList = wanted.length > 50
    const bound = isLongList ? [JSON.stringify(wanted)] : wanted
    const placeholders = isLongList ? 'select value from json_each(?)' : wanted.map(() => '?').join(', ')
    const matches = Array.isArray(criterion) ? `in (${placeholders})` : '= ?'
    const condition = `${fieldSql(field)} ${matches}`
    const canMatchParts = !byParts && splitFields.includes(field) && wanted.some(Boolean)
    if (!canMatchParts) return add(condition, ...bound)
    // The JSON is only parsed for split records, whose own fields are 0. They are few.
    add(
      `(${condition} or ${fieldSql(splitFields[0]!)} = 0 and ${fieldSql(field)} = 0 and exists
            (select 1 from json_each(fields, '$.${partsField}') where value ->> '${field}' ${matches}))`,
      ...bound,
      ...bound,
    )
  }
  addCriteria(query.where, addCondition)
  if (query.keyword?.trim()) addCondition(...keywordCondition(query.keyword, 'words', '?'))

  const statuses = [query.listedStatus || []].flat().map(Number)
  if (statuses.length)
    addCondition(`${listedStatus} in (select value from json_each(?))`, JSON.stringify(statuses))

  for (const [name, isWanted] of Object.entries(query.hasOwned ?? {}))
    if (isWanted !== undefined)
      addCondition(
        `${isWanted ? '' : 'not '}exists (select 1 from records part
          where part.owner_id = records.id and part.owner_id > 0 and part.kind = ? and part.deleted = 0)`,
        name,
      )

  if (query.isRead !== undefined)
    addCondition(
      `${query.isRead ? '' : 'not '}exists (select 1 from readings where user_id = @me and record = records.id)`,
    )

  const where = conditions.join(' and ')
  const [order, idOrder = order] = [query.order ?? '-id'].flat().map(String) as [string, string?]
  const directionOf = (field: string) => (field.startsWith('-') ? 'desc' : 'asc')
  const direction = directionOf(order)
  const idDirection = directionOf(idOrder)
  const sortSql = fieldSql(order.replace(/^-/, ''))

  // The brief index is ordered by `add_time`. If it contains all filtered fields, SQLite finds the page by reading it in
  // order.
  const canUseBriefIndex =
    sortSql === 'add_time' && !referenceColumns.length && filteredFields.every(isInBriefIndex)
  // Otherwise the records are read by date. That order is similar, so that most of them drop out of the page at once.
  const isSortedByTime = baseColumns.includes(sortSql) && sortSql.endsWith('_time')
  const readsByDate = names.length === 1 && isSortedByTime && !canUseBriefIndex
  const source = readsByDate
    ? `(select id, ${sortSql} as time from records where ${where} order by date ${direction} limit -1)`
    : `records where ${where}`
  const sortKey = readsByDate ? 'time' : sortSql

  const total = (name: string, filter = '') =>
    `round(total(${fieldSql(name)})${filter}, ${kind.shape[name]?.isMoney ? 2 : 6})`
  const sumColumns = (sum: string[]) => sum.map((name) => `${total(name)} as "${name}"`)

  return {
    rows: (limit = -1, offset = 0) => ({
      // The index is enough to find the ids of the page. Only the records of the page itself are read.
      text: `select ${recordColumns}${ledgerFieldColumns(kind, book, query.ledgerParty)} from
        (select id as found from ${source} order by ${sortKey} ${direction}, id ${idDirection} limit ? offset ?)
        cross join records on id = found order by ${sortSql} ${direction}, id ${idDirection}`,
      values: [...values, limit, offset],
    }),
    values: (fields: string[], limit = -1) => ({
      text: `select ${fields.map((name) => `${fieldSql(name)} as "${name}"`).join(', ')} from records where ${where} limit ?`,
      values: [...values, limit],
    }),
    ids: (limit = -1) => ({
      text: `select id from records where ${where} order by ${sortSql} ${direction}, id ${idDirection} limit ?`,
      values: [...values, limit],
    }),
    totals: (sum: string[], subtotals: Subtotals<S, string>['subtotals'] = {}) => {
      const columns = [
        'count(*) as count',
        `count(*) filter (where ${listedStatus} = ${auditStatuses.pending}) as awaiting`,
        ...sumColumns(sum),
      ]
      const bound: Scalar[] = []
      for (const [alias, [name, criteria]] of Object.entries(subtotals)) {
        const filter: string[] = []
        addCriteria(criteria, (text, ...more) => {
          filter.push(text)
          bound.push(...more)
        })
        columns.push(`${total(name, ` filter (where ${filter.join(' and ')})`)} as "${alias}"`)
      }
      return {
        text: `select ${columns.join(', ')} from records where ${where}`,
        values: [...bound, ...values],
      }
    },
    sums: (by: string, sum: string[]) => {
      const missing = sum.find((name) => byParts && !isInParts(name))
      if (missing) throw new Error(`The parts of a split ${kind.name} have no ${missing}.`)
      const group = isPeriod(by) ? `substr(date, 1, ${periodLengths[by]})` : fieldSql(by)
      // The JSON is only parsed for split records. They are few.
      const from = byParts
        ? `(select records.*, part.value as part from records
            left join json_each(iif(records.${kind.columnsByField[splitFields[0]!]} = 0, records.fields, null), '$.${partsField}') part)`
        : 'records'
      return {
        text: `select ${[`${group} as "groupKey"`, ...sumColumns(sum)].join(', ')} from ${from} where ${where}
          group by 1 order by ${isPeriod(by) ? '1' : '2 desc, 1'}`,
        values,
      }
    },
  }
}
