import { auditStatuses, isApproved } from '../../src/shared/approvals'
import type { Book } from './book'
import { nextRevision, sql } from './database'
import { type Dataset, datasetOf } from './datasets'
import type { Shape } from './fields'
import { type Kind, type StoredRecord, columnValue, isBill, kinds } from './kind'

/** How many records of each dataset were copied. */
export type CopyCounts = Map<Dataset, number>
type FieldsObject = Record<string, unknown>

/**
 * Creates a copier for records from one book to another one of the same company:
 * - `copy(datasets)` copies all approved records of these datasets. A record is never copied twice.
 * - `copyOf(id)` returns the id of a record's copy.
 * - `copied` counts the copies.
 *
 * Categories, accounts, people and goods that a record references are copied with it, unless the target book has the same
 * ones. What has happened to a record isn't copied: a debt arrives with its open amount, without the bills that have settled
 * the rest.
 */
export function createCopier(source: Book, target: Book) {
  const { db } = source
  const from = source.withHiddenRecords
  const copied: CopyCounts = new Map()
  const { copiesByOriginal, originalsByCopy } = findExistingCopies(from, target)
  /** Records that were copied before, also if the copy was deleted since: they aren't copied again. */
  const copiedBefore = new Set(copiesByOriginal.keys())
  /** Ids in the target book, by those of the source book, of records and rows. 0 stands for what isn't copied. */
  const copies = new Map(
    [...copiesByOriginal].flatMap(([id, { copy, deleted }]) => (deleted ? [] : [[id, copy]])),
  )
  const earlierCopies = new Map(copies)
  const storeCopy = (original: number, copy: number) => {
    copies.set(original, copy)
    // If the original is a copy itself, other books know the record by the id of the first one.
    for (const each of [original, ...(originalsByCopy.get(original) ?? [])])
      sql(db, 'insert or replace into copies (original, book, copy) values (?, ?, ?)').run(
        each,
        target.id,
        copy,
      )
  }

  /** Returns the id in the target book for a referenced record. Copies the record if necessary; 0 if it isn't copied. */
  function copyOf(id: number): number {
    const existing = copies.get(id)
    if (existing !== undefined) return existing
    const found = sql(db, 'select kind, book, deleted, audit_status from records where id = ?').get(id) as
      { kind: string; book: number; deleted: number; audit_status: number } | undefined
    if (found?.book !== from.id) return id // a code, or a record that the books share
    const kind = kinds.get(found.kind)!
    const isCopiedAlong = kind.nameField && !isBill(kind) && !kind.belongsTo
    if (!isCopiedAlong || found.deleted || !isApproved(found)) copies.set(id, 0)
    else copyRecord(kind, from.get(kind, id))
    return copies.get(id) ?? 0
  }

  /** Returns the `parent_id` for a second-level category: the `branch_id` of the first level, which isn't a record's id. */
  function copyOfBranch(kind: Kind, branch: number): number {
    if (!branch) return 0
    const [parent] = from.query<{ id: number }>(
      `select id from records where book = @book and kind = @kind and fields ->> '$.branch_id' = @branch`,
      { kind: kind.name, branch },
    )
    const copy = parent && target.withHiddenRecords.find(kind, copyOf(parent.id))
    return Number(copy?.branch_id ?? 0)
  }

  /** Returns the value of a field in the copy, with references to the copies of other records. */
  function copyValue(kind: Kind, shape: Shape, name: string, value: unknown): unknown {
    const field = shape[name]!
    // `data_id` is a reference in the lists of what is assigned to an employee.
    if (field.reference || name === 'data_id') return Number(value) > 0 ? copyOf(Number(value)) : value
    // Categories of the second level have the `branch_id` of the first one as their `parent_id`.
    if (name === 'branch_id') return target.nextId()
    if (name === 'parent_id' && 'branch_id' in shape) return copyOfBranch(kind, Number(value))
    if (name === 'answers') return copyAnswers(value as Record<string, string>)
    if (!field.rowShape) return value
    return (value as FieldsObject[]).map((row) => {
      const copy = copyFields(kind, field.rowShape!, row)
      if (field.hasRowIds) copies.set(Number(row.id), Number((copy.id = target.nextId())))
      return copy
    })
  }
  /** Returns the values of custom fields under the ids of the copied fields: 'cf_12' becomes 'cf_34'. */
  function copyAnswers(answers: Record<string, string>): Record<string, string> {
    const renamed = Object.entries(answers).map(([key, answer]): [string, string] => [
      key.replace(/\d+$/, (id) => `${copyOf(Number(id))}`),
      answer,
    ])
    return Object.fromEntries(renamed.filter(([key]) => key !== 'cf_0')) // 0: the field isn't copied
  }
  function copyFields(kind: Kind, shape: Shape, fields: FieldsObject): FieldsObject {
    const copy = { ...fields }
    for (const name in shape) if (name in fields) copy[name] = copyValue(kind, shape, name, fields[name])
    return copy
  }

  /** Records of the target book that aren't copies from the source book, by kind and by what identifies them. */
  const candidates = new Map<Kind, Map<string, number[]>>()
  const identityOf = (kind: Kind, fields: FieldsObject) =>
    JSON.stringify([fields[kind.nameField!], ...(kind.matchFields ?? []).map((name) => fields[name])])
  function loadCandidates(kind: Kind): Map<string, number[]> {
    const idsByIdentity = new Map<string, number[]>()
    candidates.set(kind, idsByIdentity)
    const found = target.withHiddenRecords.query<{ id: number; fields: string }>(
      'select id, fields from records where book = @book and kind = @kind and deleted = 0 order by id desc',
      { kind: kind.name },
    )
    const taken = new Set(copies.values())
    for (const { id, fields } of found) {
      if (taken.has(id)) continue
      const identity = identityOf(kind, { ...kind.defaults, ...JSON.parse(fields) })
      idsByIdentity.set(identity, [...(idsByIdentity.get(identity) ?? []), id])
    }
    return idsByIdentity
  }

  /** Returns the id of the same record in the target book, by its name and `matchFields`, if there is one. */
  function findSame(kind: Kind, record: StoredRecord<any>): number | undefined {
    if (!kind.nameField || isBill(kind)) return
    // Fields with ids, such as the parent of a category, have other values in the target book.
    const copiedFields = (kind.matchFields ?? []).map((name) => [
      name,
      copyValue(kind, kind.shape, name, record[name]),
    ])
    const identity = identityOf(kind, { ...record, ...Object.fromEntries(copiedFields) })
    const sameIds = (candidates.get(kind) ?? loadCandidates(kind)).get(identity)
    return sameIds?.pop() // removed, so that it takes the place of only one record
  }

  const context = {
    source: from,
    target: target.withHiddenRecords,
    earlierCopy: (id: number) => earlierCopies.get(id),
  }
  function copyRecord(kind: Kind, record: StoredRecord<any>): void {
    const overrides = kind.copyOverrides ? kind.copyOverrides(record, context) : {}
    if (!overrides) return // the kind doesn't want a copy of this record
    const sameId = findSame(kind, record)
    if (sameId) return storeCopy(record.id, sameId)
    const id = target.nextId()
    storeCopy(record.id, id) // first, since records that are copied along can reference this one
    const fields = copyFields(kind, kind.shape, { ...record, ...overrides })
    target.insertCopy(kind, { ...fields, id, owner_id: 0, revision: nextRevision(0) } as StoredRecord<any>)
    const dataset = datasetOf(kind, columnValue(kind, record, 'type'))
    if (dataset) copied.set(dataset, (copied.get(dataset) ?? 0) + 1)
  }

  return {
    copied,
    copyOf,
    /** Copies all records of some datasets that weren't copied before. */
    copy(chosen: Dataset[]): void {
      const isChosen = (dataset: Dataset | undefined) => !!dataset && chosen.includes(dataset)
      for (const kind of kinds.values()) {
        const { dataset } = kind
        const possibleDatasets = typeof dataset === 'object' ? Object.values(dataset) : [dataset || undefined]
        if (!possibleDatasets.some(isChosen) || kind.belongsTo) continue
        const ids = from
          .ids(kind, { where: { audit_status: auditStatuses.approved }, order: 'id' })
          .filter((id) => !copiedBefore.has(id) && !copies.get(id))
        while (ids.length)
          for (const record of from.all(kind, { where: { id: ids.splice(0, 500) }, order: 'id' }))
            // Records that others reference may have been copied along in the meantime.
            if (!copies.get(record.id) && isChosen(datasetOf(kind, columnValue(kind, record, 'type'))))
              copyRecord(kind, record)
      }
    },
  }
}

