import {
  approvalOf,
  approves,
  auditSetting,
  decide,
  mayDecide,
  mayDecideRevocation,
  type Approval,
  type Step,
} from './approvals'
import { bookEffects, type Cause } from './booking'
import { nextId, sql, type Db } from './database'
import { read, type Input, type Shape } from './fields'
import { columns, wordsOf, type Kind, type Standing, type Stored } from './kind'
import { opened, select, slice, type Page, type Query, type Selection } from './query'
import { renameReferences } from './references'
import { refuse } from './refusal'
import { respectSeals } from './seals'

interface Row extends Standing {
  deleted: number
  fields: string
  approval: string | null
}

type Totals<Sum extends string> = { count: number; awaiting: number } & Record<Sum, number>

/** Who acts, and when. */
export interface Actor {
  user: { id: number; name: string }
  now: string
}

/** The records of one account book, or of a company itself: what its books share. */
export class Book {
  constructor(
    readonly db: Db,
    readonly id: number,
    readonly actor: Actor,
  ) {}

  /** A record that stands, or in the recycle bin when that is asked for; undefined when there is none. */
  find<S extends Shape>(
    kind: Kind<S>,
    id: number | string | undefined,
    deleted = false,
  ): Stored<S> | undefined {
    const row = this.#row(kind, id)
    return row && (deleted || !row.deleted) ? stored(kind, row) : undefined
  }

  get<S extends Shape>(kind: Kind<S>, id: number | string | undefined, deleted = false): Stored<S> {
    return this.find(kind, id, deleted) ?? refuse('数据不存在或已被删除')
  }

  /** The only or first record of a kind that meets the criteria. */
  first<S extends Shape>(kind: Kind<S>, where: Query<S>['where'] = {}): Stored<S> | undefined {
    return this.all(kind, { where, limit: 1 })[0]
  }

  all<S extends Shape>(kind: Kind<S>, query: Query<S> & { limit?: number } = {}): Stored<S>[] {
    const { text, values } = select(this.id, kind, query).rows(query.limit)
    return (sql(this.db, text).all(...values) as Row[]).map((row) => stored(kind, row))
  }

  /** One page of a list (`pageSize` and `pageIndex` of the request), with the number and sums of all that match. */
  list<S extends Shape, Sum extends keyof S & string = never>(
    kind: Kind<S>,
    query: Query<S> & { page: Page; sum?: Sum[] },
  ): { rows: Stored<S>[] } & Totals<Sum> {
    const { size, offset } = slice(query.page)
    const { text, values } = select(this.id, kind, query).rows(size, offset)
    const rows = (sql(this.db, text).all(...values) as Row[]).map((row) => stored(kind, row))
    return { rows, ...this.total(kind, query, ...(query.sum ?? [])) }
  }

  /** How many records meet the criteria, how many of them await approval, and the sums of the fields named. */
  total<S extends Shape, Sum extends keyof S & string = never>(
    kind: Kind<S>,
    query: Selection<S>,
    ...sum: Sum[]
  ): Totals<Sum> {
    const { text, values } = select(this.id, kind, query).totals(sum)
    return sql(this.db, text).get(...values) as Totals<Sum>
  }

