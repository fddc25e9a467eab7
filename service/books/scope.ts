import type { Book } from './book'
import { sql, type Db } from './database'
import { anything } from './fields'
import { kinds } from './kind'
import { ledgers } from './ledgers'

// What of a book one of its users works with. The administrator chooses for each sort of data the items that a
// sub-account may use, or those that it may not; records that name others are hidden from it.

const filed = ['category_id', 'category_id2']
/** The sorts of data, each with the kind of its items and the columns that name them. */
export const scopeClasses = {
  payee: { kind: 'counterparty', named: ['payee_id'] },
  paytype: { kind: 'account', named: ['paytype_id'] },
  sponsor: { kind: 'category', type: 'sponsor', named: ['sponsor_id'] },
  project: { kind: 'project', named: ['project_id'] },
  department: { kind: 'department', named: ['department_id'] },
  incometype: { kind: 'category', type: 'incometype', named: filed },
  expendituretype: { kind: 'category', type: 'expendituretype', named: filed },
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
type Hidden = { ids: number[] } | { book: number; kind: string; but: number[] }

const hidden = '(select id from temp.hidden)'
/** Whoever made a record, has to decide on it or has done so sees it whatever it names. */
const mine = `user_id = @me or id in (select record from awaited where user_id = @me)
  or id in (select record from decided where user_id = @me)`
/** A bill over several accounts names them in its rows. */
const inParts = `(paytype_id is null or paytype_id <> 0 or not exists (
  select 1 from json_each(fields, '$.paytype_list') part where part.value ->> 'paytype_id' in ${hidden}))`

/** What a user sees of a book; nothing to say where the user sees all of it. */
export function sightOf(book: Book, user: number, scope: Scope | undefined): Sight | undefined {
  if (!scope) return
  const classes = (Object.keys(scopeClasses) as ScopeClass[]).filter(
    (name) => scope.classes[name]?.items.length,
  )
  const hidden = classes.flatMap((name) => hiddenIn(book, name, scope.classes[name]!))
  const naming = new Set(['id', ...classes.flatMap((name) => scopeClasses[name].named)])
  const named = [
    ...[...naming].map((name) => `coalesce(${name}, 0) not in (select id from temp.hidden)`),
    ...(naming.has('paytype_id') ? [inParts] : []),
    ...(scope.is_restrict_project_data === 1 ? ['(project_id is null or project_id <> 0)'] : []),
    ...(scope.is_restrict_department_data === 1 ? ['(department_id is null or department_id <> 0)'] : []),
  ]
  if (!classes.length && named.length === 1) return
  return {
    // Most is seen for what it names: only for the rest somebody looks who has had to do with it.
    records: `(${named.join(' and ')} or ${mine})`,
    hidden,
    // What is new has a new id.
    key: JSON.stringify([hidden, sql(book.db, 'select last from sequence').pluck().get()]),
  }
}

/** Where a connection keeps the items hidden from whoever asks: any number of them is looked up in no time. */
export const hiddenItems = `
create temp table if not exists hidden (id integer primary key);
create temp table if not exists hidden_from (key text);
`
/** Has them in place for a question. They go back with a transaction that is undone, so it is looked whose they are. */
export function hide(db: Db, { hidden, key }: Sight): void {
  if (sql(db, 'select key from temp.hidden_from').pluck().get() === key) return
  for (const table of ['hidden', 'hidden_from']) sql(db, `delete from temp.${table}`).run()
  for (const each of hidden)
    if ('ids' in each)
      sql(db, 'insert or ignore into temp.hidden select value from json_each(?)').run(
        JSON.stringify(each.ids),
      )
    else
      sql(
        db,
        `insert or ignore into temp.hidden select id from records
         where book = ? and kind = ? and id not in (select value from json_each(?))`,
      ).run(each.book, each.kind, JSON.stringify(each.but))
  sql(db, 'insert into temp.hidden_from values (?)').run(key)
}

interface Item {
  id: number
  branch: number | null
  parent: number | null
}

/** The items of a class that a user may not use. Those below a category go with it, and it goes with them. */
function hiddenIn(
  book: Book,
  name: ScopeClass,
  { mode, items }: NonNullable<Scope['classes'][ScopeClass]>,
): Hidden[] {
  const { kind, type } = { type: undefined, ...scopeClasses[name] }
  const ids = items.map(({ data_id }) => Number(data_id))
  if (!type) return [mode === 2 ? { ids } : { book: book.id, kind, but: ids }]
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
    mode === 2
      ? chosen.has(item.id) || isBelow(item)
      : !chosen.has(item.id) && !isBelow(item) && !isAbove(item)
  return [{ ids: all.filter(hides).map(({ id }) => id) }]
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
  const tables = `records as not materialized (select * from main.records part where ${records} and ${partsSeen(records)}),
    effects as not materialized (select * from main.effects moved
      where not exists (select 1 from main.records where id = ${owner()} and not ${records}))`
  return /^\s*with\b/i.test(text) ? text.replace(/with/i, `with ${tables},`) : `with ${tables} ${text}`
}
