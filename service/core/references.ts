import type { Book } from './book'
import { sql, type Db } from './database'
import type { Field, Reference, Shape } from './fields'
import { kinds, recordSearchText, type Kind } from './kind'
import { refuse } from './refusal'

/** The fields of a record, or of a row in it. */
type FieldsObject = Record<string, unknown>

/** Yields the fields of a record and those of all rows in it. */
function* objectsIn(value: unknown): Generator<FieldsObject> {
  if (!value || typeof value !== 'object') return
  if (!Array.isArray(value)) yield value as FieldsObject
  for (const inner of Object.values(value)) yield* objectsIn(inner)
}

/**
 * Returns the field for the name beside an id: `sponsor_name` for `sponsor_id`, `customer_type_name` for `customer_type`.
 */
export const nameFieldFor = (key: string) =>
  /_id\d?$/.test(key) ? key.replace('_id', '_name') : `${key}_name`

/** Returns whether a field looks like a reference. Other numbers, such as amounts, can happen to equal an id. */
const isReferenceField = (object: FieldsObject, key: string) =>
  key !== 'sort_id' && (/_id\d?$/.test(key) || nameFieldFor(key) in object)

const acceptsKind = (reference: Reference, kind: string, type: unknown) =>
  reference.kinds.some((each) => each.kind === kind && (!each.type || each.type === type))

/**
 * Yields the declared references in a record and its rows, each with its field, the object with that field, and its path.
 */
function* referencesIn(
  shape: Shape,
  object: FieldsObject,
  parentPath = '',
): Generator<[reference: Reference, key: string, object: FieldsObject, path: string]> {
  for (const [key, field] of Object.entries(shape)) {
    if (field.reference) yield [field.reference, key, object, `${parentPath}${key}`]
    if (field.rowShape && Array.isArray(object[key]))
      for (const row of object[key] as FieldsObject[])
        yield* referencesIn(field.rowShape, row, `${parentPath}${key}.`)
  }
}

/**
 * Fills in the names of special ids in a record, such as the account -1 for an advance. Returns whether a name has changed.
 */
export function fillSpecialNames({ shape }: Kind, record: FieldsObject): boolean {
  let hasChanged = false
  for (const [reference, key, object] of referencesIn(shape, record)) {
    const name = reference.specialValues[Number(object[key])]
    const nameField = nameFieldFor(key)
    if (!name || !(nameField in object) || object[nameField] === name) continue
    object[nameField] = name
    hasChanged = true
  }
  return hasChanged
}

/**
 * Returns whether a new record can start with a reference to the record `id`: it is in the book, the user can see it, and it is
 * still in use (`isActive`).
 */
export function isAvailable(book: Book, id: number): boolean {
  const [found] = book.query<{ kind: string }>('select kind from records where id = @id', { id })
  const kind = found && kinds.get(found.kind)
  const record = kind && book.find(kind, id)
  return !!record && kind.isActive?.(record, book) !== false
}

/**
 * Returns start values for a new record: `values` without references to records that aren't available (`isAvailable`). Such
 * fields are emptied, so that the user chooses again. Rows that need such a record are left out.
 * - `shape`: the fields that are checked.
 */
export function omitUnavailableReferences<Values extends object>(
  book: Book,
  shape: Shape,
  values: Values,
): Values {
  const remaining = { ...values } as FieldsObject
  const isUnavailable = (id: unknown) => Number(id) > 0 && !isAvailable(book, Number(id))
  for (const [key, { reference, rowShape }] of Object.entries(shape)) {
    if (reference && isUnavailable(remaining[key])) {
      remaining[key] = 0
      if (nameFieldFor(key) in remaining) remaining[nameFieldFor(key)] = ''
    }
    if (!rowShape || !Array.isArray(remaining[key])) continue
    const neededKeys = Object.keys(rowShape).filter((name) => rowShape[name]!.reference?.isWeak === false)
    remaining[key] = (remaining[key] as FieldsObject[])
      .filter((row) => !neededKeys.some((name) => isUnavailable(row[name])))
      .map((row) => omitUnavailableReferences(book, rowShape, row))
  }
  return remaining as Values
}

interface ReferencedRow {
  kind: string
  type: unknown
  book: number
  deleted: number
  fields: string
}

