import type { Book } from './book'
import { sql } from './database'
import { type Kind, kinds } from './kind'
import { indexReferences } from './references'
import { type Scope, type ScopeClass, scopeClasses } from './visibility'

// Some settings contain lists of other records, such as the accounts that a user may work with, or the departments that have
// approvers of their own. When such a record is deleted, the settings keep its name with a mark. A record that is created
// later under the same name takes its place there.

/** Returns the name by which settings show a deleted record. Full-width characters equal their normal forms. */
const deletedName = (name: unknown) => `${String(name).normalize('NFKC').trim()}(已删除)`

type Row = Record<string, unknown>
/** A list of references in a setting. */
interface ReferenceList {
  rows: Row[]
  /** How the fields of the rows begin: `data_id` and `data_name`, or `item_id` and `item_name`. */
  prefix: 'data' | 'item'
  /** Returns whether the list can contain a record, by its kind and type. */
  accepts: (kind: string, type: unknown) => boolean
}

const acceptsClass = (name: ScopeClass): ReferenceList['accepts'] => {
  const { kind: ownKind, type: ownType } = { type: undefined, ...scopeClasses[name] }
  // Employees can be handlers of bills, too.
  return (kind, type) =>
    (kind === ownKind && (!ownType || type === ownType)) || (name === 'sponsor' && kind === 'employee')
}

function referenceListsIn(book: Book, kind: string, fields: Row): ReferenceList[] {
  const rowsIn = (name: string) => (fields[name] ?? []) as Row[]
  if (kind === 'auditSetting')
    return [
      { rows: rowsIn('dept_audit_user_list'), prefix: 'item', accepts: acceptsClass('department') },
      { rows: rowsIn('project_audit_user_list'), prefix: 'item', accepts: acceptsClass('project') },
    ]
  const { classes = {} } = (fields.scopes as Record<number, Scope> | undefined)?.[book.id] ?? {}
  return (Object.keys(scopeClasses) as ScopeClass[]).map((name) => ({
    rows:
      kind === 'employee' ? rowsIn(`${name}_data_list`) : ((classes[name]?.items ?? []) as unknown as Row[]),
    prefix: 'data',
    accepts: acceptsClass(name),
  }))
}

/**
 * Calls `update` for the lists of references in all settings of a book that contain `text`. Saves a setting if `update` has
 * returned true for one of its lists.
 */
function updateSettings(book: Book, text: string, update: (list: ReferenceList) => boolean): void {
  const found = sql(
    book.db,
    `select id, kind, fields from records where book = @company and kind = 'user' and deleted = 0 and instr(fields, @text)
     union all
     select id, kind, fields from records
     where book = @book and kind in ('auditSetting', 'employee') and deleted = 0 and instr(fields, @text)`,
  ).all({ company: book.companyId, book: book.id, text }) as { id: number; kind: string; fields: string }[]
  const write = sql(book.db, 'update records set fields = ?, revision = nextRevision(revision) where id = ?')
  for (const { id, kind, fields } of found) {
    const setting = JSON.parse(fields) as Row
    const updatedLists = referenceListsIn(book, kind, setting).filter(update)
    if (!updatedLists.length) continue
    write.run(JSON.stringify(setting), id)
    indexReferences(book.db, kinds.get(kind)!, id, setting)
  }
}

/** The kinds of record that settings can contain. */
const referencedKinds = new Set([
  'employee',
  ...Object.values(scopeClasses).map(({ kind }) => kind),
] as string[])

/**
 * Adds '(已删除)' to the names of records in the settings that list them, such as approval settings. Call it before the records
 * are deleted.
 * - `deletedIds`: an SQL query for the ids of the records. By default, all records of the book.
 * - `text`: only changes settings that contain this text. This saves time.
 */
export function markDeletedInSettings(
  book: Book,
  deletedIds = `select id from records where book = ${book.id}`,
  text = '',
): void {
  const findDeleted = sql(book.db, `select kind, fields from records where id = ? and id in (${deletedIds})`)
  updateSettings(book, text, ({ rows, prefix }) => {
    let hasChanged = false
    for (const row of rows) {
      const deleted = findDeleted.get(row[`${prefix}_id`]) as { kind: string; fields: string } | undefined
      if (!deleted) continue
      const { nameField } = kinds.get(deleted.kind)!
      row[`${prefix}_name`] = deletedName(JSON.parse(deleted.fields)[nameField!])
      hasChanged = true
    }
    return hasChanged
  })
}

/** Marks a single record as deleted in the settings that contain it. */
export function markOneDeletedInSettings(book: Book, { name }: Kind, id: number): void {
  if (referencedKinds.has(name)) markDeletedInSettings(book, `select ${id}`, `${id}`)
}

/** Replaces a deleted record by a new record with the same name, in all settings that list the deleted record. */
export function relinkSettings(book: Book, { name: kind, nameField = '' }: Kind, newRecord: Row): void {
  if (!referencedKinds.has(kind)) return
  const marked = deletedName(newRecord[nameField])
  updateSettings(book, JSON.stringify(marked).slice(1, -1), ({ rows, prefix, accepts }) => {
    const row =
      accepts(kind, newRecord.category_type) && rows.find((each) => each[`${prefix}_name`] === marked)
    if (row) Object.assign(row, { [`${prefix}_id`]: newRecord.id, [`${prefix}_name`]: newRecord[nameField] })
    return !!row
  })
}