/**
 * Returns the copies that the target book already has of records of the source book, also by way of third books, and the ids
 * of which the records of the source book are copies themselves.
 */
function findExistingCopies({ db, id: source }: Book, { id: target }: Book) {
  type Copy = { original: number; copy: number; deleted: number; book: number | null }
  const inTarget = sql(
    db,
    `select original, copy, deleted, (select book from records where id = original) as book
     from copies join records on records.id = copy where copies.book = ?`,
  ).all(target) as Copy[]
  const byOriginal = (copies: Copy[]) =>
    new Map(copies.map(({ original, copy, deleted }) => [original, { copy, deleted }]))
  const allByOriginal = byOriginal(inTarget)
  const copiesByOriginal = byOriginal(inTarget.filter(({ book }) => book === source))
  const originalsByCopy = new Map<number, number[]>()
  const inSource = sql(
    db,
    `select original, copy, records.book, deleted from copies left join records on records.id = original
     where copies.book = ?`,
  ).all(source) as Copy[]
  for (const { original, copy, book, deleted } of inSource) {
    originalsByCopy.set(copy, [...(originalsByCopy.get(copy) ?? []), original])
    // The target book may contain the original itself, or another copy of it.
    const same = book === target ? { copy: original, deleted } : allByOriginal.get(original)
    if (same && !copiesByOriginal.has(copy)) copiesByOriginal.set(copy, same)
  }
  return { copiesByOriginal, originalsByCopy }
}