/**
 * Checks the references in a record before it is saved, and updates the names beside the ids. Throws a refusal if a
 * referenced record doesn't exist, is deleted or is hidden from the user. References that the stored version `old` already
 * contains are always accepted. Hidden records are also accepted if `source` references them, the record on which a new one
 * is based.
 */
export function resolveReferences(
  book: Book,
  kind: Kind,
  record: FieldsObject,
  old?: FieldsObject,
  source: object = {},
): void {
  fillSpecialNames(kind, record)
  const referencesInSource = [...referencesIn(kind.shape, source as FieldsObject)]
  const idsInSource = new Set(referencesInSource.map(([, key, object]) => object[key]))
  const oldIdsByPath = new Map<string, Set<unknown>>()
  for (const [, key, object, path] of old ? referencesIn(kind.shape, old) : [])
    oldIdsByPath.set(path, (oldIdsByPath.get(path) ?? new Set()).add(object[key]))
  for (const [reference, key, object, path] of referencesIn(kind.shape, record)) {
    const id = Number(object[key])
    const nameField = nameFieldFor(key)
    if (!id) {
      // Without an id the name is free text. It is emptied only if it comes from the former reference.
      const hadReference = object === record && !!old?.[key]
      if (hadReference && nameField in object && object[nameField] === old[nameField]) object[nameField] = ''
      continue
    }
    if (id in reference.specialValues) continue
    if (reference.kinds.every((each) => !kinds.has(each.kind))) continue // tests of the core don't declare all kinds
    const isOld = oldIdsByPath.get(path)?.has(id)
    const found = sql(book.db, 'select kind, type, book, deleted, fields from records where id = ?').get(
      id,
    ) as ReferencedRow | undefined
    const canReference = isOld || idsInSource.has(id) || book.canReference(id)
    const isValid = !!found && isAcceptable(book, reference, found) && canReference
    if (!isValid && !isOld) {
      const [title, ...others] = new Set(reference.kinds.map((each) => kinds.get(each.kind)?.title))
      refuse(`所选${(!others.length && title) || '数据'}不存在或已被删除`)
    }
    const sourceField = isValid && kinds.get(found.kind)?.nameField
    const keepsName = isOld && reference.hasFixedName
    if (sourceField && nameField in object && !keepsName)
      object[nameField] = JSON.parse(found.fields)[sourceField]
  }
}

/** Returns whether a reference may lead to a record: it has to exist in the book or its company, and be of a right kind. */
const isAcceptable = (book: Book, reference: Reference, found: ReferencedRow): boolean =>
  !found.deleted &&
  acceptsKind(reference, found.kind, found.type) &&
  (found.book === book.id || found.book === book.companyId || isBookOfCompany(book, found.book))

/** Returns whether an account book belongs to a company. A company's own records can reference those of its books. */
const isBookOfCompany = (company: Book, book: number) =>
  !!sql(company.db, "select 1 from records where id = ? and book = ? and kind = 'accountBook'").get(
    book,
    company.id,
  )

/** Ids are larger than this, see the table `sequence`. Smaller numbers are codes. */
const maxCode = 1000

/** Collects the ids in declared references and in fields that look like one, also in rows. */
function collectReferences(ids: Set<number>, shape: Shape, object: FieldsObject): void {
  for (const key in object) {
    const value = object[key]
    if (typeof value === 'number') {
      if (value > maxCode && (shape[key]?.reference || isReferenceField(object, key))) ids.add(value)
    } else if (value && typeof value === 'object')
      for (const row of Array.isArray(value) ? value : [value])
        collectReferences(ids, shape[key]?.rowShape ?? {}, row)
  }
}

/**
 * Adds the references in a record to the table `mentions`, an index for finding the records that reference another one.
 * Outdated entries stay in the table, so check the fields of each record that you find there.
 */
export function indexReferences(db: Db, { shape }: Kind, recordId: number, fields: FieldsObject): void {
  const ids = new Set<number>()
  collectReferences(ids, shape, fields)
  const insert = sql(db, 'insert or ignore into mentions (named, record) values (?, ?)')
  for (const id of ids) insert.run(id, recordId)
}

/**
 * Returns whether other records need the record `id`. If so, it can't be deleted. These references don't count:
 * - weak references (`isWeak`)
 * - references in deleted records
 * - references in records that the record `id` owns
 */
