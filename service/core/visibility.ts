import { scopeModes } from '../../src/shared/users'
import type { Book } from './book'
import { sql, type Db } from './database'
import { jsonValue, type Field } from './fields'
import { kinds } from './kind'
import { ledgers } from './ledgers'

// Row-level permissions. The administrator can restrict a sub-account to some counterparties, accounts, projects and so on.
// Records that reference any other of these are hidden from it.

/** The classes of data that can be restricted, each with the kind of its items. */
export const scopeClasses = {
  payee: { kind: 'counterparty' },
  paytype: { kind: 'account' },
  sponsor: { kind: 'category', type: 'sponsor' },
  project: { kind: 'project' },
  department: { kind: 'department' },
  incometype: { kind: 'category', type: 'incometype' },
  expendituretype: { kind: 'category', type: 'expendituretype' },
} as const
export type ScopeClass = keyof typeof scopeClasses

/** What a sub-account may work with in one book. */
export interface Scope {
  /** `mode` is a code from `scopeModes`: only these items, or all but these items. A class without items isn't restricted. */
  classes: Partial<Record<ScopeClass, { mode: number; items: { data_id: number; data_name: string }[] }>>
  /** 1: records without a project are hidden. */
  is_restrict_project_data: number
  /** 1: records without a department are hidden. */
  is_restrict_department_data: number
}
/** A field with the scope of a user in each book, by the id of the book. */
export const scopes = jsonValue<Record<number, Scope>>({})

/** What a user can see in a book. */
export interface Visibility {
  /** SQL condition for visible rows of `records`. It looks up the hidden items in temporary tables. */
  condition: string
  hiddenItems: HiddenItems[]
  /** Changes whenever other items are hidden. */
  cacheKey: string
}
/**
 * The temporary table of a hidden item says which records are hidden with it:
 * - `hidden`: all that reference the item
 * - `hidden_handlers`: those that it handles (`sponsor_id`)
 * - `hidden_staff`: staff records of this employee that have no department of their own
 */
type HiddenTable = 'hidden' | 'hidden_handlers' | 'hidden_staff'
/** The hidden items themselves, or all items of a kind but some and those that the user `me` has added. */
type HiddenItems = { in: HiddenTable } & (
  { ids: number[] } | { book: number; kind: string; but: number[]; me: number }
)

const hiddenIds = (table: HiddenTable = 'hidden') => `(select id from temp.${table})`
/**
 * SQL condition that excludes most records from slower tests. Neither the items that can be hidden nor parts of other records
 * have a counterparty. In their rows, the column is null.
 */
const isNoItemOrPart = 'payee_id is not null'
/** SQL condition: the user has created the record, or is one of its approvers. Then it's visible whatever it references. */
const involvesUser = `user_id = @me or id in
  (select record from awaited where user_id = @me union all select record from decided where user_id = @me)`

/** SQL condition: a transfer is visible if one of its two accounts is. */
const isVisibleTransfer = `kind = 'transfer' and (paytype_id not in ${hiddenIds()} or payee_id not in ${hiddenIds()})`

/**
 * SQL condition: the posting changes the balance of an account that isn't hidden. Accounts reference nothing that could hide them,
 * so that this saves a search for each of their many postings.
 */
const isOfVisibleAccount = `ledger = 'account' and item not in ${hiddenIds()}`

/** The columns of `records` that decide whether a user can see a record. The rows of split records do, too. */
export const visibilityColumns = [
  'id',
  'kind',
  'user_id',
  'payee_id',
  'paytype_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'employee_id',
  'category_id',
  'category_id2',
]

interface References {
  /** Columns of `records` that reference items of a class. */
  columns: string[]
  /** SQL conditions for records that reference such items in their rows, such as a bill over several accounts. */
  rows: string[]
}
const cachedReferences = new Map<ScopeClass, References & { kindCount: number }>()

/** Returns where records reference the items of a class. Fields without a column of their own don't count. */
function referencesTo(name: ScopeClass): References {
  const known = cachedReferences.get(name)
  if (known?.kindCount === kinds.size) return known
  const { kind, type } = { type: undefined, ...scopeClasses[name] }
  const isReference = ({ reference }: Field<any>) =>
    !!reference?.kinds.some((each) => each.kind === kind && each.type === type)
  const columns = new Set<string>()
  const rows = new Set<string>()
  for (const { shape, columnsByField, splitFields } of kinds.values()) {
    for (const [name, field] of Object.entries<Field<any>>(shape))
      if (columnsByField[name] && isReference(field)) columns.add(columnsByField[name])
    const [list, ...fields] = splitFields
    for (const field of fields)
      if (isReference(shape[list]!.rowShape![field]!))
        rows.add(hasNoHiddenRow(list, columnsByField[fields[0]!]!, field))
  }
  const references = { columns: [...columns], rows: [...rows], kindCount: kinds.size }
  cachedReferences.set(name, references)
  return references
}

