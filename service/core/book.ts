import { isDeepStrictEqual } from 'node:util'
import type { ModuleKey } from '../../src/shared/rights'
import { auditStatuses, isApproved, isPending } from '../../src/shared/approvals'
import { numberingRules } from '../../src/shared/settings'
import {
  approvalRouting,
  startApproval,
  resolveApprovers,
  type Approval,
  type ApprovalHistory,
} from './approvals'
import { logAndNotify, updatePendingDecisions } from './approvalWorkflow'
import { company as companies, user as users, type CompanySettings } from './company'
import { requireCreator } from './creators'
import { nextId, nextRevision, sql, type Db } from './database'
import { omitServerOnly, parseFields, type ClientInput, type Input, type Shape } from './fields'
import {
  columnValue,
  combineKinds,
  hasRevocations,
  isGeneratedByOwner,
  kinds,
  moduleOf,
  type BaseRecord,
  type FieldColumn,
  type Kind,
  type StoredRecord,
} from './kind'
import { recalculateCachedBalances } from './ledgerFields'
import { dryRun, runChecked } from './ledgers'
import { recordNames } from './links'
import { findPeriodLock, requireNoPeriodLock } from './periodLocks'
import { postEffects, type PostingReason } from './posting'
import { findPricedLater, updatePriceHistory, updateProducts } from './prices'
import {
  buildQuery,
  buildSumsQuery,
  ledgerFieldColumns,
  parsePage,
  recordColumns,
  type Filter,
  type GroupBy,
  type Page,
  type Query,
  type Subtotals,
} from './query'
import {
  applyCorrection,
  changedFields,
  currentEffects,
  effectDate,
  hasAllFields,
  parseApproval,
  toRecord,
  toRow,
  upsertSql,
  type RecordRow,
} from './recordRow'
import {
  fillSpecialNames,
  indexReferences,
  isReferenced,
  resolveReferences,
  updateReferencedName,
} from './references'
import { refuse } from './refusal'
import { markOneDeletedInSettings, relinkSettings } from './settingReferences'
import {
  isVisibleWith,
  loadHiddenItems,
  restrictQuery,
  visibilityOf,
  type Scope,
  type Visibility,
} from './visibility'

type Totals<Sum extends string> = { count: number; awaiting: number } & Record<Sum, number>

/** Input for a record that may exist already. With an `id`, it changes that record. */
export type RecordInput<S extends Shape> = ClientInput<S> & { id?: number | string }

interface SaveOptions<S extends Shape> {
  /** Saves a draft, which isn't in effect and which needs no approval yet. */
  draft?: boolean
  /** Values of the server-only fields, which the input can't set. */
  serverOnly?: Input<S>
  /** The record on which a new one is based, such as the sale of a return. What it references may be hidden from the user. */
  source?: object
}

interface FindOptions {
  includeDeleted?: boolean
  withCorrection?: boolean
}

interface WriteOptions {
  reason?: PostingReason
  ignorePeriodLocks?: boolean
  /** Leaves the revision and the time of the last change as they are, so that open forms of the record can still be saved. */
  keepsRevision?: boolean
}

/** The longest counter that `nextNumber` continues. Numbers that users typed with more digits are ignored. */
const maxDigits = 12

/** The user who acts, the time, and what the request says about it. */
export interface Actor {
  user: { id: number; name: string }
  /** Such as '2026-03-15 09:00:00'. */
  now: string
  /** The client's code, `apptype`. */
  client?: string
  /** Revisions of the records that the user's page shows, by id. */
  seenRevisions?: Map<number, number>
  /** All numbers in the request. References to other ids were chosen by the service, and need no check of visibility. */
  requestNumbers?: Set<number>
}

/** Id of the book that contains the companies themselves, and what belongs to none of them. */
export const companiesBookId = 0

/** The records of one account book, or the records of a company that its books share. */
export class Book {
  #companyId?: number
  #visibility?: Visibility

  /** With a `scope` the book contains only what the user may see. */
  constructor(
    readonly db: Db,
    readonly id: number,
    readonly actor: Actor,
    scope?: Scope,
  ) {
    this.#visibility = visibilityOf(this, scope)
  }

  /** The same book with all its records: for bookkeeping and checks, never for data that is shown to the user. */
  get withHiddenRecords(): Book {
    return this.#visibility ? new Book(this.db, this.id, this.actor) : this
  }

  /** Returns this book with those records that another user of the company may see. */
  seenBy(userId: number): Book {
    const { id, user_name: name, scopes } = new Book(this.db, this.companyId, this.actor).get(users, userId)
    return new Book(this.db, this.id, { ...this.actor, user: { id, name } }, scopes[this.id])
  }

