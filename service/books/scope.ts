import type { Book } from './book'
import { sql, type Db } from './database'
import { anything, type Field } from './fields'
import { kinds } from './kind'
import { ledgers } from './ledgers'

// What of a book one of its users works with. The administrator chooses for each sort of data the items that a
// sub-account may use, or those that it may not; records that name others are hidden from it.

/** The sorts of data, each with the kind of its items. */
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

export interface Scope {
  /** Mode 2: all but the items; else the items alone. Without items the class is not restricted. */
  classes: Partial<Record<ScopeClass, { mode: number; items: { data_id: number; data_name: string }[] }>>
  /** 1: records without a project, or a department, are hidden too. */
  is_restrict_project_data: number
  is_restrict_department_data: number
}
/** By account book. */
export const scopes = anything<Record<number, Scope>>({})

/** What narrows a question to what a user may see, and the values that it needs. */
export interface Sight {
  records: string
  /** The items that he may not use, as questions for them: what names them is hidden as well. */
  hidden: Hidden[]
  /** The same as long as the same is hidden. */
  key: string
}
/** In which way something is hidden: all that names it, or only what it handles, or what names it and no department. */
type Place = 'hidden' | 'hidden_handlers' | 'hidden_staff'
type Hidden = { in: Place } & ({ ids: number[] } | { book: number; kind: string; but: number[] })

const hidden = (place: Place = 'hidden') => `(select id from temp.${place})`
/** Whoever made a record, has to decide on it or has done so sees it whatever it names. */
const mine = `user_id = @me or id in (select record from awaited where user_id = @me)
  or id in (select record from decided where user_id = @me)`

/** What lies between two accounts belongs to both: whoever sees one of them sees it. */
const betweenAccounts = `kind = 'transfer' and (paytype_id not in ${hidden()} or payee_id not in ${hidden()})`

interface Naming {
  columns: string[]
  /** Tests of rows, such as those of a bill over several accounts, which names there what others name by themselves. */
  rows: string[]
}
const namings = new Map<ScopeClass, Naming & { of: number }>()

/** By what records belong to a sort of data: whatever in them names its items, unless their kind leaves it out of the lists. */
function namingOf(name: ScopeClass): Naming {
  const known = namings.get(name)
  if (known?.of === kinds.size) return known
  const { kind, type } = { type: undefined, ...scopeClasses[name] }
  const names = ({ names }: Field<any>) =>
    !!names?.kinds.some((each) => each.kind === kind && each.type === type)
  const columns = new Set<string>()
  const rows = new Set<string>()
  for (const { shape, column, parts } of kinds.values()) {
    for (const [field, of] of Object.entries<Field<any>>(shape))
      if (column[field] && names(of)) columns.add(column[field])
    const [list, ...held] = parts
    for (const field of held)
      if (names(shape[list]!.shape![field]!)) rows.add(inRows(list, column[held[0]!]!, field))
  }
  const naming = { columns: [...columns], rows: [...rows], of: kinds.size }
  namings.set(name, naming)
  return naming
}

/** Only a record that names nothing itself, such as a bill over several accounts, is opened for its rows. */
const inRows = (list: string, column: string, field: string) =>
  `(${column} is null or ${column} <> 0 or not exists (
    select 1 from json_each(fields, '$.${list}') part where part.value ->> '${field}' in ${hidden()}))`

/** What a user sees of a book; nothing to say where the user sees all of it. */
export function sightOf(book: Book, user: number, scope: Scope | undefined): Sight | undefined {
  if (!scope) return
  const classes = (Object.keys(scopeClasses) as ScopeClass[]).filter(
    (name) => scope.classes[name]?.items.length,
  )
  const byProject = scope.is_restrict_project_data === 1
  const byDepartment = scope.is_restrict_department_data === 1
  if (!classes.length && !byProject && !byDepartment) return
  const items = [
    ...classes.flatMap((name) => hiddenIn(book, name, scope.classes[name]!)),
    ...(byDepartment || classes.includes('department') ? hiddenStaff(book, scope) : []),
  ]
  const namings = classes.map(namingOf)
  const isIn = (place: Place) => items.some((each) => each.in === place)
  const staffs = `kind in (${[...kinds.values()].flatMap(({ name, ofStaff }) => (ofStaff ? [`'${name}'`] : [])).join()})`
  const tests = [
    ...[...new Set(['id', ...namings.flatMap((each) => each.columns)])].map(
      (name) => `coalesce(${name}, 0) not in ${hidden()}`,
    ),
    ...new Set(namings.flatMap((each) => each.rows)),
    ...(isIn('hidden_handlers') ? [`coalesce(sponsor_id, 0) not in ${hidden('hidden_handlers')}`] : []),
    ...(isIn('hidden_staff')
      ? [`(coalesce(employee_id, 0) not in ${hidden('hidden_staff')} or department_id > 0 or not ${staffs})`]
      : []),
    ...(byProject ? ['(project_id is null or project_id <> 0)'] : []),
    ...(byDepartment ? [`(department_id is null or department_id <> 0 or ${staffs})`] : []),
  ]
  return {
    // Most is seen for what it names: only for the rest somebody looks who has had to do with it.
    records: `(${tests.join(' and ')} or ${betweenAccounts} or ${mine})`,
    hidden: items,
    // What is new has a new id.
    key: JSON.stringify([items, sql(book.db, 'select last from sequence').pluck().get()]),
  }
}

