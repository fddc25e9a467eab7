import type { Book } from './book'
import { sql } from './database'
import { type Kind, kinds } from './kind'
import { noteNamed } from './references'
import { type Scope, type ScopeClass, scopeClasses } from './scope'

// Settings keep the ids of what they hold for: the accounts that somebody may use, the departments with approvers of their
// own. Whoever clears these away and enters them anew means the same ones: what takes up the name of one that has gone
// takes its place in them.

/** How settings show one that has gone: by its name, however wide its signs were typed. */
const gone = (name: unknown) => `${String(name).normalize('NFKC').trim()}(已删除)`

type Row = Record<string, unknown>
interface List {
  rows: Row[]
  /** Its fields begin so: `data_id`, `data_name`. */
  of: 'data' | 'item'
  takes: (kind: string, type: unknown) => boolean
}

const takesOf = (name: ScopeClass): List['takes'] => {
  const { kind: own, type: only } = { type: undefined, ...scopeClasses[name] }
  // Members of staff handle bills, too.
  return (kind, type) =>
    (kind === own && (!only || type === only)) || (name === 'sponsor' && kind === 'employee')
}

function listsIn(book: Book, kind: string, fields: Row): List[] {
  const rowsIn = (name: string) => (fields[name] ?? []) as Row[]
  if (kind === 'auditSetting')
    return [
      { rows: rowsIn('dept_audit_user_list'), of: 'item', takes: takesOf('department') },
      { rows: rowsIn('project_audit_user_list'), of: 'item', takes: takesOf('project') },
    ]
  const { classes = {} } = (fields.scopes as Record<number, Scope> | undefined)?.[book.id] ?? {}
  return (Object.keys(scopeClasses) as ScopeClass[]).map((name) => ({
    rows:
      kind === 'employee' ? rowsIn(`${name}_data_list`) : ((classes[name]?.items ?? []) as unknown as Row[]),
    of: 'data',
    takes: takesOf(name),
  }))
}

/** Looks through the settings of a book that hold some words; a step tells whether it has changed a list. */
function change(book: Book, words: string, step: (list: List) => boolean): void {
  const found = sql(
    book.db,
    `select id, kind, fields from records where book = @company and kind = 'user' and deleted = 0 and instr(fields, @words)
     union all
     select id, kind, fields from records
     where book = @book and kind in ('auditSetting', 'employee') and deleted = 0 and instr(fields, @words)`,
  ).all({ company: book.company, book: book.id, words }) as { id: number; kind: string; fields: string }[]
  const write = sql(book.db, 'update records set fields = ?, revision = revision + 1 where id = ?')
  for (const { id, kind, fields } of found) {
    const record = JSON.parse(fields) as Row
    if (!listsIn(book, kind, record).filter(step).length) continue
    write.run(JSON.stringify(record), id)
    noteNamed(book.db, kinds.get(kind)!, id, record)
  }
}

/** What settings name. */
const placed = new Set(['employee', ...Object.values(scopeClasses).map(({ kind }) => kind)] as string[])

/** Lets settings keep the names of records that are to go: all of the book, or those whose ids a question gives. */
export function leaveNames(
  book: Book,
  going = `select id from records where book = ${book.id}`,
  words = '',
): void {
  const find = sql(book.db, `select kind, fields from records where id = ? and id in (${going})`)
  change(book, words, ({ rows, of }) => {
    const left = rows.map((row) => find.get(row[`${of}_id`]) as { kind: string; fields: string } | undefined)
    left.forEach((found, place) => {
      if (found) rows[place]![`${of}_name`] = gone(JSON.parse(found.fields)[kinds.get(found.kind)!.called!])
    })
    return left.some(Boolean)
  })
}

/** The same where one is deleted by itself. */
export function leaveName(book: Book, { name }: Kind, id: number): void {
  if (placed.has(name)) leaveNames(book, `select ${id}`, `${id}`)
}

/** Puts a record in the place of one that had its name and has gone. */
export function takePlace(book: Book, { name: kind, called = '' }: Kind, record: Row): void {
  if (!placed.has(kind)) return
  const name = gone(record[called])
  change(book, JSON.stringify(name).slice(1, -1), ({ rows, of, takes }) => {
    const row = takes(kind, record.category_type) && rows.find((each) => each[`${of}_name`] === name)
    if (row) Object.assign(row, { [`${of}_id`]: record.id, [`${of}_name`]: record[called] })
    return !!row
  })
}
