import type { Book } from './book'
import type { Shape, Values } from './fields'
import { brief, links, type Kind, type Standing } from './kind'
import { ledgerField } from './ledgerFields'
import { sought } from './words'

type Scalar = string | number
/** Bounds, each left out when empty. A date's last day counts whole. */
export interface Range {
  from?: Scalar
  to?: Scalar
  /** All but this value. */
  not?: Scalar
}
/** A value that must be met, one of several, or bounds. Undefined and '' ask for nothing. */
export type Criterion = Scalar | Scalar[] | Range | undefined

type Asked<S extends Shape> = keyof Values<S> | keyof Standing

export interface Selection<S extends Shape> {
  where?: { [K in Asked<S>]?: Criterion }
  /** The party, such as a warehouse, whose balances count for what a ledger says of the records. */
  at?: number
  keyword?: string
  /** Only what the acting user has read, or has not. */
  read?: boolean
  /** Only those to which records of a kind belong, or none do: `{ bomMaterial: true }`. */
  owning?: Record<string, boolean | undefined>
  /** Look in the recycle bin instead. */
  deleted?: boolean
}
/** Sums of parts of a selection, told beside those of the whole: each of a field, by further criteria. */
export interface Parts<S extends Shape, Part extends string> {
  parts?: Record<Part, [sum: keyof S & string, where: Selection<S>['where']]>
}
export interface Query<S extends Shape> extends Selection<S> {
  /** '-income_date' is newest first; the order of entry decides between equals. */
  order?: Asked<S> | `-${Asked<S> & string}`
}

/** Which rows of a list: the request's own fields. */
export interface Page {
  pageSize?: string
  pageIndex?: string
}
export function slice({ pageSize, pageIndex }: Page): { size: number; offset: number } {
  const whole = (text: string | undefined, usual: number, most: number) =>
    Math.min(Math.max(Math.trunc(Number(text)) || usual, 1), most)
  const size = whole(pageSize, 20, 10_000)
  return { size, offset: (whole(pageIndex, 1, 1e9) - 1) * size }
}

/** What a record is made of again; its columns repeat what it holds. */
export const opened =
  'id, kind, deleted, audit_status, user_id, add_time, last_modify_time, revision, owner_id, fields, approval'

const isFew = (column: string) => ['id', ...links].includes(column)
const standing = ['id', 'audit_status', 'user_id', 'add_time', 'last_modify_time', 'revision', 'owner_id']

/** The book that is asked, and whether its user may not see all of it. */
type Asking = Pick<Book, 'id' | 'isNarrow'>

/** The columns that ledgers add to the records of a kind. */
export const ledgerFieldsOf = (kind: Kind, book: Asking, at?: number) =>
  kind.fromLedgers.map((name) => `, ${ledgerField(kind, name, book, at)} as "ledger.${name}"`).join('')

/** Sums stand under each value of a field, or under a part of the date. */
export type By<S extends Shape> = Asked<S> | keyof typeof periods
/** How many signs of a date tell it. */
const periods = { day: 10, month: 7, year: 4 }
const isPeriod = (by: PropertyKey): by is keyof typeof periods => Object.hasOwn(periods, by)

/** What approved records come to, part by part where parts of them are asked for. */
export function sumsBy<S extends Shape>(
  book: Asking,
  kind: Kind<S>,
  by: By<S>,
  query: Selection<S>,
  sum: string[],
) {
  const [, ...held] = kind.parts
  const asked = Object.entries(query.where ?? {}).filter(([, criterion]) => criterion || criterion === 0)
  const byParts = [by, ...asked.map(([field]) => field)].some((field) => held.includes(field as string))
  const approved = { ...query, where: { ...query.where, audit_status: 3 } }
  return select(book, kind, approved as Query<S>, byParts).sums(by as string, sum)
}

type Test = (text: string, ...bound: Scalar[]) => void

/**
 * Writes a query's SQL: names come from the kind's declaration, values are bound. `byParts` asks for each part of a
 * record by itself, and for whole those that have none.
 */