/** SQL condition: no row of a list references a hidden item. Rows are read only if the record's own field is 0. */
const hasNoHiddenRow = (list: string, column: string, field: string) =>
  `(${column} is null or ${column} <> 0 or not exists (
    select 1 from json_each(fields, '$.${list}') part where part.value ->> '${field}' in ${hiddenIds()}))`

/**
 * Returns the restrictions on what a user can see, for `restrictQuery`. Returns undefined if he can see the whole book.
 * `scope` contains the items that the administrator lets him work with.
 */
export function visibilityOf(book: Book, scope: Scope | undefined): Visibility | undefined {
  if (!scope) return
  const classes = (Object.keys(scopeClasses) as ScopeClass[]).filter(
    (name) => scope.classes[name]?.items.length,
  )
  const hidesWithoutProject = scope.is_restrict_project_data === 1
  const hidesWithoutDepartment = scope.is_restrict_department_data === 1
  if (!classes.length && !hidesWithoutProject && !hidesWithoutDepartment) return
  const hiddenItems = [
    ...classes.flatMap((name) => hiddenItemsOf(book, name, scope.classes[name]!)),
    ...(hidesWithoutDepartment || classes.includes('department') ? hiddenStaff(book, scope) : []),
  ]
  const references = classes.map(referencesTo)
  const isUsed = (table: HiddenTable) => hiddenItems.some((each) => each.in === table)
  const staffKinds = [...kinds.values()].flatMap(({ name, isStaffRecord }) =>
    isStaffRecord ? [`'${name}'`] : [],
  )
  const isStaffRecord = `kind in (${staffKinds.join()})`
  const columns = new Set(references.flatMap((each) => each.columns))
  const conditions = [
    `(${isNoItemOrPart} or id not in ${hiddenIds()})`,
    ...[...columns].map((name) => `coalesce(${name}, 0) not in ${hiddenIds()}`),
    ...new Set(references.flatMap((each) => each.rows)),
    ...(isUsed('hidden_handlers') ? [`coalesce(sponsor_id, 0) not in ${hiddenIds('hidden_handlers')}`] : []),
    ...(isUsed('hidden_staff')
      ? [
          `(coalesce(employee_id, 0) not in ${hiddenIds('hidden_staff')} or department_id > 0 or not ${isStaffRecord})`,
        ]
      : []),
    // Kinds without the field have null in its column. They stay visible.
    ...(hidesWithoutProject ? ['(project_id is null or project_id <> 0)'] : []),
    ...(hidesWithoutDepartment ? [`(department_id is null or department_id <> 0 or ${isStaffRecord})`] : []),
  ]
  return {
    // The slowest test comes last: SQLite evaluates it only for records that the others hide.
    condition: `(${conditions.join(' and ')} or ${isVisibleTransfer} or ${involvesUser})`,
    hiddenItems,
    // The last id is part of the key, because a new item may have to be hidden as well.
    cacheKey: JSON.stringify([hiddenItems, sql(book.db, 'select last from sequence').pluck().get()]),
  }
}

/** SQL that creates the temporary tables for the ids of hidden items. Each connection has its own. */
export const hiddenItemTables = `
create temp table if not exists hidden (id integer primary key);
create temp table if not exists hidden_handlers (id integer primary key);
create temp table if not exists hidden_staff (id integer primary key);
create temp table if not exists hidden_from (key text);
`
/** Prepares the database for a query from `restrictQuery`. Call it each time before such a query runs. */
export function loadHiddenItems(db: Db, { hiddenItems, cacheKey }: Visibility): void {
  // The key is in a table as well, so that a rollback restores it together with the ids.
  if (sql(db, 'select key from temp.hidden_from').pluck().get() === cacheKey) return
  for (const table of ['hidden', 'hidden_handlers', 'hidden_staff', 'hidden_from'])
    sql(db, `delete from temp.${table}`).run()
  for (const each of hiddenItems)
    if ('ids' in each)
      sql(db, `insert or ignore into temp.${each.in} select value from json_each(?)`).run(
        JSON.stringify(each.ids),
      )
    else
      sql(
        db,
        `insert or ignore into temp.${each.in} select id from records
         where book = ? and kind = ? and id not in (select value from json_each(?)) and user_id <> ?`,
      ).run(each.book, each.kind, JSON.stringify(each.but), each.me)
  sql(db, 'insert into temp.hidden_from values (?)').run(cacheKey)
}

interface CategoryRow {
  id: number
  branch: number | null
  parent: number | null
}

type Restriction = NonNullable<Scope['classes'][ScopeClass]>
const idsOf = ({ items }: Restriction) => items.map(({ data_id }) => Number(data_id))

/**
 * Returns the items of a class that a user can't use. A category that is allowed or forbidden includes those below it. An
 * allowed one also shows the category above it.
 */