  /**
   * What a user saves: a new record, or with an id above 0 a change of one, in which an absent field stays as it
   * was. Takes the request's fields as they came. Its approval, where the kind has approvers, starts anew: also for
   * one out of the recycle bin, which stands again. Other kinds do not come back.
   */
  save<S extends Shape>(kind: Kind<S>, input: Input<S>, id: number | string = 0): Stored<S> {
    const old = Number(id) > 0 ? this.get(kind, id, kind.approval > 0) : undefined
    if (old) respectSeals(this, kind, old)
    const given = { ...(old ?? this.#blank(kind)), ...read(kind.shape, input, old) }
    respectSeals(this, kind, given)
    const record = { ...given, ...kind.derive?.(given, this) }
    const approval = kind.approval ? this.#approvalOf(kind, record, old) : undefined
    const standing = { is_recyclebin: 0, audit_status: approval ? 1 : 3 }
    const saved = this.#write(kind, { ...record, ...standing }, approval, '撤销')
    const name = kind.called && saved[kind.called]
    if (old && name !== old[kind.called!]) renameReferences(this, saved.id, String(name))
    return saved
  }

  /** What the service itself changes in a record: its approval stays as it is. */
  patch<S extends Shape>(kind: Kind<S>, id: number | string, input: Input<S>): Stored<S> {
    const old = this.get(kind, id)
    const record = { ...old, ...read(kind.shape, input, old) }
    return this.#write(kind, record, this.approval(kind, record.id), '撤销')
  }

  /**
   * Into the recycle bin: the record stays readable there, its effects are taken back. What approvers have passed
   * has to be taken back by them first.
   */
  remove(kind: Kind, id: number | string | undefined): void {
    const record = this.get(kind, id)
    const approval = this.approval(kind, record.id)
    if (approval && record.audit_status === 3) refuse('已审核的数据不能删除,请先申请撤销')
    respectSeals(this, kind, record)
    this.#write(kind, { ...record, is_recyclebin: 1 }, approval, '删除')
  }

  /** Works out anew what is kept beside a record's own fields, when its kind's declaration has changed. */
  renew(kind: Kind, id: number): void {
    const row = this.#row(kind, id)!
    const record = stored(kind, row)
    const by = { user_id: record.user_id, time: record.last_modify_time }
    this.#keep(kind, record, approvalIn(row), by, '重算')
  }

  approval(kind: Kind, id: number | string): Approval | undefined {
    return approvalIn(this.#row(kind, id))
  }

  /** An approver passes (`auditType` 1) or rejects (2) a record that awaits approval. */
  audit<S extends Shape>(kind: Kind<S>, id: number | string | undefined, fields: Decision): Stored<S> {
    const record = this.get(kind, id)
    if (record.audit_status !== 1) refuse('该数据已审核,请刷新后查看')
    respectSeals(this, kind, record)
    const pass = passes(fields)
    const step = this.#step(pass ? '审核通过' : '审核驳回', fields.remark)
    const [approval, audit_status] = decide(this.approval(kind, record.id), step, pass)
    const derived = audit_status === 3 && kind.derive?.(record, this)
    return this.#write(kind, { ...record, ...derived, audit_status }, approval, '撤销')
  }

  /** Asks the approvers to take an approved record back. */
  applyRevoke(kind: Kind, id: number | string | undefined, fields: Pick<Decision, 'remark'>): void {
    const record = this.get(kind, id)
    const approval = this.approval(kind, record.id)
    if (record.audit_status !== 3 || !approval) refuse('该数据当前不能申请撤销')
    if (approval.revocation) refuse('已申请撤销,请等待审核')
    const revocation = this.#step('申请撤销', fields.remark)
    const steps = [...approval.steps, revocation]
    this.#write(kind, record, { ...approval, steps, revocation }, '撤销')
  }

  /** An approver grants (`auditType` 1) or refuses (2) that; a record taken back stands as rejected. */
  auditRevoke<S extends Shape>(kind: Kind<S>, id: number | string | undefined, fields: Decision): Stored<S> {
    const record = this.get(kind, id)
    const approval = this.approval(kind, record.id)
    if (!approval?.revocation) refuse('该数据没有撤销申请')
    if (!mayDecideRevocation(approval, this.actor.user.id)) refuse('您不是当前审核人')
    respectSeals(this, kind, record)
    const pass = passes(fields)
    const { revocation: _, ...rest } = approval
    const steps = [...approval.steps, this.#step(pass ? '撤销通过' : '撤销驳回', fields.remark)]
    return this.#write(kind, pass ? { ...record, audit_status: 2 } : record, { ...rest, steps }, '撤销')
  }

  /** An approver puts an approved record back to awaiting approval. */
  reopen<S extends Shape>(kind: Kind<S>, id: number | string | undefined): Stored<S> {
    const record = this.get(kind, id)
    const passed = this.approval(kind, record.id)
    if (record.audit_status !== 3 || !passed || passed.revocation) refuse('该数据当前不能变更审核状态')
    if (!approves(passed, this.actor.user.id)) refuse('您不是当前审核人')
    respectSeals(this, kind, record)
    const approval = this.#approvalOf(kind, record, record)
    if (!approval) refuse('该数据没有设置审核人')
    approval.steps = [...approval.steps, this.#step('变更为待审核', '')]
    return this.#write(kind, { ...record, audit_status: 1 }, approval, '撤销')
  }

  /**
   * The operations open to the user on a record, for its detail page: "1" or "0" each. `may` tests a right of the
   * kind's module.
   */
  actions(kind: Kind, record: Standing, may: (operation: 'edit' | 'delete') => boolean) {
    const approval = this.approval(kind, record.id)
    const user = this.actor.user.id
    const flag = (open: boolean) => (open && !record.is_recyclebin ? '1' : '0')
    const passed = record.audit_status === 3 && !!approval
    return {
      audit: flag(record.audit_status === 1 && mayDecide(approval, user)),
      edit: flag(!passed && may('edit')),
      delete: flag(!passed && may('delete')),
      reminder: '0',
      revoke_apply: flag(passed && !approval.revocation && may('edit')),
      revoke_audit: flag(mayDecideRevocation(approval, user)),
      change_status: flag(passed && !approval.revocation && approves(approval, user)),
      correction: flag(passed && !approval.revocation && may('edit')),
    }
  }

  /** A question of one's own to the tables. `@book` stands for this book; other values are bound by name. */
  ask<T>(text: string, values: Record<string, string | number | null> = {}): T[] {
    return sql(this.db, text).all({ book: this.id, ...values }) as T[]
  }

  /** An id for a line inside a record, from the same sequence as the records'. */
  nextId(): number {
    return nextId(this.db)
  }

  #row(kind: Kind, id: number | string | undefined): Row | undefined {
    return sql(this.db, `select ${opened} from records where id = ? and book = ? and kind = ?`).get(
      Number(id) || 0,
      this.id,
      kind.name,
    ) as Row | undefined
  }

  #blank<S extends Shape>(kind: Kind<S>): Stored<S> {
    const { now, user } = this.actor
    const standing = {
      audit_status: 3,
      is_recyclebin: 0,
      add_time: now,
      last_modify_time: now,
      user_id: user.id,
    }
    return { ...kind.empty, ...standing, id: this.nextId() }
  }

  #approvalOf(kind: Kind, record: object, old: Standing | undefined): Approval | undefined {
    const setting = this.first(auditSetting, { workflow_type: kind.approval })
    return approvalOf(setting, record, old && this.approval(kind, old.id)?.steps)
  }

  #step(operate_command: string, remark = ''): Step {
    const { user, now } = this.actor
    return { user_id: user.id, audit_name: user.name, operate_command, audit_time: now, remark }
  }

  #write<S extends Shape>(
    kind: Kind<S>,
    record: Stored<S>,
    approval: Approval | undefined,
    cause: Cause,
  ): Stored<S> {
    const { now: time, user } = this.actor
    const changed = { ...record, last_modify_time: time }
    this.#keep(kind, changed, approval, { user_id: user.id, time }, cause)
    return changed
  }