export function isReferenced(book: Book, kind: Kind, id: number): boolean {
  const type = sql(book.db, 'select type from records where id = ?').pluck().get(id)
  const referencing = [...kinds.values()].filter((each) => canReferenceKind(each.shape, kind.name))
  if (!referencing.length) return false
  // In the table `mentions`, `record` references `named`.
  const found = sql(
    book.db,
    `select kind, fields, approval ->> '$.correction' as correction from mentions cross join records on id = record
     where named = ? and book = ? and deleted = 0 and id <> named and owner_id <> named
       and kind in (select value from json_each(?))`,
  ).iterate(id, book.id, JSON.stringify(referencing.map(({ name }) => name)))
  for (const row of found as Iterable<ReferencingRow>)
    for (const [reference, key, object] of referencesInVersions(row))
      if (Number(object[key]) === id && !reference.isWeak && acceptsKind(reference, kind.name, type))
        return true
  return false
}

/** Yields the references of a record, also those of a correction that awaits approval. */
function* referencesInVersions({ kind, fields, correction }: ReferencingRow) {
  for (const version of [fields, correction || '{}'])
    yield* referencesIn(kinds.get(kind)!.shape, JSON.parse(version))
}

/**
 * Finds records that can't be cleared, because remaining records need them.
 * - Yields pairs of ids: a remaining record, and the record that it needs.
 * - Yields only one example for each referencing field.
 * - `clearedIds`: SQL query for the ids of all records to clear.
 */
export function* findBlockingReferences(
  { db, id: book }: Book,
  clearedIds: string,
): Generator<[remainingId: number, clearedId: number]> {
  const cleared = new Set(sql(db, clearedIds).pluck().all())
  const clearedKinds = sql(db, `select distinct kind from records where id in (${clearedIds})`)
    .pluck()
    .all() as string[]
  const referencing = [...kinds.values()].filter(({ shape }) =>
    clearedKinds.some((kind) => canReferenceKind(shape, kind, blocksClearing)),
  )
  const staying = sql(
    db,
    `select id, kind, fields, approval ->> '$.correction' as correction from records
     where book = ? and deleted = 0 and id not in (${clearedIds})
       and id in (select record from mentions where named in (${clearedIds}))
       and kind in (select value from json_each(?))`,
  ).iterate(book, JSON.stringify(referencing.map(({ name }) => name))) as Iterable<ReferencingRow>
  const reportedFields = new Set<string>()
  for (const row of staying)
    for (const [reference, key, object, path] of referencesInVersions(row)) {
      const referencedId = Number(object[key])
      const field = `${row.kind} ${path}`
      if (!blocksClearing(reference) || !cleared.has(referencedId) || reportedFields.has(field)) continue
      reportedFields.add(field)
      yield [row.id, referencedId]
    }
}

const blocksClearing = ({ isWeak, whenCleared }: Reference) =>
  whenCleared ? whenCleared === 'needed' : !isWeak

/**
 * Empties fields that reference cleared records, such as the default supplier of a product. Only changes fields that are
 * declared with `whenCleared: 'emptied'`.
 * - `clearedIds`: SQL query for the ids of the cleared records.
 */
export function clearReferences(book: Book, clearedIds: string): void {
  const canBeEmptied = ({ reference }: Field<any>) => reference?.whenCleared === 'emptied'
  const referencing = [...kinds.values()].filter(({ shape }) =>
    Object.values<Field<any>>(shape).some(canBeEmptied),
  )
  const found = sql(
    book.db,
    `select id, kind, fields from records where book = ? and id not in (${clearedIds})
       and id in (select record from mentions where named in (${clearedIds}))
       and kind in (select value from json_each(?))`,
  ).all(book.id, JSON.stringify(referencing.map(({ name }) => name))) as ReferencingRow[]
  const cleared = new Set(sql(book.db, clearedIds).pluck().all())
  for (const { id, kind, fields } of found) {
    const { shape } = kinds.get(kind)!
    const record = JSON.parse(fields) as FieldsObject
    const keys = Object.keys(shape).filter((key) => canBeEmptied(shape[key]!) && cleared.has(record[key]))
    const emptied = keys.flatMap((key) => [
      [key, 0],
      [nameFieldFor(key), ''],
    ])
    if (keys.length) book.patchRaw(kinds.get(kind)!, id, Object.fromEntries(emptied))
  }
}

