import { isDeepStrictEqual } from 'node:util'
import { auditStatuses, isApproved, isPending } from '../../src/shared/approvals'
import type { ApprovalHistory } from './approvals'
import { omit, type Shape } from './fields'
import {
  baseFields,
  fieldColumns,
  recordSearchText,
  type BaseRecord,
  type Effect,
  type FieldColumn,
  type Kind,
  type StoredRecord,
} from './kind'

/** A row of the table `records`, as far as `toRecord` needs it. */
export interface RecordRow extends BaseRecord {
  kind: string
  deleted: number
  /** The record's own fields as JSON. */
  fields: string
  /** An `ApprovalHistory` as JSON, with the correction that awaits approval. Null if the record needs no approval. */
  approval: string | null
}

const baseColumns = [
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
const columnNames = [...baseColumns, ...fieldColumns, 'words', 'fields', 'approval']
const newValues = columnNames.map((name) => `excluded.${name}`)
/** Inserts or updates a row. Nothing is written if the row is the same already. */
export const upsertSql = `insert into records (${columnNames.join(', ')}) values (${columnNames.map((name) => `@${name}`).join(', ')})
  on conflict (id) do update set (${columnNames.join(', ')}) = (${newValues.join(', ')})
  where (${columnNames.join(', ')}) is not (${newValues.join(', ')})`

/** Returns the row as it will be once the correction that awaits approval is approved, or the same row if there is none. */
export function applyCorrection(row: RecordRow): RecordRow {
  const correction = parseApproval(row)?.correction
  if (!correction) return row
  const fields = JSON.stringify({ ...JSON.parse(row.fields), ...correction })
  return { ...row, fields, audit_status: auditStatuses.pending }
}

/**
 * Completes the stored fields of a record or row by default values. Leaves out the fields of other versions of the service:
 * replies would contain them, also for users who may not see them.
 */
function pickKnownFields<T extends object>(defaults: T, stored: T): T {
  const known = { ...defaults }
  for (const name in defaults) if (name in stored) known[name] = stored[name]
  return known
}

/**
 * Converts a row of the table `records` to a record. The query has to select `recordColumns` and `ledgerFieldColumns`. `complete`:
 * see `pickKnownFields`.
 */
export function toRecord<S extends Shape>(
  kind: Kind<S>,
  row: RecordRow,
  fields = JSON.parse(row.fields),
  complete = pickKnownFields,
): StoredRecord<S> {
  const { id, audit_status, deleted, add_time, last_modify_time, user_id, revision, owner_id } = row
  const base = { id, audit_status, is_recyclebin: deleted, add_time, last_modify_time, user_id }
  const state = { revision, owner_id, has_correction: row.approval?.includes('"correction":') ? 1 : 0 }
  const record: Record<string, any> = { ...complete(kind.defaults, fields), ...base, ...state }
  for (const name of kind.ledgerFields) record[name] = row[`ledger.${name}` as never]
  for (const list of kind.listFields)
    record[list] = record[list].map((each: object) => complete(kind.shape[list]!.defaultRow!, each))
  return record as StoredRecord<S>
}

/** Returns the approval history in a row of the table `records`, or undefined if there is none. */
export function parseApproval(row: Pick<RecordRow, 'approval'> | undefined): ApprovalHistory | undefined {
  return row?.approval ? JSON.parse(row.approval) : undefined
}

/** Returns the part of an approval that is stored. Only an approved record can have a correction that waits. */
function pickStoredApproval(approval: ApprovalHistory, record: BaseRecord): ApprovalHistory {
  const { steps, past, home, revocation, correction, corrector } = approval
  const isWaiting = correction && isApproved(record) && !record.is_recyclebin
  return { steps, past, home, revocation, ...(isWaiting && { correction, corrector }) }
}

const noColumnValues = Object.fromEntries(fieldColumns.map((name) => [name, null])) as Record<
  FieldColumn,
  unknown
>

/** Returns the values of a record for the columns by which lists filter, sort and search. */
function columnValues(kind: Kind, record: Record<string, unknown>): Record<FieldColumn | 'words', unknown> {
  const values = { ...noColumnValues, words: recordSearchText(kind, record) }
  for (const field in kind.columnsByField) {
    const column = kind.columnsByField[field]!
    const value = record[field]
    if (column === 'answers') values[column] = JSON.stringify(value)
    else if (column === 'lines') values[column] = (value as unknown[]).length
    else values[column] = value
  }
  return values
}

/** Returns the fields of a record that the column `fields` contains: no base fields, and no balances. */
const pickStoredFields = (kind: Kind, record: Record<string, unknown>): Record<string, unknown> =>
  omit(record, ...baseFields, ...kind.ledgerFields)

/**
 * Returns the stored fields that a correction changes. Later changes of other fields then reach the correction, too. A reference
 * comes with its name, since the former record may have the same one and be renamed.
 */
export function changedFields(kind: Kind, approved: StoredRecord<any>, correction: StoredRecord<any>) {
  const isChanged = (name: string) => !isDeepStrictEqual(correction[name], approved[name])
  return Object.fromEntries(
    Object.entries(pickStoredFields(kind, correction)).filter(
      ([name]) => isChanged(name) || isChanged(name.replace('_name', '_id')),
    ),
  )
}

/** Converts a record to its row for the table `records`. Write the row with `upsertSql`. */
export function toRow(
  bookId: number,
  kind: Kind,
  record: StoredRecord<any>,
  approval: ApprovalHistory | undefined,
) {
  const { id, audit_status, is_recyclebin: deleted, add_time, last_modify_time } = record
  const { user_id, revision, owner_id } = record
  return {
    ...columnValues(kind, record),
    id,
    book: bookId,
    kind: kind.name,
    deleted,
    audit_status,
    user_id,
    add_time,
    last_modify_time,
    revision,
    owner_id,
    fields: JSON.stringify(pickStoredFields(kind, record)),
    approval: approval ? JSON.stringify(pickStoredApproval(approval, record)) : null,
  }
}

/** Returns the date of a record's effects: its own date, or the day of its entry if it has none. */
export const effectDate = (date: unknown, { add_time }: Pick<BaseRecord, 'add_time'>) =>
  String(date || add_time.slice(0, 10))

/**
 * Returns the postings (effects) that a record makes to ledgers, depending on its approval status:
 * - Approved: all postings.
 * - Awaiting approval: only `immediateEffects`.
 * - Draft, rejected or deleted: none.
 */
export function currentEffects(kind: Kind, record: StoredRecord<any>): Effect[] {
  if (record.is_recyclebin) return []
  if (isApproved(record)) return [...kind.immediateEffects(record), ...kind.effects(record)]
  return isPending(record) ? kind.immediateEffects(record) : []
}

/**
 * Returns whether a stored record has all fields of its kind. Records from older versions may lack some. `fields` is the
 * record's parsed JSON.
 */
export function hasAllFields(kind: Kind, fields: Record<string, any>): boolean {
  const has = (part: object, all: object) =>
    Object.keys(all).every((name) => name in part || kind.ledgerFields.includes(name))
  return (
    has(fields, kind.defaults) &&
    kind.listFields.every((list) =>
      fields[list].every((row: object) => has(row, kind.shape[list]!.defaultRow!)),
    )
  )
}