/** Where a connection keeps the items hidden from whoever asks: any number of them is looked up in no time. */
export const hiddenItems = `
create temp table if not exists hidden (id integer primary key);
create temp table if not exists hidden_handlers (id integer primary key);
create temp table if not exists hidden_staff (id integer primary key);
create temp table if not exists hidden_from (key text);
`
/** Has them in place for a question. They go back with a transaction that is undone, so it is looked whose they are. */
export function hide(db: Db, { hidden, key }: Sight): void {
  if (sql(db, 'select key from temp.hidden_from').pluck().get() === key) return
  for (const table of ['hidden', 'hidden_handlers', 'hidden_staff', 'hidden_from'])
    sql(db, `delete from temp.${table}`).run()
  for (const each of hidden)
    if ('ids' in each)
      sql(db, `insert or ignore into temp.${each.in} select value from json_each(?)`).run(
        JSON.stringify(each.ids),
      )
    else
      sql(
        db,
        `insert or ignore into temp.${each.in} select id from records
         where book = ? and kind = ? and id not in (select value from json_each(?))`,
      ).run(each.book, each.kind, JSON.stringify(each.but))
  sql(db, 'insert into temp.hidden_from values (?)').run(key)
}

interface Item {
  id: number
  branch: number | null
  parent: number | null
}

type Chosen = NonNullable<Scope['classes'][ScopeClass]>
const idsOf = ({ items }: Chosen) => items.map(({ data_id }) => Number(data_id))

/** The items of a class that a user may not use. Those below a category go with it, and it goes with them. */
function hiddenIn(book: Book, name: ScopeClass, choice: Chosen): Hidden[] {
  const { kind, type } = { type: undefined, ...scopeClasses[name] }
  const ids = idsOf(choice)
  const but = { book: book.id, but: ids }
  if (!type) return [choice.mode === 2 ? { in: 'hidden', ids } : { in: 'hidden', kind, ...but }]
  const chosen = new Set(ids)
  const all = sql(
    book.db,
    `select id, fields ->> 'branch_id' as branch, fields ->> 'parent_id' as parent from records
     where book = ? and kind = ? and type = ?`,
  ).all(book.id, kind, type) as Item[]
  const branches = all.filter(({ id }) => chosen.has(id))
  const isBelow = ({ parent }: Item) => !!parent && branches.some(({ branch }) => branch === parent)
  const isAbove = ({ branch }: Item) => !!branch && branches.some(({ parent }) => parent === branch)
  const hides = (item: Item) =>
    choice.mode === 2
      ? chosen.has(item.id) || isBelow(item)
      : !chosen.has(item.id) && !isBelow(item) && !isAbove(item)
  return [
    { in: 'hidden', ids: all.filter(hides).map(({ id }) => id) },
    // Members of staff handle bills, too.
    ...(name === 'sponsor'
      ? [{ in: 'hidden_handlers', ...(choice.mode === 2 ? { ids } : { kind: 'employee', ...but }) } as const]
      : []),
  ]
}

/** Whoever works in a hidden department or, where what has none is hidden, in none. A change of it makes no new id. */
function hiddenStaff(book: Book, { classes, is_restrict_department_data }: Scope): Hidden[] {
  const { mode, items } = classes.department ?? { mode: 2, items: [] }
  const named = `department_id in (select value from json_each(@ids))`
  const isHidden = mode === 2 || !items.length ? named : `not ${named}`
  const ids = sql(
    book.db,
    `select id from records where book = @book and kind = 'employee'
       and iif(coalesce(department_id, 0) = 0, @alone, ${isHidden})`,
  )
    .pluck()
    .all({
      book: book.id,
      ids: JSON.stringify(idsOf({ mode, items })),
      alone: is_restrict_department_data === 1 ? 1 : 0,
    }) as number[]
  return [{ in: 'hidden_staff', ids: is_restrict_department_data === 1 ? [0, ...ids] : ids }]
}

/** Parts are hidden with what they belong to, such as the work on a task. */
function partsSeen(records: string): string {
  const parts = [...kinds.values()].filter(({ belongsTo }) => belongsTo).map(({ name }) => `'${name}'`)
  return `(kind not in (${parts.join()}) or exists (select 1 from main.records where id = part.owner_id and ${records}))`
}

const ledgersOf = (owner: string) =>
  [...ledgers].flatMap(([name, each]) => (each.owner === owner ? [`'${name}'`] : [])).join()
/** The record whose balance an effect moves; the line of one, where there is none, belongs to whoever has seen it. */
const owner = () =>
  `case when ledger in (${ledgersOf('party')}) then party when ledger in (${ledgersOf('record')}) then record else item end`

/** Puts what a user may see in the place of the tables that a question names. */
export function narrowed(text: string, { records }: Sight): string {
  const moved = (table: string) =>
    `${table} as not materialized (select * from main.${table} moved
      where not exists (select 1 from main.records where id = ${owner()} and not ${records}))`
  const tables = `records as not materialized (select * from main.records part where ${records} and ${partsSeen(records)}),
    ${moved('effects')}, ${moved('movements')}`
  return `with ${tables} select * from (${text}\n)`
}