/**
 * Returns whether records of a shape can reference a kind, by references that pass the test: by default those that aren't
 * weak.
 */
const canReferenceKind = (shape: Shape, kind: string, test = ({ isWeak }: Reference) => !isWeak): boolean =>
  Object.values(shape).some(
    ({ reference, rowShape }) =>
      (reference && test(reference) && reference.kinds.some((each) => each.kind === kind)) ||
      (rowShape && canReferenceKind(rowShape, kind, test)),
  )

const hasFixedName = (shape: Shape, key: string): boolean =>
  !!shape[key]?.reference?.hasFixedName ||
  Object.values(shape).some((field) => field.rowShape && hasFixedName(field.rowShape, key))

interface ReferencingRow {
  id: number
  kind: string
  fields: string
  /** The fields that a correction changes as JSON, if one awaits approval. Only some queries select it. */
  correction?: string | null
}

/**
 * Calls `change` for every reference to a record, also in deleted ones, and `save` once for each record that was changed. `change` returns
 * false if it leaves the reference as it is. With a `companyId`, also finds references in the records that the company's books
 * share.
 */
function updateReferencingRecords(
  book: Book,
  id: number,
  change: (object: FieldsObject, key: string, kind: string) => boolean | void,
  save: (record: ReferencingRow, fields: FieldsObject) => void,
  companyId = book.id,
): void {
  const find = sql(book.db, 'select id, kind, fields, approval from records where id = ? and book in (?, ?)')
  const writeApproval = sql(book.db, 'update records set approval = ? where id = ?')
  for (const each of sql(book.db, 'select record from mentions where named = ?').pluck().all(id)) {
    const record = find.get(each, book.id, companyId) as (ReferencingRow & { approval?: string }) | undefined
    if (!record) continue
    const fields = JSON.parse(record.fields)
    const approval = record.approval?.includes('"correction":') ? JSON.parse(record.approval) : undefined
    let hasChanged = false
    for (const object of objectsIn([fields, approval?.correction])) {
      const referencingKeys = Object.keys(object).filter(
        (key) => object[key] === id && isReferenceField(object, key),
      )
      for (const key of referencingKeys) if (change(object, key, record.kind) !== false) hasChanged = true
    }
    if (hasChanged && approval) writeApproval.run(JSON.stringify(approval), record.id)
    if (hasChanged) save(record, fields)
  }
}

/**
 * Replaces the references to the record `id` in all records, for example when two warehouses are merged. Calls
 * `change(object, key)` for each reference, and then stores the changed records. They need no new approval. `change` has to
 * assign:
 * - `object[key]`: the new id.
 * - `object[nameFieldFor(key)]`: the new name, if the object has this field.
 */
export function rewriteReferences(
  book: Book,
  id: number,
  change: (object: FieldsObject, key: string) => void,
): void {
  const write = sql(book.db, 'update records set fields = ? where id = ?')
  updateReferencingRecords(book, id, change, (record, fields) => {
    write.run(JSON.stringify(fields), record.id)
    book.rebuild(kinds.get(record.kind)!, record.id)
  })
}

/**
 * Updates the name of a renamed record in all records that store this name beside the id. References with `hasFixedName`,
 * such as those in the lines of an order, keep the old name.
 */
export function updateReferencedName(book: Book, id: number, name: string): void {
  const write = sql(book.db, 'update records set fields = ? where id = ?')
  // Few names are in the search text. Writing that column only if it changes saves updates of the large indexes.
  const writeWords = sql(book.db, 'update records set words = @words where id = @id and words <> @words')
  const rename = (object: FieldsObject, key: string, kind: string) => {
    const nameField = nameFieldFor(key)
    if (!(nameField in object) || hasFixedName(kinds.get(kind)!.shape, key)) return false
    object[nameField] = name
    return true
  }
  const save = ({ id, kind }: ReferencingRow, fields: FieldsObject) => {
    write.run(JSON.stringify(fields), id)
    writeWords.run({ id, words: recordSearchText(kinds.get(kind)!, fields) })
  }
  // Users belong to the company. Their data permissions contain names, too.
  updateReferencingRecords(book, id, rename, save, book.companyId)
}