function hiddenItemsOf(book: Book, name: ScopeClass, restriction: Restriction): HiddenItems[] {
  const { kind, type } = { type: undefined, ...scopeClasses[name] }
  const ids = idsOf(restriction)
  const isForbidden = restriction.mode === scopeModes.forbidden
  const allBut = { book: book.id, but: ids, me: book.actor.user.id }
  // Only categories have levels.
  if (!type) return [isForbidden ? { in: 'hidden', ids } : { in: 'hidden', kind, ...allBut }]
  const chosen = new Set(ids)
  const all = sql(
    book.db,
    `select id, fields ->> 'branch_id' as branch, fields ->> 'parent_id' as parent from records
     where book = ? and kind = ? and type = ?`,
  ).all(book.id, kind, type) as CategoryRow[]
  const branches = all.filter(({ id }) => chosen.has(id))
  const isBelow = ({ parent }: CategoryRow) => !!parent && branches.some(({ branch }) => branch === parent)
  const isAbove = ({ branch }: CategoryRow) => !!branch && branches.some(({ parent }) => parent === branch)
  const isHidden = (item: CategoryRow) => {
    const isIncluded = chosen.has(item.id) || isBelow(item)
    return isForbidden ? isIncluded : !isIncluded && !isAbove(item)
  }
  return [
    { in: 'hidden', ids: all.filter(isHidden).map(({ id }) => id) },
    // Employees can handle bills, too.
    ...(name === 'sponsor'
      ? [{ in: 'hidden_handlers', ...(isForbidden ? { ids } : { kind: 'employee', ...allBut }) } as const]
      : []),
  ]
}

/**
 * Returns the employees of hidden departments and, if records without a department are hidden, those without one. It reads
 * their ids each time, because employees can change departments without getting a new id.
 */
function hiddenStaff(book: Book, { classes, is_restrict_department_data }: Scope): HiddenItems[] {
  const { mode, items } = classes.department ?? { mode: scopeModes.forbidden, items: [] }
  const hidesWithoutDepartment = is_restrict_department_data === 1
  const isListed = `department_id in (select value from json_each(@departments))`
  const isHidden = mode === scopeModes.forbidden || !items.length ? isListed : `not ${isListed}`
  const employees = sql(
    book.db,
    `select id from records where book = @book and kind = 'employee'
       and iif(coalesce(department_id, 0) = 0, @hidesWithoutDepartment, ${isHidden})`,
  )
    .pluck()
    .all({
      book: book.id,
      departments: JSON.stringify(idsOf({ mode, items })),
      hidesWithoutDepartment: hidesWithoutDepartment ? 1 : 0,
    }) as number[]
  // 0 hides staff records without an employee.
  return [{ in: 'hidden_staff', ids: hidesWithoutDepartment ? [0, ...employees] : employees }]
}

/** SQL condition: a part of another record, such as the work on a task, is visible only if that record is. */
function visiblePartsOnly(condition: string): string {
  const parts = [...kinds.values()].filter(({ belongsTo }) => belongsTo).map(({ name }) => `'${name}'`)
  return `(${isNoItemOrPart} or kind not in (${parts.join()}) or exists (select 1 from main.records where id = part.owner_id and ${condition}))`
}

const ledgersOwnedBy = (owner: string) =>
  [...ledgers].flatMap(([name, each]) => (each.owner === owner ? [`'${name}'`] : [])).join()
/** SQL expression for the id of the record that decides who sees a posting: see `owner` of a ledger. */
const balanceOwner = () =>
  `case when ledger in (${ledgersOwnedBy('record')}) then record when ledger in (${ledgersOwnedBy('party')}) then party else item end`

/**
 * Restricts an SQL query to the records and postings that a user can see. Applies to the tables `records`, `effects` and
 * `movements`, but to no others. The table `visible_ids` contains the ids of the same records. It is faster for queries that only
 * test whether a record is visible. Call `loadHiddenItems` each time before the returned query runs.
 */
export function restrictQuery(query: string, { condition }: Visibility): string {
  // Postings whose owner is a row inside a record stay visible, since no record has its id.
  const visiblePostings = (table: string) =>
    `${table} as not materialized (select * from main.${table} moved where ${isOfVisibleAccount} or not exists
      (select 1 from main.records indexed by records_by_id where id = ${balanceOwner()} and not ${condition}))`
  // SQLite evaluates a single expression with a correlated subquery last: only for records that match the query's criteria.
  const isVisible = `iif(${condition} and ${visiblePartsOnly(condition)}, true, false)`
  const tables = `records as not materialized (select * from main.records part where ${isVisible}),
    visible_ids as not materialized (select id from main.records part indexed by records_by_id where ${isVisible}),
    ${visiblePostings('effects')}, ${visiblePostings('movements')}`
  return `with ${tables} select * from (${query}\n)`
}

/**
 * Returns an SQL condition: the user could see the record `row` if some of its columns had other values. `values` contains these as
 * SQL expressions.
 */
export function isVisibleWith(
  { condition }: Visibility,
  row: string,
  values: Record<string, string>,
): string {
  const columns = [...visibilityColumns, 'fields'].map(
    (name) => `${values[name] ?? `${row}.${name}`} as ${name}`,
  )
  return `exists (select 1 from (select ${columns.join(', ')}) where ${condition})`
}