export function select<S extends Shape>(book: Asking, kind: Kind<S>, query: Query<S>, byParts = false) {
  const names = kind.together ?? [kind.name]
  const tests: string[] = []
  const values: Scalar[] = []
  const test: Test = (text, ...bound) => {
    tests.push(text)
    values.push(...bound)
  }
  const [list, ...held] = kind.parts
  const inPart = (field: string) => byParts && !!kind.shape[list]!.shape![field]
  const place = (field: string): string =>
    inPart(field) ? `iif(part is null, ${own(field)}, part ->> '${field}')` : own(field)
  const own = (field: string): string => {
    if (standing.includes(field)) return field
    if (field === kind.belongsTo) return 'owner_id'
    // 'answers.cf_12' is a value inside a field.
    const [name = '', inside] = field.split('.')
    if (!kind.shape[name]) throw new Error(`A record of kind ${kind.name} has no field ${field}.`)
    const column = kind.column[name]
    const { ledger } = kind.shape[name]
    if (ledger) return ledgerField(kind, name, book, query.at)
    if (!column) return `fields ->> '$.${field}'`
    return inside ? `${column} ->> '$.${inside}'` : column
  }
  /** Codes are compared by value: "1" equals 1. */
  const like = (field: string, value: Scalar): Scalar =>
    standing.includes(field)
      ? field.endsWith('_time')
        ? value
        : Number(value)
      : (kind.shape[field]!.read(value, field) as Scalar)

  // Indexes of what names another record hold nothing else, so that has to be said; where few do, no other index (+) serves.
  const naming = (Object.entries(query.where ?? {}) as [string, Criterion][])
    .filter(([, criterion]) => [criterion].flat().every((id) => Number(id) > 0))
    .map(([field]) => own(field))
    .filter((column) => ['payee_id', 'project_id'].includes(column) || isFew(column))
  const loose = naming.some(isFew) ? '+' : ''
  test(`${loose}book = ?`, book.id)
  test(`${loose}kind in (${names.map(() => '?').join(', ')})`, ...names)
  test(`${loose}deleted = ?`, query.deleted ? 1 : 0)
  for (const column of naming) test(`${column} > 0`)

  const meet = (where: Query<S>['where'] = {}, test: Test) => {
    for (const [field, criterion] of Object.entries(where) as [string, Criterion][])
      if (criterion !== undefined && criterion !== '') meetOne(field, criterion, test)
  }
  const tested: string[] = []
  const isInBrief = (field: string) =>
    brief.includes(kind.column[field] ?? field) || kind.fromLedgers.includes(field)
  const meetOne = (field: string, criterion: Scalar | Scalar[] | Range, test: Test) => {
    tested.push(field)
    if (typeof criterion === 'object' && !Array.isArray(criterion)) {
      const { from = '', to = '', not = '' } = criterion
      if (not !== '') test(`${place(field)} <> ?`, like(field, not))
      if (from !== '') test(`${place(field)} >= ?`, like(field, from))
      if (to !== '') {
        const last = like(field, to)
        // '~' sorts after every time of that day.
        test(`${place(field)} <= ?`, typeof last === 'string' ? `${last}~` : last)
      }
    } else {
      const given = [criterion].flat().map((value) => like(field, value))
      // A question takes some thousands of values by themselves, and any number as one.
      const asked = given.length > 50 ? [JSON.stringify(given)] : given
      const several = asked === given ? given.map(() => '?').join(', ') : 'select value from json_each(?)'
      const is = Array.isArray(criterion) ? `in (${several})` : '= ?'
      const whole = `${place(field)} ${is}`
      if (byParts || !held.includes(field) || !given.some(Boolean)) test(whole, ...asked)
      else
        // Few records have parts: only theirs are opened.
        test(
          `(${whole} or ${place(held[0]!)} = 0 and ${place(field)} = 0 and exists
            (select 1 from json_each(fields, '$.${list}') where value ->> '${field}' ${is}))`,
          ...asked,
          ...asked,
        )
    }
  }
  meet(query.where, test)
  const keyword = sought(query.keyword)
  if (keyword) test('instr(words, ?) > 0', keyword)

  for (const [name, owns] of Object.entries(query.owning ?? {}))
    if (owns !== undefined)
      test(
        `${owns ? '' : 'not '}exists (select 1 from records part
          where part.owner_id = records.id and part.owner_id > 0 and part.kind = ? and part.deleted = 0)`,
        name,
      )

  if (query.read !== undefined)
    test(
      `${query.read ? '' : 'not '}exists (select 1 from readings where user_id = @me and record = records.id)`,
    )

  const where = tests.join(' and ')
  const order = String(query.order ?? '-id')
  const direction = order.startsWith('-') ? 'desc' : 'asc'
  const field = place(order.replace(/^-/, ''))

  // The brief index goes by time of entry: where it holds all that is tested, the page is met on the way through it.
  const isBrief = field === 'add_time' && !naming.length && tested.every(isInBrief)
  // Another one goes by date. Read from the end at which the page lies, most records are found to come too late for it at once.
  const [laidOut, sorted] =
    names.length === 1 && standing.includes(field) && field.endsWith('_time') && !isBrief
      ? [
          `(select id, ${field} as time from records where ${where} order by date ${direction} limit -1)`,
          'time',
        ]
      : [`records where ${where}`, field]

  const total = (name: string, filter = '') =>
    `round(total(${place(name)})${filter}, ${kind.shape[name]?.money ? 2 : 6})`
  const added = (sum: string[]) => sum.map((name) => `${total(name)} as "${name}"`)

  return {
    rows: (limit = -1, offset = 0) => ({
      // The page is found in the index alone; only its own records are opened.
      text: `select ${opened}${ledgerFieldsOf(kind, book, query.at)} from
        (select id as found from ${laidOut} order by ${sorted} ${direction}, id ${direction} limit ? offset ?)
        cross join records on id = found order by ${field} ${direction}, id ${direction}`,
      values: [...values, limit, offset],
    }),
    /** Some fields of all that match, or of so many of them. */
    values: (fields: string[], limit = -1) => ({
      text: `select ${fields.map((name) => `${place(name)} as "${name}"`).join(', ')} from records where ${where} limit ?`,
      values: [...values, limit],
    }),
    /** All that match, by their ids alone. */
    ids: (limit = -1) => ({
      text: `select id from records where ${where} order by ${field} ${direction}, id ${direction} limit ?`,
      values: [...values, limit],
    }),
    totals: (sum: string[], parts: Parts<S, string>['parts'] = {}) => {
      const columns = [
        'count(*) as count',
        'count(*) filter (where audit_status = 1) as awaiting',
        ...added(sum),
      ]
      const bound: Scalar[] = []
      for (const [part, [name, where]] of Object.entries(parts)) {
        const tests: string[] = []
        meet(where, (text, ...more) => {
          tests.push(text)
          bound.push(...more)
        })
        columns.push(`${total(name, ` filter (where ${tests.join(' and ')})`)} as "${part}"`)
      }
      return {
        text: `select ${columns.join(', ')} from records where ${where}`,
        values: [...bound, ...values],
      }
    },
    sums: (by: string, sum: string[]) => {
      const whole = sum.find((name) => byParts && !inPart(name))
      if (whole) throw new Error(`The parts of a record of kind ${kind.name} have no ${whole}.`)
      const of = isPeriod(by) ? `substr(date, 1, ${periods[by]})` : place(by)
      // Few records have parts: only theirs are opened.
      const from = byParts
        ? `(select records.*, part.value as part from records
            left join json_each(iif(records.${kind.column[held[0]!]} = 0, records.fields, null), '$.${list}') part)`
        : 'records'
      return {
        text: `select ${[`${of} as "of"`, ...added(sum)].join(', ')} from ${from} where ${where}
          group by 1 order by ${isPeriod(by) ? '1' : '2 desc, 1'}`,
        values,
      }
    },
  }
}
