import type { Verdicts, Step } from './approvals'
import type { Shape } from './fields'
import { columns, wordsOf, type Column, type Effect, type Kind, type Standing, type Stored } from './kind'

// A record and its row in the table.

export interface Row extends Standing {
  kind: string
  deleted: number
  fields: string
  approval: string | null
}

const standing = [
  'id',
  'book',
  'kind',
  'deleted',
  'audit_status',
  'user_id',
  'add_time',
  'last_modify_time',
  'revision',
  'owner_id',
]
const names = [...standing, ...columns, 'words', 'fields', 'approval']
const fresh = names.map((name) => `excluded.${name}`)
/** Writes nothing where the row says all that already. */
export const save = `insert into records (${names.join(', ')}) values (${names.map((name) => `@${name}`).join(', ')})
  on conflict (id) do update set (${names.join(', ')}) = (${fresh.join(', ')})
  where (${names.join(', ')}) is not (${fresh.join(', ')})`

/** The record that a row holds. */
export function stored<S extends Shape>(kind: Kind<S>, row: Row, fields = JSON.parse(row.fields)): Stored<S> {
  const { id, audit_status, deleted, add_time, last_modify_time, user_id, revision, owner_id } = row
  const standing = { id, audit_status, is_recyclebin: deleted, add_time, last_modify_time, user_id }
  const record = { ...kind.empty, ...fields, ...standing, revision, owner_id }
  for (const name of kind.fromLedgers) record[name] = row[`ledger.${name}` as never]
  // Rows written before their kind gained a field lack it.
  for (const list of kind.lists)
    record[list] = record[list].map((each: object) => ({ ...kind.shape[list]!.row, ...each }))
  return record
}

export function approvalIn(row: Pick<Row, 'approval'> | undefined): Verdicts | undefined {
  if (!row?.approval) return
  const verdicts = JSON.parse(row.approval)
  return verdicts.past === undefined ? formerVerdicts(verdicts) : verdicts
}

interface FormerApproval {
  steps: Step[]
  revocation?: Step
  /** For whom it waited, and who had passed it since it was last saved: the oldest files tell that by the trail alone. */
  waiting: { user_id: number }[]
  approvers: { user_id: number }[]
  agreed?: { user_id: number }[]
  passed?: Verdicts['home']
  rejected?: Verdicts['home']
}
/** Verdicts as older files have them. */
function formerVerdicts({
  steps,
  waiting,
  approvers,
  agreed,
  passed,
  rejected,
  revocation,
}: FormerApproval): Verdicts {
  const isAmong = (users: { user_id: number }[], { user_id }: Step) =>
    users.some((each) => each.user_id === user_id)
  const counts = (step: Step) =>
    step.operate_command === '审核通过' &&
    (agreed ? isAmong(agreed, step) : isAmong(approvers, step) && !isAmong(waiting, step))
  const past = 1 + steps.findLastIndex((step) => !counts(step))
  return { steps, past, home: passed ?? rejected, revocation }
}

const verdictsIn = ({ steps, past, home, revocation }: Verdicts): Verdicts => ({
  steps,
  past,
  home,
  revocation,
})

const unlisted = Object.fromEntries(columns.map((name) => [name, null])) as Record<Column, unknown>

/** What lists filter, sort and search a record by. */
export function listedOf(kind: Kind, record: Record<string, unknown>): Record<Column | 'words', unknown> {
  const listed = { ...unlisted, words: wordsOf(kind, record) }
  for (const field in kind.column) {
    const column = kind.column[field]!
    const value = record[field]
    listed[column] =
      column === 'answers' ? JSON.stringify(value) : column === 'lines' ? (value as unknown[]).length : value
  }
  return listed
}

/** The row of a record: its own fields, and what lists go by. */
export function rowOf(book: number, kind: Kind, record: Stored<any>, approval: Verdicts | undefined) {
  const {
    id,
    audit_status,
    is_recyclebin: deleted,
    add_time,
    last_modify_time,
    user_id,
    revision,
    owner_id,
    ...fields
  } = record
  for (const name of kind.fromLedgers) delete fields[name]
  return {
    ...listedOf(kind, record),
    id,
    book,
    kind: kind.name,
    deleted,
    audit_status,
    user_id,
    add_time,
    last_modify_time,
    revision,
    owner_id,
    fields: JSON.stringify(fields),
    approval: approval ? JSON.stringify(verdictsIn(approval)) : null,
  }
}

/** The day under which a record stands in the books. */
export const dayOf = (date: unknown, { add_time }: Pick<Standing, 'add_time'>) =>
  String(date || add_time.slice(0, 10))

/** What a record does to the books as it stands. */
export function effectsOf(kind: Kind, record: Stored<any>): Effect[] {
  const { is_recyclebin, audit_status } = record
  if (is_recyclebin || (audit_status !== 1 && audit_status !== 3)) return []
  return [...kind.reserves(record), ...(audit_status === 3 ? kind.effects(record) : [])]
}

/** Whether a row has all the fields that its kind has by now. */
export function isWhole(kind: Kind, fields: Record<string, any>): boolean {
  const has = (part: object, all: object) =>
    Object.keys(all).every((name) => name in part || kind.fromLedgers.includes(name))
  return (
    has(fields, kind.empty) &&
    kind.lists.every((list) => fields[list].every((row: object) => has(row, kind.shape[list]!.row!)))
  )
}