  #keep<S extends Shape>(
    kind: Kind<S>,
    record: Stored<S>,
    approval: Approval | undefined,
    by: { user_id: number; time: string },
    cause: Cause,
  ): void {
    const { id, audit_status, is_recyclebin, add_time, last_modify_time, user_id, ...fields } = record
    const values = fields as Record<string, unknown>
    const held: Record<string, unknown> = Object.fromEntries(columns.map((name) => [name, null]))
    for (const [field, column] of Object.entries(kind.column))
      held[column!] = column === 'answers' ? JSON.stringify(values[field]) : values[field]
    sql(this.db, save).run({
      ...held,
      id,
      book: this.id,
      kind: kind.name,
      deleted: is_recyclebin,
      audit_status,
      user_id,
      add_time,
      last_modify_time,
      words: wordsOf(kind, values),
      fields: JSON.stringify(fields),
      approval: approval ? JSON.stringify(approval) : null,
    })
    const stands = audit_status === 3 && !is_recyclebin
    const date = String(held.date || add_time.slice(0, 10))
    bookEffects(
      this.db,
      { book: this.id, record: id, date, ...by },
      stands ? kind.effects(record) : [],
      cause,
    )
  }
}

const standing = ['id', 'book', 'kind', 'deleted', 'audit_status', 'user_id', 'add_time', 'last_modify_time']
const names = [...standing, ...columns, 'words', 'fields', 'approval']
const save = `insert into records (${names.join(', ')}) values (${names.map((name) => `@${name}`).join(', ')})
  on conflict (id) do update set ${names.map((name) => `${name} = excluded.${name}`).join(', ')}`

const approvalIn = (row: Row | undefined): Approval | undefined =>
  row?.approval ? JSON.parse(row.approval) : undefined

function stored<S extends Shape>(kind: Kind<S>, row: Row): Stored<S> {
  const { id, audit_status, deleted, add_time, last_modify_time, user_id } = row
  const standing = { id, audit_status, is_recyclebin: deleted, add_time, last_modify_time, user_id }
  const record = { ...kind.empty, ...JSON.parse(row.fields), ...standing }
  // Rows written before their kind gained a field lack it.
  for (const list of kind.lists)
    record[list] = record[list].map((each: object) => ({ ...kind.shape[list]!.row, ...each }))
  return record
}

export interface Decision {
  auditType?: string
  remark?: string
}
const passes = ({ auditType }: Decision) =>
  auditType === '1' || (auditType !== '2' && refuse('请选择通过或驳回'))