  /**
   * Returns whether the record that is being saved may reference another one. Users can only choose records that they see; the
   * service can choose any.
   */
  canReference(id: number): boolean {
    if (!this.#visibility || this.actor.requestNumbers?.has(id) === false) return true
    return this.query('select 1 from records where id = @id', { id }).length > 0
  }

  /** Whether there are records that the user may not see. */
  get isRestricted(): boolean {
    return !!this.#visibility
  }

  /** Returns an SQL condition for `query`: the user could see the record `row` if it had these values, see `isVisibleWith`. */
  couldSee(row: string, values: Record<string, string>): string {
    return this.#visibility ? isVisibleWith(this.#visibility, row, values) : 'true'
  }

  /** Id of the company that the account book belongs to; 0 if this is the company itself. */
  get companyId(): number {
    this.#companyId ??=
      (sql(this.db, "select book from records where id = ? and kind = 'accountBook'").pluck().get(this.id) as
        number | undefined) ?? 0
    return this.#companyId
  }

  /** The settings of the company. */
  get settings(): CompanySettings {
    return (
      new Book(this.db, companiesBookId, this.actor).find(companies, this.companyId) ?? companies.defaults
    )
  }

  /**
   * Returns a record, or undefined if there is none. While a correction awaits approval, this is the approved version, as in lists
   * and reports.
   * - `includeDeleted`: the record can also be in the recycle bin.
   * - `withCorrection`: returns the correction instead, if one awaits approval. For pages that show or edit it, and its approvers.
   */
  find<S extends Shape>(
    kind: Kind<S>,
    id: number | string | undefined,
    { includeDeleted = false, withCorrection = false }: FindOptions = {},
  ): StoredRecord<S> | undefined {
    const row = this.#findRow(kind, id)
    // Parts that were deleted by themselves can't be read any more. Other deleted records can.
    const isGone = row?.deleted && (!includeDeleted || (kind.belongsTo && !row.owner_id))
    if (!row || isGone) return
    return toRecord(kind, withCorrection ? applyCorrection(row) : row)
  }

  /** Returns a record like `find`, but refuses the action if there is none. */
  get<S extends Shape>(
    kind: Kind<S>,
    id: number | string | undefined,
    options: FindOptions = {},
  ): StoredRecord<S> {
    return this.find(kind, id, options) ?? refuse('数据不存在或已被删除')
  }

  /** Returns the record that matches, the newest if there are several, or undefined. */
  first<S extends Shape>(kind: Kind<S>, where: Query<S>['where'] = {}): StoredRecord<S> | undefined {
    return this.all(kind, { where, limit: 1 })[0]
  }

  /**
   * Returns a record of which there is always exactly one, such as a setting, and creates it at its first use. It has no
   * creator for whom it could be reserved.
   */
  getOrCreate<S extends Shape>(kind: Kind<S>, fields: Input<S> = {}): StoredRecord<S> {
    const found = this.first(kind, fields as Query<S>['where'])
    return found ?? this.#write(kind, { ...this.#buildRecord(kind, {}, undefined, fields), user_id: 0 })
  }

  /** Returns all records that match, by default the newest first. */
  all<S extends Shape>(kind: Kind<S>, query: Query<S> & { limit?: number } = {}): StoredRecord<S>[] {
    const { text, values } = buildQuery(this, kind, query).rows(query.limit)
    return this.#select<RecordRow>(text, values).map((row) => toRecord(kind, row))
  }

  /** Returns the ids of all records that match, in order. For lists that are combined before one page is loaded. */
  ids<S extends Shape>(kind: Kind<S>, query: Query<S> & { limit?: number } = {}): number[] {
    const { text, values } = buildQuery(this, kind, query).ids(query.limit)
    return this.#select<{ id: number }>(text, values).map(({ id }) => id)
  }

  /** Returns some fields of all records that match, in no order. For calculations over thousands of records. */
  selectFields<S extends Shape, Name extends keyof StoredRecord<S> & string>(
    kind: Kind<S>,
    query: Filter<S>,
    ...names: Name[]
  ): Pick<StoredRecord<S>, Name>[] {
    const { text, values } = buildQuery(this, kind, query).values(names)
    return this.#select(text, values)
  }

  /**
   * Returns one page of a list, with the number and sums of all records that match. `page` takes `pageSize` and `pageIndex`
   * as the request has them.
   */
  list<S extends Shape, Sum extends keyof S & string = never, Part extends string = never>(
    kind: Kind<S>,
    query: Query<S> & Subtotals<S, Part> & { page: Page; sum?: Sum[] },
  ): { rows: StoredRecord<S>[] } & Totals<Sum | Part> {
    const { size, offset } = parsePage(query.page)
    const resolved = this.#resolveKeyword(kind, query)
    const totals = this.totals(kind, resolved, ...(query.sum ?? []))
    if (totals.count <= offset) return { rows: [], ...totals }
    const { text, values } = buildQuery(this, kind, resolved).rows(size, offset)
    return { rows: this.#select<RecordRow>(text, values).map((row) => toRecord(kind, row)), ...totals }
  }

  /**
   * Replaces a keyword by the ids of the records that contain it, if they are few. Then the texts are searched only once.
   */
  #resolveKeyword<S extends Shape, Q extends Query<S>>(kind: Kind<S>, query: Q): Q {
    const maxIds = 2000
    if (!query.keyword?.trim() || query.where?.id) return query
    const { text, values } = buildQuery(this, kind, query).values(['id'], maxIds)
    const ids = this.#select<{ id: number }>(text, values).map(({ id }) => id)
    return ids.length < maxIds ? { ...query, keyword: '', where: { ...query.where, id: ids } } : query
  }

  /**
   * Returns one page of a list over several kinds. Criteria are columns that the kinds share. Each row contains its `kind`.
   */
  listAcrossKinds<S extends Shape = any>(
    listed: Kind<S>[],
    query: Query<Record<FieldColumn, any>> & { page: Page; sum?: FieldColumn[] },
  ): { rows: (StoredRecord<S> & { kind: string })[] } & Totals<FieldColumn> {
    const { size, offset } = parsePage(query.page)
    const combined = combineKinds(listed)
    const { text, values } = buildQuery(this, combined, query).rows(size, offset)
    const rows = this.#select<RecordRow>(text, values).map((row) => ({
      ...toRecord(kinds.get(row.kind)!, row),
      kind: row.kind,
    }))
    return { rows, ...this.totals(combined, query, ...(query.sum ?? [])) } as never
  }

  /** Returns how many records match, how many of these are `awaiting` approval, and the sums of the given fields. */
  totals<S extends Shape, Sum extends keyof S & string = never, Part extends string = never>(
    kind: Kind<S>,
    query: Filter<S> & Subtotals<S, Part>,
    ...sum: Sum[]
  ): Totals<Sum | Part> {
    const { text, values } = buildQuery(this, kind, query).totals(sum, query.subtotals)
    return this.#select<Totals<Sum | Part>>(text, values)[0]!
  }

  /**
   * Returns sums over approved records, grouped by a field with the largest sum first, or by 'day', 'month' or 'year'. Each
   * row contains the group as `groupKey`, and its `name` if the field is a reference. Of split records only the parts that
   * match are counted.
   */
  sumApprovedBy<S extends Shape, Sum extends keyof S & string>(
    kind: Kind<S>,
    by: GroupBy<S>,
    query: Filter<S>,
    ...sum: Sum[]
  ): ({ groupKey: string | number; name: string } & Record<Sum, number>)[] {
    const { text, values } = buildSumsQuery(this, kind, by, query, sum)
    const rows = this.#select<{ groupKey: string | number } & Record<Sum, number>>(text, values)
    const ids = kind.shape[by as string]?.reference ? rows.map(({ groupKey }) => Number(groupKey)) : []
    const names = recordNames(this, ids)
    return rows.map((row) => ({ ...row, name: names.get(Number(row.groupKey)) ?? '' }))
  }

  /**
   * Saves what a user has entered: a new record, or with an id above 0 a change. Takes the fields as the request contains
   * them; absent fields stay as they were. If the record needs approval, its approval starts again. A deleted
   * record is restored if its kind `canBeRestored`.
   */
  save<S extends Shape>(
    kind: Kind<S>,
    input: ClientInput<S>,
    id: number | string = 0,
    { draft = false, serverOnly = {}, source }: SaveOptions<S> = {},
  ): StoredRecord<S> {
    const options = { includeDeleted: kind.canBeRestored, withCorrection: true }
    const old = Number(id) > 0 ? this.get(kind, id, options) : undefined
    if (old) this.#requireChangeable(kind, old, '修改')
    // While a correction awaits approval, this is the approved version.
    const stored = old && this.withHiddenRecords.get(kind, old.id, { includeDeleted: true })
    const oldHistory = old && this.#approvalHistory(kind, old.id)
    if (stored && oldHistory) {
      // Before the first decision, the history doesn't contain the department and project yet.
      oldHistory.home ??= approvalRouting(kind, stored)
      delete oldHistory.correction // what is saved now replaces it
    }
    const record = this.#buildRecord(kind, input, old, serverOnly, source)
    const keepsApproved =
      !draft && !!stored && kind.hasCorrections && isApproved(stored) && !stored.is_recyclebin
    // What is the same as the approved version needs no new approval.
    const isAsApproved = keepsApproved && !Object.keys(changedFields(kind, stored, record)).length
    if (isAsApproved && !stored.has_correction) return stored
    const keepsHistory = draft || isAsApproved

    const approval =
      kind.approvalCode && !keepsHistory
        ? startApproval(this.withHiddenRecords, kind, record, oldHistory)
        : undefined
    if (keepsApproved && approval) approval.corrector = this.actor.user.id
    const submittedStatus = approval ? auditStatuses.pending : auditStatuses.approved
    const changed = {
      ...record,
      is_recyclebin: 0,
      audit_status: draft ? auditStatuses.draft : submittedStatus,
      has_correction: keepsApproved && approval ? 1 : 0,
      ...this.#attachToParent(kind, record),
    }
    const saved = this.#write(kind, changed, keepsHistory ? oldHistory : approval)
    if (isCorrection(saved)) this.#requireApprovable(kind, saved, approval!)
    else this.#updateDependents(kind, saved)

    const { nameField } = kind
    if (!old) relinkSettings(this.withHiddenRecords, kind, saved)
    else if (nameField && saved[nameField] !== old[nameField])
      updateReferencedName(this.withHiddenRecords, saved.id, String(saved[nameField]))
    // Even an unchanged record may have taken effect, if it needs no approval any more.
    requireNoPeriodLock(this.withHiddenRecords, kind, saved)
    logAndNotify(this, kind, saved, approval, describeSave(old))
    // The save itself may have changed the balances that the record shows.
    return kind.ledgerFields.length ? this.withHiddenRecords.get(kind, saved.id, options) : saved
  }

  /** Saves a new record, like `save` without an id. */
  create<S extends Shape>(
    kind: Kind<S>,
    input: ClientInput<S>,
    options: SaveOptions<S> = {},
  ): StoredRecord<S> {
    return this.save(kind, input, 0, options)
  }

  /**
   * Changes some fields at a user's request, without starting a new approval. Refused if the user can't see the record, or
   * if it is reserved for its creator.
   */
  patchAsUser<S extends Shape>(
    kind: Kind<S>,
    id: number | string | undefined,
    input: Input<S>,
  ): StoredRecord<S> {
    const record = this.get(kind, id)
    requireCreator(this, kind, record)
    const changed = this.patch(kind, record.id, input)
    this.#updateDependents(kind, changed)
    return changed
  }

  /** Writes fields straight into the stored record. Throws if lists filter, sort or search by one of them: use `patch`. */
  patchRaw<S extends Shape>(kind: Kind<S>, id: number, fields: Partial<StoredRecord<S>>): void {
    const listed = Object.keys(fields).find(
      (name) => kind.columnsByField[name] || kind.searchFields.includes(name),
    )
    if (listed) throw new Error(`Lists of ${kind.name} filter or search by ${listed}. Use patch().`)
    sql(
      this.db,
      `update records set fields = json_patch(fields, ?), revision = nextRevision(revision) where id = ? and kind = ?`,
    ).run(JSON.stringify(fields), id, kind.name)
  }

  /**
   * Changes some fields on behalf of the service, mostly because other data has changed. There is no new approval, and the
   * user needn't see the record. Refused if the record's effects change in a locked period; `ignorePeriodLocks` is for
   * effects that don't alter the locked amounts. `keepsRevision` is for fields that forms don't contain.
   */
  patch<S extends Shape>(
    kind: Kind<S>,
    id: number | string,
    input: Input<S>,
    { ignorePeriodLocks = false, keepsRevision = false } = {},
  ): StoredRecord<S> {
    const old = this.withHiddenRecords.get(kind, id)
    const record = this.#assignRowIds(kind, { ...old, ...parseFields(kind.shape, input, old) })
    const { unversionedFields = [] } = kind
    const isUnversioned =
      unversionedFields.length > 0 && Object.keys(input).every((name) => unversionedFields.includes(name))
    return this.#write(kind, record, this.#approvalHistory(kind, record.id), {
      ignorePeriodLocks,
      keepsRevision: keepsRevision || isUnversioned,
    })
  }

  /**
   * Moves a record to the recycle bin, where it stays readable, and reverses its effects. Refused while other records
   * reference it, and as long as an approval has to be revoked first.
   */
  remove(kind: Kind, id: number | string | undefined): void {
    const record = this.get(kind, id)
    this.#requireChangeable(kind, record, '删除')
    const history = this.#approvalHistory(kind, record.id)
    if (history && isApproved(record) && hasRevocations(kind)) refuse('已审核的数据不能删除,请先申请撤销')
    this.#requireUnused(kind, record)

    // Without an owner, a deleted part isn't restored together with its parent.
    const deleted = { ...record, ...this.#attachToParent(kind, record), is_recyclebin: 1, owner_id: 0 }
    markOneDeletedInSettings(this.withHiddenRecords, kind, record.id)
    const removed = this.#write(kind, deleted, history, { reason: '删除', ignorePeriodLocks: true })
    logAndNotify(this, kind, removed, history, '删除')
  }

  #requireUnused(kind: Kind, { id }: BaseRecord): void {
    if (this.isInUse(kind, id)) refuse(`该${kind.title || '数据'}已被使用,不能删除`)
  }

  /** Returns whether a record that isn't deleted references this one and needs it. */
  isInUse(kind: Kind, id: number): boolean {
    return isReferenced(this.withHiddenRecords, kind, id)
  }

  /** Returns the records of a kind that a record owns, also deleted ones. */
  getOwned<S extends Shape>({ id }: Pick<BaseRecord, 'id'>, kind: Kind<S>): StoredRecord<S>[] {
    const where = 'owner_id = @id and owner_id > 0 and kind = @kind'
    const rows = this.withHiddenRecords.#select<RecordRow>(
      `select ${recordColumns}${ledgerFieldColumns(kind, this.withHiddenRecords)} from records where ${where} order by deleted, id`,
      [],
      { id, kind: kind.name },
    )
    return rows.map((row) => toRecord(kind, row))
  }

  /**
   * Makes the records of a kind that `owner` owns match a list. An input with an `id` changes that record, one without
   * creates a record, and records that the list doesn't contain are deleted. Owned records always have the approval state of
   * their owner, and are deleted and restored with it. Users can't change them by themselves, unless their kind has
   * `belongsTo`. The `serverOnly` values are the same for all of them.
   */
  replaceOwned<S extends Shape>(
    owner: BaseRecord,
    kind: Kind<S>,
    inputs: RecordInput<S>[],
    serverOnly: Input<S> = {},
  ): StoredRecord<S>[] {
    this.requireCurrentRevision(owner)
    if (isCorrection(owner)) throw new Error('Save what a correction changes with `defineDependents`.')
    const unlistedById = new Map(this.getOwned(owner, kind).map((record) => [record.id, record]))
    const saved = inputs.map((input) => {
      const old = unlistedById.get(Number(input.id))
      if (old) unlistedById.delete(old.id)
      return this.#saveOwned(owner, kind, input, old, serverOnly)
    })
    for (const removed of unlistedById.values()) {
      if (kind.belongsTo) {
        this.#requireChangeable(kind, removed, '删除')
        this.#requireUnused(kind, removed)
      }
      // With the negative id of its owner, a deleted record stays readable and isn't restored together with the owner.
      const owner_id = kind.belongsTo ? 0 : -owner.id
      this.#write(kind, { ...removed, is_recyclebin: 1, owner_id }, undefined, { reason: '删除' })
    }
    return saved
  }

  /**
   * Saves the only record of a kind that `owner` owns, see `replaceOwned`. An existing one keeps its id. Without an input it
   * is deleted.
   */
  replaceSingleOwned<S extends Shape>(
    owner: BaseRecord,
    kind: Kind<S>,
    input?: ClientInput<S>,
  ): StoredRecord<S> | undefined {
    const id = this.getOwned(owner, kind)[0]?.id
    return this.replaceOwned(owner, kind, input ? [{ ...input, id }] : [])[0]
  }

  /** Creates one more owned record, and leaves the existing ones as they are. */
  addOwned<S extends Shape>(owner: BaseRecord, kind: Kind<S>, input: ClientInput<S>): StoredRecord<S> {
    this.requireCurrentRevision(owner)
    return this.#saveOwned(owner, kind, input)
  }

  /** Creates or changes one owned record. If nothing is different, it isn't written. */
  #saveOwned<S extends Shape>(
    owner: BaseRecord,
    kind: Kind<S>,
    input: ClientInput<S>,
    old?: StoredRecord<S>,
    serverOnly?: Input<S>,
  ): StoredRecord<S> {
    const { audit_status, is_recyclebin, id: owner_id } = owner
    const inputWithParent = kind.belongsTo ? { ...input, [kind.belongsTo]: owner_id } : input
    const record = {
      ...this.#buildRecord(kind, inputWithParent, old, serverOnly, undefined, owner_id),
      audit_status: old && staysInEffect(kind, old) ? old.audit_status : audit_status,
      is_recyclebin,
    }
    if (old && isDeepStrictEqual(record, old)) return old
    if (old && kind.belongsTo) this.#requireChangeable(kind, old, '修改')
    const saved = this.#write(kind, record)
    this.#updateDependents(kind, saved)
    return saved
  }

  /** Returns the module whose rights apply to a record, or to the kind if no record is given. */
  moduleOf(kind: Kind, record?: object): ModuleKey {
    const relevant = record ? this.parentOrSelf(kind, record) : { kind, record }
    return moduleOf(relevant.kind, relevant.record)
  }

  /** Returns the parent of a part (see `belongsTo`), or the record itself: its rights, approvers and period locks apply. */
  parentOrSelf(kind: Kind, record: object): { kind: Kind; record: StoredRecord<any> } {
    const parentId = Number((record as Record<string, unknown>)[kind.belongsTo ?? '']) || 0
    const parentKind =
      parentId &&
      kinds.get(sql(this.db, 'select kind from records where id = ?').pluck().get(parentId) as string)
    const parent = parentKind && this.withHiddenRecords.find(parentKind, parentId, { includeDeleted: true })
    return parent ? { kind: parentKind, record: parent } : { kind, record: record as StoredRecord<any> }
  }

  /**
   * Returns owner and approval state for a part. Increases the revision of its parent, since open pages of that are outdated
   * now.
   */
  #attachToParent(kind: Kind, record: object): Partial<BaseRecord> {
    if (!kind.belongsTo) return {}
    const parent = this.parentOrSelf(kind, record)
    const { id, audit_status, revision } = this.get(parent.kind, parent.record.id)
    // If the user has seen an older revision, the part can still be saved. Only a change of the parent is refused then.
    if (this.actor.seenRevisions?.get(id) === revision) this.actor.seenRevisions.delete(id)
    sql(this.db, 'update records set revision = nextRevision(revision) where id = ?').run(id)
    return { owner_id: id, audit_status }
  }

  /** Inserts the copy of a record from another book. It needs no approval, and no messages are sent. */
  insertCopy<S extends Shape>(kind: Kind<S>, copy: StoredRecord<S>): void {
    requireNoPeriodLock(this.withHiddenRecords, kind, copy)
    const { now: time, user } = this.actor
    this.#writeRowAndEffects(
      kind,
      { ...copy, last_modify_time: time },
      undefined,
      { user_id: user.id, time },
      '撤销',
    )
    relinkSettings(this.withHiddenRecords, kind, copy)
  }

  /**
   * Rebuilds what is calculated from a record's fields: its columns, references, effects and balances. Fills new fields, and
   * keeps those of other versions. Records in locked periods keep their effects on the ledgers `lockable`.
   */
  rebuild(kind: Kind, id: number, row = this.#findRow(kind, id)!, lockable = new Set<string>()): void {
    const fields = JSON.parse(row.fields)
    fillSpecialNames(kind, fields)
    const stored = toRecord(kind, row, fields, (defaults, all) => ({ ...defaults, ...all }))
    const newFields = hasAllFields(kind, fields) ? {} : kind.migrateFields?.(stored, this, fields)
    const record = { ...stored, ...newFields }
    const lockedLedgers = findPeriodLock(this, kind, record) ? lockable : undefined
    const lastChange = { user_id: record.user_id, time: record.last_modify_time, lockedLedgers }
    this.#writeRowAndEffects(kind, record, parseApproval(row), lastChange, '重算')
    recalculateCachedBalances(this.db, kind, id)
  }

  /** Returns the decisions on a record, without finding out who has to approve it. */
  #approvalHistory(kind: Kind, id: number | string): ApprovalHistory | undefined {
    return parseApproval(this.withHiddenRecords.#findRow(kind, id))
  }

  /** Returns the approval of a record, with those who have to decide on it now; undefined if it needs none. */
  approval(kind: Kind, id: number | string): Approval | undefined {
    const row = this.withHiddenRecords.#findRow(kind, id)
    const history = parseApproval(row)
    return history && resolveApprovers(this.withHiddenRecords, kind, toRecord(kind, row!), history)
  }

  /** Saves a record together with its approval history, after a decision or a request to revoke the approval. */
  saveWithApproval<S extends Shape>(
    kind: Kind<S>,
    record: StoredRecord<S>,
    approval: ApprovalHistory,
  ): StoredRecord<S> {
    const { withHiddenRecords } = this
    const previous = withHiddenRecords.get(kind, record.id)
    const hasNewStatus =
      isApproved(record) !== isApproved(withHiddenRecords.get(kind, record.id, { withCorrection: true }))
    // Only approved records count in the profit. So this is a change even if the effects of the record stay the same.
    if (hasNewStatus)
      for (const version of [previous, record]) requireNoPeriodLock(withHiddenRecords, kind, version)
    const saved = this.#write(kind, record, approval, { ignorePeriodLocks: true })
    if (hasNewStatus && isApproved(saved)) this.#updateDependents(kind, saved)
    return saved
  }

  /** Ends the approval of a correction that was rejected, and returns the record. It stays as it was approved. */
  rejectCorrection<S extends Shape>(kind: Kind<S>, id: number, history: ApprovalHistory): StoredRecord<S> {
    const approved = this.withHiddenRecords.get(kind, id)
    return this.#write(kind, approved, { ...history, home: approvalRouting(kind, approved) })
  }

  /** Refuses a correction that couldn't be approved now, since its approvers could only reject it. */
  #requireApprovable(kind: Kind, correction: StoredRecord<any>, approval: ApprovalHistory): void {
    const approved = { ...correction, audit_status: auditStatuses.approved }
    const history = { ...approval, correction: undefined }
    const refusal = dryRun(this.db, () =>
      runChecked(this.db, () => this.saveWithApproval(kind, approved, history)),
    )
    if (refusal) refuse(refusal)
  }

  #updateDependents(kind: Kind, record: StoredRecord<any>): void {
    for (const update of kind.dependentUpdates) update(record, this.withHiddenRecords)
  }

  /** Returns whether a user has created a record, has to decide on it or has done so. */
  isInvolved({ id, user_id }: Pick<BaseRecord, 'id' | 'user_id'>, user: number): boolean {
    return (
      user_id === user ||
      !!sql(
        this.db,
        `select 1 from awaited where record = @id and user_id = @user
         union all select 1 from decided where record = @id and user_id = @user`,
      ).get({ id, user })
    )
  }

  /**
   * Runs an SQL query. The tables contain only what the user may see. `@book` is the id of this book and `@me` that of the
   * user; other values are bound by name.
   */
  query<T>(text: string, values: Record<string, string | number | null> = {}): T[] {
    return this.#select<T>(text, [], { book: this.id, ...values })
  }

  /** Returns how document numbers begin, such as "XS260315-", by the company's rule for orders or for financial records. */
  numberPrefix(letters: string, series: 'order' | 'finance' = 'order', time = this.actor.now): string {
    const { settings } = this
    const [year = '', month = '', day = ''] = time.slice(0, 10).split('-')
    const shownYear = year.slice(-settings[`${series}_voucher_year_length`])
    // The count starts again with each day, month or year, by the company's rule.
    const rule = settings[`${series}_voucher_rule`]
    const shownMonth = rule < numberingRules.yearly ? month : ''
    const shownDay = rule < numberingRules.monthly ? day : ''
    return `${letters}${shownYear}${shownMonth}${shownDay}-`
  }

  /** Returns the next document number with that prefix, such as "XS260315-0001". */
  nextNumber(letters: string, series: 'order' | 'finance' = 'order'): string {
    const start = this.numberPrefix(letters, series)
    const digits = Math.min(this.settings[`${series}_voucher_id_length`], maxDigits)
    // Numbers of the same length sort like their counts. So the index leads straight to the highest of each length, and the
    // highest of these is the last one. Numbers with other characters are ignored.
    const [highest] = this.withHiddenRecords.query<{ count: number }>(
      `with recursive lengths (digits) as (select 1 union all select digits + 1 from lengths where digits < ${maxDigits})
       select coalesce(max(cast(substr(last, length(@start) + 1) as integer)), 0) as count
       from (select (select number from records where book = @book and number is not null
                       and length(number) = length(@start) + digits and number between @start and @start || '~'
                       and substr(number, length(@start) + 1) not glob '*[^0-9]*'
                     order by number desc limit 1) as last from lengths)`,
      { start },
    )
    return start + `${highest!.count + 1}`.padStart(digits, '0')
  }

  /** Returns a new id for a record or for a row in one. They share one sequence. */
  nextId(): number {
    return nextId(this.db)
  }

  #select<T>(text: string, values: unknown[], named: Record<string, unknown> = {}): T[] {
    const visibility = this.#visibility
    if (visibility) loadHiddenItems(this.db, visibility)
    const bound = { me: this.actor.user.id, ...named }
    return sql(this.db, visibility ? restrictQuery(text, visibility) : text).all(...values, bound) as T[]
  }

  #findRow(kind: Kind, id: number | string | undefined): RecordRow | undefined {
    const where = 'id = @id and book = @book and kind = @kind'
    return this.#select<RecordRow>(
      `select ${recordColumns}${ledgerFieldColumns(kind, this)} from records where ${where}`,
      [],
      {
        id: Number(id) || 0,
        book: this.id,
        kind: kind.name,
      },
    )[0]
  }

  /**
   * Refuses a change if the record has changed since the user loaded it, is generated by its owner, is locked, or is
   * reserved for its creator. `operation` appears in the message.
   */
  #requireChangeable(kind: Kind, record: StoredRecord<any>, operation: string): void {
    this.requireCurrentRevision(record)
    if (isGeneratedByOwner(kind, record))
      refuse(`该${kind.title || '数据'}由关联单据生成,请在关联单据中${operation}`)
    const lockReason = !record.is_recyclebin && kind.lockReason?.(record, this.withHiddenRecords)
    if (lockReason) refuse(lockReason)
    requireCreator(this, kind, record, operation)
    // Only records in effect that have moved goods or money are in the figures of a locked period. Others can be deleted, or
    // moved to an open one.
    const approved = isCorrection(record) ? this.withHiddenRecords.get(kind, record.id) : record
    if (isApproved(approved) && !approved.is_recyclebin && !kind.isPlanned?.(approved))
      requireNoPeriodLock(this.withHiddenRecords, kind, approved)
  }

  /**
   * Refuses to go on if a record has changed since the user loaded it (optimistic locking), and returns it otherwise. It is
   * checked once per request: later changes are made by the action itself.
   */
  requireCurrentRevision<Record extends BaseRecord>(record: Record): Record {
    const { id, revision } = record
    const seen = this.actor.seenRevisions?.get(id)
    if (seen !== undefined && seen !== revision) refuse('该数据已被修改,请返回刷新后再操作', { changed: id })
    this.actor.seenRevisions?.delete(id)
    return record
  }

  /**
   * Builds the record that is to be saved. Checks required fields, references and period locks, and derives other fields.
   */
  #buildRecord<S extends Shape>(
    kind: Kind<S>,
    input: ClientInput<S>,
    old?: StoredRecord<S>,
    serverOnly: Input<S> = {},
    source?: object,
    owner_id = 0,
  ): StoredRecord<S> {
    const record = this.#assignRowIds(kind, {
      ...(old ?? { ...this.#newRecord(kind), owner_id }),
      ...parseFields(kind.shape, { ...omitServerOnly(kind.shape, input), ...serverOnly }, old),
    })
    for (const [field, message] of Object.entries(kind.required ?? {}))
      if (isEmpty(record[field])) refuse(message as string)
    // A part can't move to another parent.
    if (old && kind.belongsTo) Object.assign(record, { [kind.belongsTo]: old[kind.belongsTo] })
    // When a deleted record is restored, what it references may have been deleted as well: so all references are checked.
    resolveReferences(this, kind, record, old?.is_recyclebin ? undefined : old, source)
    // A document can be saved with owned records in a locked month, as long as these stay the same.
    const lock = !isDeepStrictEqual(record, old) && findPeriodLock(this.withHiddenRecords, kind, record)
    if (lock) refuse(`${lock},或选择其他日期或项目`)
    return { ...record, ...kind.deriveFields?.(record, this.withHiddenRecords) }
  }

  /** Gives ids to new rows. */
  #assignRowIds<S extends Shape>(kind: Kind<S>, record: StoredRecord<S>): StoredRecord<S> {
    for (const list of kind.listFields)
      if (kind.shape[list]!.hasRowIds)
        for (const row of record[list] as { id: number }[]) row.id ||= this.nextId()
    return record
  }

  #newRecord<S extends Shape>(kind: Kind<S>): StoredRecord<S> {
    const { now, user } = this.actor
    const base = {
      audit_status: auditStatuses.approved,
      is_recyclebin: 0,
      add_time: now,
      last_modify_time: now,
      user_id: user.id,
      revision: 0,
      owner_id: 0,
      has_correction: 0,
    }
    return { ...kind.defaults, ...base, id: this.nextId() }
  }

  /**
   * Stores a changed record with its next revision, and updates the records that it owns. `reason` is logged for the postings
   * of the record if it has none any more.
   */
  #write<S extends Shape>(
    kind: Kind<S>,
    record: StoredRecord<S>,
    approval?: ApprovalHistory,
    { reason = '撤销', ignorePeriodLocks = false, keepsRevision = false }: WriteOptions = {},
  ): StoredRecord<S> {
    if (isCorrection(record)) return this.#writeCorrection(kind, record, approval!)
    if (!keepsRevision) this.requireCurrentRevision(record)
    const { now: time, user } = this.actor
    const revision = keepsRevision ? record.revision : nextRevision(record.revision)
    const last_modify_time = keepsRevision ? record.last_modify_time : time
    const has_correction = isApproved(record) && approval?.correction ? 1 : 0
    const changed = { ...record, last_modify_time, revision, has_correction }
    const hasNewEffects = this.#writeRowAndEffects(
      kind,
      changed,
      approval,
      { user_id: user.id, time },
      reason,
    )
    if (hasNewEffects && !ignorePeriodLocks) requireNoPeriodLock(this.withHiddenRecords, kind, changed)
    this.#updateOwnedStates(changed, reason)
    if (kind.belongsTo && !keepsRevision) {
      const parent = this.parentOrSelf(kind, changed)
      this.#updateDependents(parent.kind, parent.record)
    }
    return changed
  }

  /** Stores a correction beside the approved version, which stays in effect until the correction is approved. */
  #writeCorrection<S extends Shape>(
    kind: Kind<S>,
    correction: StoredRecord<S>,
    approval: ApprovalHistory,
  ): StoredRecord<S> {
    const approved = this.withHiddenRecords.get(kind, correction.id)
    approval.correction = changedFields(kind, approved, correction)
    const { revision, last_modify_time } = this.#write(kind, approved, approval)
    return { ...correction, revision, last_modify_time }
  }

  /**
   * Gives owned records the approval state of their owner, and deletes or restores them with it. Those that have stayed in effect
   * meanwhile derive their fields again when the owner is in effect.
   */
  #updateOwnedStates({ id: owner, audit_status, is_recyclebin }: BaseRecord, reason: PostingReason): void {
    const isInEffect = isApproved({ audit_status }) && !is_recyclebin
    const stayingKinds = [...kinds.values()].filter((kind) => kind.staysInEffect).map(({ name }) => name)
    const owned = sql(
      this.db,
      `select id, kind from records
       where owner_id = ? and owner_id > 0
         and (audit_status <> ? or deleted <> ?
           or (? and kind in (select value from json_each(?)))) order by id`,
    ).all(owner, audit_status, is_recyclebin, isInEffect ? 1 : 0, JSON.stringify(stayingKinds)) as {
      id: number
      kind: string
    }[]
    for (const { id, kind: name } of owned) {
      const kind = kinds.get(name)!
      const old = this.withHiddenRecords.get(kind, id, { includeDeleted: true })
      const hasStayed = !is_recyclebin && staysInEffect(kind, old)
      if (hasStayed && !isInEffect) continue
      const record = { ...old, audit_status, is_recyclebin }
      const derived = isInEffect && kind.deriveFields?.(record, this.withHiddenRecords)
      const updated = { ...record, ...derived }
      if (isDeepStrictEqual(updated, old)) continue
      const saved = this.#write(kind, updated, undefined, { reason, ignorePeriodLocks: hasStayed })
      if (isInEffect) this.#updateDependents(kind, saved)
    }
  }

  /** Writes a record's row and everything that is calculated from it. Returns whether its effects have changed. */
  #writeRowAndEffects<S extends Shape>(
    kind: Kind<S>,
    record: StoredRecord<S>,
    approval: ApprovalHistory | undefined,
    author: { user_id: number; time: string; lockedLedgers?: Set<string> },
    reason: PostingReason,
  ): boolean {
    sql(this.db, upsertSql).run(toRow(this.id, kind, record, approval))
    const { user_id: _, owner_id: __, ...ownFields } = record
    for (const fields of [ownFields, approval?.correction ?? {}])
      indexReferences(this.db, kind, record.id, fields)
    if (kind.approvalCode) updatePendingDecisions(this, kind, record, approval)
    const repricedProducts = updatePriceHistory(this.withHiddenRecords, kind, record)
    const { hasNewEffects, goodsMovedSince } = postEffects(
      {
        book: this,
        record: record.id,
        date: effectDate(columnValue(kind, record, 'date'), record),
        ...author,
      },
      currentEffects(kind, record),
      reason,
    )
    // A recalculation of all records updates the products at its end, when the price history is complete.
    if (reason !== '重算') {
      // Goods that are sent back leave with their purchase, which may be older than the last price.
      const movedProducts = kind.repricedRecord?.(record)
        ? goodsMovedSince.keys()
        : findPricedLater(this, goodsMovedSince, record.id)
      updateProducts(this.withHiddenRecords, new Set([...repricedProducts, ...movedProducts]))
    }
    return hasNewEffects
  }
}

/** Whether a record is a correction that awaits approval, not the approved version beside it. */
const isCorrection = (record: BaseRecord) => isPending(record) && !!record.has_correction

/** Returns whether an owned record stays in effect, whatever the approval state of its owner is. */
const staysInEffect = (kind: Kind, record: StoredRecord<any>): boolean =>
  isApproved(record) && !record.is_recyclebin && !!kind.staysInEffect?.(record)

function isEmpty(value: unknown): boolean {
  if (typeof value === 'string') return !value.trim()
  return Array.isArray(value) ? !value.length : !value
}

/** Returns what a save does with the stored record `old`, as the operation log shows it. */
function describeSave(old?: BaseRecord): string {
  if (!old) return '添加'
  return old.is_recyclebin ? '恢复' : '修改'
}
