import { isDeepStrictEqual } from 'node:util'
import type { ModuleKey } from '../../src/shared/rights'
import { approvalOf, asked, chooserOf, type Approval, type Verdicts } from './approvals'
import { bookEffects, type Cause } from './booking'
import { company as companies, type Settings } from './company'
import { nextId, sql, type Db } from './database'
import { noteAwaited, tell } from './deciding'
import { askedIn, read, type Asked, type Input, type Shape } from './fields'
import { kinds, moduleOf, together, type Column, type Kind, type Standing, type Stored } from './kind'
import { leaveName, takePlace } from './heirs'
import { namesOf } from './links'
import { respectMaker } from './makers'
import {
  opened,
  ledgerFieldsOf,
  select,
  slice,
  sumsBy,
  type By,
  type Page,
  type Parts,
  type Query,
  type Selection,
} from './query'
import { isNamed, lookUp, nameCodes, noteNamed, renameReferences } from './references'
import { keepPrices, showPrices } from './prices'
import { refuse } from './refusal'
import { approvalIn, dayOf, effectsOf, isWhole, rowOf, save, stored, type Row } from './rows'
import { renewLedgerFields } from './ledgerFields'
import { hide, narrowed, sightOf, type Scope, type Sight } from './scope'
import { respectSeals } from './seals'

type Totals<Sum extends string> = { count: number; awaiting: number } & Record<Sum, number>

/** A record that belongs to another one: with an `id` it is there already. */
export type Owned<S extends Shape> = Asked<S> & { id?: number | string }

/** How far documents are counted: no number goes on from a longer one, whoever has made that. */
const mostDigits = 12

/** Who acts, when, and from which client. */
export interface Actor {
  user: { id: number; name: string }
  now: string
  client?: string
  /** The records that the user has before him, each with the revision that it had then. */
  seen?: Map<number, number>
  /** Every number in the request: what else a record names the service has chosen. */
  asked?: Set<number>
}

/** The records of one account book, or of a company itself: what its books share. */
export class Book {
  #company?: number
  #sight?: Sight

  /** With a scope it holds what its user may see; `whole` is the same without. */
  constructor(
    readonly db: Db,
    readonly id: number,
    readonly actor: Actor,
    scope?: Scope,
  ) {
    this.#sight = sightOf(this, actor.user.id, scope)
  }

  /** All that the book holds: for bookkeeping and its checks, never for what a user gets to see. */
  get whole(): Book {
    return this.#sight ? new Book(this.db, this.id, this.actor) : this
  }

  /** Whether the user may name a record: a request names only what its user sees. */
  mayName(id: number): boolean {
    if (!this.#sight || this.actor.asked?.has(id) === false) return true
    return this.ask('select 1 from records where id = @id', { id }).length > 0
  }

  /** Whether its user may not see all of it. */
  get isNarrow(): boolean {
    return !!this.#sight
  }

  /** The company that an account book belongs to; 0 for a company's own records. */
  get company(): number {
    this.#company ??=
      (sql(this.db, "select book from records where id = ? and kind = 'accountBook'").pluck().get(this.id) as
        number | undefined) ?? 0
    return this.#company
  }

  /** What that company has set up. */
  get settings(): Settings {
    return new Book(this.db, 0, this.actor).find(companies, this.company) ?? companies.empty
  }

  /** A record that stands, or in the recycle bin when that is asked for; undefined when there is none. */
  find<S extends Shape>(
    kind: Kind<S>,
    id: number | string | undefined,
    deleted = false,
  ): Stored<S> | undefined {
    const row = this.#row(kind, id)
    // A part that was taken out is gone; others lie in the recycle bin.
    const gone = row?.deleted && (!deleted || (kind.belongsTo && !row.owner_id))
    return row && !gone ? stored(kind, row) : undefined
  }

  get<S extends Shape>(kind: Kind<S>, id: number | string | undefined, deleted = false): Stored<S> {
    return this.find(kind, id, deleted) ?? refuse('数据不存在或已被删除')
  }

  /** The only or first record of a kind that meets the criteria. */
  first<S extends Shape>(kind: Kind<S>, where: Query<S>['where'] = {}): Stored<S> | undefined {
    return this.all(kind, { where, limit: 1 })[0]
  }

  /**
   * The same for a record of which there is always one, such as a setting: it is made when somebody first asks for it,
   * and belongs to nobody.
   */
  only<S extends Shape>(kind: Kind<S>, fields: Input<S> = {}): Stored<S> {
    const found = this.first(kind, fields as Query<S>['where'])
    if (!found)
      return this.#write(kind, { ...this.#made(kind, {}, undefined, fields), user_id: 0 }, undefined, '撤销')
    if (found.user_id) sql(this.db, 'update records set user_id = 0 where id = ?').run(found.id)
    return { ...found, user_id: 0 }
  }

  all<S extends Shape>(kind: Kind<S>, query: Query<S> & { limit?: number } = {}): Stored<S>[] {
    const { text, values } = select(this, kind, query).rows(query.limit)
    return this.#rows<Row>(text, values).map((row) => stored(kind, row))
  }

  /** The ids of all that match, in order: for lists that are put in another one before their page is opened. */
  ids<S extends Shape>(kind: Kind<S>, query: Query<S> & { limit?: number } = {}): number[] {
    const { text, values } = select(this, kind, query).ids(query.limit)
    return this.#rows<{ id: number }>(text, values).map(({ id }) => id)
  }

  /** Some fields of all that match, in no order: for what has to be reckoned over thousands. */
  values<S extends Shape, Name extends keyof Stored<S> & string>(
    kind: Kind<S>,
    query: Selection<S>,
    ...names: Name[]
  ): Pick<Stored<S>, Name>[] {
    const { text, values } = select(this, kind, query).values(names)
    return this.#rows(text, values)
  }

  /** One page of a list (`pageSize` and `pageIndex` of the request), with the number and sums of all that match. */
  list<S extends Shape, Sum extends keyof S & string = never, Part extends string = never>(
    kind: Kind<S>,
    query: Query<S> & Parts<S, Part> & { page: Page; sum?: Sum[] },
  ): { rows: Stored<S>[] } & Totals<Sum | Part> {
    const { size, offset } = slice(query.page)
    const asked = this.#byFound(kind, query)
    const totals = this.total(kind, asked, ...(query.sum ?? []))
    if (totals.count <= offset) return { rows: [], ...totals }
    const { text, values } = select(this, kind, asked).rows(size, offset)
    return { rows: this.#rows<Row>(text, values).map((row) => stored(kind, row)), ...totals }
  }

  /** A keyword that few records have is replaced by these: words are searched only once. */
  #byFound<S extends Shape, Asked extends Query<S>>(kind: Kind<S>, query: Asked): Asked {
    const few = 2000
    if (!query.keyword?.trim() || query.where?.id) return query
    const { text, values } = select(this, kind, query).values(['id'], few)
    const id = this.#rows<{ id: number }>(text, values).map((row) => row.id)
    return id.length < few ? { ...query, keyword: '', where: { ...query.where, id } } : query
  }

  /** One page of a list over several kinds, by the columns that they share. Each row names its kind. */
  mixed<S extends Shape = any>(
    of: Kind<S>[],
    query: Query<Record<Column, any>> & { page: Page; sum?: Column[] },
  ): { rows: (Stored<S> & { kind: string })[] } & Totals<Column> {
    const { size, offset } = slice(query.page)
    const asked = together(of)
    const { text, values } = select(this, asked, query).rows(size, offset)
    const rows = this.#rows<Row>(text, values).map((row) => ({
      ...stored(kinds.get(row.kind)!, row),
      kind: row.kind,
    }))
    return { rows, ...this.total(asked, query, ...(query.sum ?? [])) } as never
  }

  /** How many records meet the criteria, how many of them await approval, and the sums of the fields named. */
  total<S extends Shape, Sum extends keyof S & string = never, Part extends string = never>(
    kind: Kind<S>,
    query: Selection<S> & Parts<S, Part>,
    ...sum: Sum[]
  ): Totals<Sum | Part> {
    const { text, values } = select(this, kind, query).totals(sum, query.parts)
    return this.#rows<Totals<Sum | Part>>(text, values)[0]!
  }

  /**
   * What approved records come to by one of their fields, the largest sum first, or by 'day', 'month' or 'year'. Each
   * row tells `of` what, and the `name` of a record that the field names. Of a bill over several accounts those parts
   * count that are asked for.
   */
  sums<S extends Shape, Sum extends keyof S & string>(
    kind: Kind<S>,
    by: By<S>,
    query: Selection<S>,
    ...sum: Sum[]
  ): ({ of: string | number; name: string } & Record<Sum, number>)[] {
    const { text, values } = sumsBy(this, kind, by, query, sum)
    const rows = this.#rows<{ of: string | number } & Record<Sum, number>>(text, values)
    const ids = kind.shape[by as string]?.names ? rows.map(({ of }) => Number(of)) : []
    const names = namesOf(this, ids)
    return rows.map((row) => ({ ...row, name: names.get(Number(row.of)) ?? '' }))
  }

  /**
   * What a user saves: a new record, or with an id above 0 a change of one, in which an absent field stays as it
   * was. Takes the request's fields as they came; what is `ours` the service says apart. Its approval, where the kind has
   * approvers, starts anew: also for one out of the recycle bin, which stands again if its kind `comesBack`. A draft is
   * kept without all that.
   */
  save<S extends Shape>(
    kind: Kind<S>,
    input: Asked<S>,
    id: number | string = 0,
    { draft = false, ours = {} }: { draft?: boolean; ours?: Input<S> } = {},
  ): Stored<S> {
    const old = Number(id) > 0 ? this.get(kind, id, kind.comesBack) : undefined
    if (old) this.#mayChange(kind, old, '修改')
    const before = old && this.#verdicts(kind, old.id)
    // Older files don't say where it was decided on.
    if (old && before?.steps.length) before.home ??= chooserOf(kind, old)
    const record = this.#made(kind, input, old, ours)
    const approval = kind.approval && !draft ? approvalOf(this.whole, kind, record, before) : undefined
    const standing = { is_recyclebin: 0, audit_status: draft ? 0 : approval ? 1 : 3 }
    const kept = draft ? before : approval
    const saved = this.#write(kind, { ...record, ...standing, ...this.#joined(kind, record) }, kept, '撤销')
    const name = kind.called && saved[kind.called]
    if (old && name !== old[kind.called!]) renameReferences(this.whole, saved.id, String(name))
    if (!old) takePlace(this.whole, kind, saved)
    tell(this, kind, saved, approval, old ? (old.is_recyclebin ? '恢复' : '修改') : '添加')
    return kind.fromLedgers.length ? this.whole.get(kind, saved.id) : saved
  }

  /**
   * What a user asks to change in a record by itself, in place of a whole form: its approval stays as it is. It has to be
   * one that he sees, and that the company doesn't leave to somebody else.
   */
  change<S extends Shape>(kind: Kind<S>, id: number | string | undefined, input: Input<S>): Stored<S> {
    const record = this.get(kind, id)
    respectMaker(this, kind, record)
    return this.patch(kind, record.id, input)
  }

  /** Keeps in a record what follows from others, does nothing by itself, and is none of what lists and searches go by. */
  note<S extends Shape>(kind: Kind<S>, id: number, fields: Partial<Stored<S>>): void {
    const listed = Object.keys(fields).find((name) => kind.column[name] || kind.search.includes(name))
    if (listed) throw new Error(`Lists of ${kind.name} go by its ${listed}: patch it.`)
    sql(
      this.db,
      `update records set fields = json_patch(fields, ?), revision = revision + 1 where id = ? and kind = ?`,
    ).run(JSON.stringify(fields), id, kind.name)
  }

  /**
   * What follows from something else, and so the service itself changes in a record: its approval stays as it is. A seal
   * holds what it does to the books, unless it is `unsealed`: nothing that the sealed bills come to.
   */
  patch<S extends Shape>(
    kind: Kind<S>,
    id: number | string,
    input: Input<S>,
    { unsealed = false } = {},
  ): Stored<S> {
    const old = this.whole.get(kind, id)
    const record = this.#numbered(kind, { ...old, ...read(kind.shape, input, old) })
    const { aside = [] } = kind
    const isAside = aside.length > 0 && Object.keys(input).every((name) => aside.includes(name))
    return this.#write(kind, record, this.#verdicts(kind, record.id), '撤销', { unsealed, isAside })
  }

  /**
   * Into the recycle bin: the record stays readable there, its effects are taken back. What approvers have passed has
   * to be taken back by them first, and what other records name stays.
   */
  remove(kind: Kind, id: number | string | undefined): void {
    const record = this.get(kind, id)
    this.#mayChange(kind, record, '删除')
    const approval = this.#verdicts(kind, record.id)
    if (approval && record.audit_status === 3 && kind.revocation) refuse('已审核的数据不能删除,请先申请撤销')
    this.#mayGo(kind, record)
    const alone = { ...record, ...this.#joined(kind, record), is_recyclebin: 1, owner_id: 0 }
    leaveName(this.whole, kind, record.id)
    const removed = this.#write(kind, alone, approval, '删除')
    tell(this, kind, removed, approval, '删除')
  }

  #mayGo(kind: Kind, { id }: Standing): void {
    if (this.inUse(kind, id)) refuse(`该${kind.title || '数据'}已被使用,不能删除`)
  }

  /** Whether a record that stands names this one. */
  inUse(kind: Kind, id: number): boolean {
    return isNamed(this.whole, kind, id)
  }

  /** The records of a kind that belong to another one. */
  owned<S extends Shape>({ id }: Pick<Standing, 'id'>, kind: Kind<S>): Stored<S>[] {
    const where = 'owner_id = @id and owner_id > 0 and kind = @kind'
    const rows = this.whole.#rows<Row>(
      `select ${opened}${ledgerFieldsOf(kind, this.whole)} from records where ${where} order by deleted, id`,
      [],
      { id, kind: kind.name },
    )
    return rows.map((row) => stored(kind, row))
  }

  /**
   * Makes the records of a kind that belong to another one match a list: one with an `id` is changed, one without is
   * made, and what the list lacks goes. They wait, stand, fall and come back with the one they belong to. Only those
   * whose kind says `belongsTo` are also changed by themselves. What is `ours` is the same in all of them.
   */
  own<S extends Shape>(owner: Standing, kind: Kind<S>, inputs: Owned<S>[], ours: Input<S> = {}): Stored<S>[] {
    this.asSeen(owner)
    const left = new Map(this.owned(owner, kind).map((record) => [record.id, record]))
    const made = inputs.map((input) => {
      const old = left.get(Number(input.id))
      if (old) left.delete(old.id)
      return this.#keepOwned(owner, kind, input, old, ours)
    })
    for (const rest of left.values()) {
      if (kind.belongsTo) {
        this.#mayChange(kind, rest, '删除')
        this.#mayGo(kind, rest)
      }
      // What a document has made and taken back stays readable, and never comes back by itself.
      const owner_id = kind.belongsTo ? 0 : -owner.id
      this.#write(kind, { ...rest, is_recyclebin: 1, owner_id }, undefined, '删除')
    }
    return made
  }

  /** The same where there is one such record or none: it stays the same one, whatever it says. */
  ownOne<S extends Shape>(owner: Standing, kind: Kind<S>, input?: Asked<S>): Stored<S> | undefined {
    const id = this.owned(owner, kind)[0]?.id
    return this.own(owner, kind, input ? [{ ...input, id }] : [])[0]
  }

  /** One more record that belongs to another one, beside those that do already. */
  ownMore<S extends Shape>(owner: Standing, kind: Kind<S>, input: Asked<S>): Stored<S> {
    this.asSeen(owner)
    return this.#keepOwned(owner, kind, input)
  }

  #keepOwned<S extends Shape>(
    owner: Standing,
    kind: Kind<S>,
    input: Asked<S>,
    old?: Stored<S>,
    ours?: Input<S>,
  ): Stored<S> {
    const { audit_status, is_recyclebin, id: owner_id } = owner
    const named = kind.belongsTo ? { ...input, [kind.belongsTo]: owner_id } : input
    const record = { ...this.#made(kind, named, old, ours), audit_status, is_recyclebin, owner_id }
    if (old && isDeepStrictEqual(record, old)) return old
    if (old && kind.belongsTo) this.#mayChange(kind, old, '修改')
    return this.#write(kind, record, undefined, '撤销')
  }

  /** The module whose rights open the operations on a record, or on the kind where there is none. */
  moduleOf(kind: Kind, record?: object): ModuleKey {
    const ruling = record ? this.ruling(kind, record) : { kind, record }
    return moduleOf(ruling.kind, ruling.record)
  }

  /** Whose rights, approvers and seals hold for a record: those of the one that it is a part of, or its own. */
  ruling(kind: Kind, record: object): { kind: Kind; record: Stored<any> } {
    const id = Number((record as Record<string, unknown>)[kind.belongsTo ?? '']) || 0
    const of =
      id && kinds.get(sql(this.db, 'select kind from records where id = ?').pluck().get(id) as string)
    const whole = of && this.whole.find(of, id, true)
    return whole ? { kind: of, record: whole } : { kind, record: record as Stored<any> }
  }

  /** How a part stands. Whoever has the whole open hasn't seen this change of it. */
  #joined(kind: Kind, record: object): Partial<Standing> {
    if (!kind.belongsTo) return {}
    const whole = this.ruling(kind, record)
    const { id, audit_status, revision } = this.get(whole.kind, whole.record.id)
    // One more part may be added to what has changed meanwhile; the whole may not be changed then.
    if (this.actor.seen?.get(id) === revision) this.actor.seen.delete(id)
    sql(this.db, 'update records set revision = revision + 1 where id = ?').run(id)
    return { owner_id: id, audit_status }
  }

  /** Enters the copy of another book's record as it stands: nobody has to approve it, and nobody is told. */
  enter<S extends Shape>(kind: Kind<S>, copy: Stored<S>): void {
    respectSeals(this.whole, kind, copy)
    const { now: time, user } = this.actor
    this.#keep(kind, { ...copy, last_modify_time: time }, undefined, { user_id: user.id, time }, '撤销')
    takePlace(this.whole, kind, copy)
  }

  /** Works out anew what is kept beside a record's own fields, and fills those that its kind has gained since. */
  renew(kind: Kind, id: number, row = this.#row(kind, id)!): void {
    const fields = JSON.parse(row.fields)
    nameCodes(kind, fields)
    const record = stored(kind, row, fields)
    if (!isWhole(kind, fields)) Object.assign(record, kind.completed?.(record, this))
    const by = { user_id: record.user_id, time: record.last_modify_time }
    this.#keep(kind, record, approvalIn(row), by, '重算')
    renewLedgerFields(this.db, kind, id)
  }

  /** The verdicts on a record: enough for whoever keeps it, and asks nobody. */
  #verdicts(kind: Kind, id: number | string): Verdicts | undefined {
    return approvalIn(this.whole.#row(kind, id))
  }

  approval(kind: Kind, id: number | string): Approval | undefined {
    const row = this.whole.#row(kind, id)
    const verdicts = approvalIn(row)
    return verdicts && asked(this.whole, kind, stored(kind, row!), verdicts)
  }

  /** Keeps a record as its approvers have left it. */
  decided<S extends Shape>(kind: Kind<S>, record: Stored<S>, approval: Verdicts): Stored<S> {
    return this.#write(kind, record, approval, '撤销')
  }

  /** Whether somebody has made a record, has to decide on it or has done so. */
  concerns({ id, user_id }: Pick<Standing, 'id' | 'user_id'>, user: number): boolean {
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
   * A question of one's own to the tables, which hold what the book's user may see. `@book` stands for this book, `@me`
   * for the acting user; other values are bound by name.
   */
  ask<T>(text: string, values: Record<string, string | number | null> = {}): T[] {
    return this.#rows<T>(text, [], { book: this.id, ...values })
  }

  /** How a number begins, by the company's rule for orders or for money: XS260315-. */
  numberStart(letters: string, of: 'order' | 'finance' = 'order', time = this.actor.now): string {
    const { settings } = this
    const [year = '', month = '', day = ''] = time.slice(0, 10).split('-')
    const rule = settings[`${of}_voucher_rule`]
    const shared = [year.slice(-settings[`${of}_voucher_year_length`]), rule < 3 && month, rule < 2 && day]
    return `${letters}${shared.filter(Boolean).join('')}-`
  }

  /** The next number of the documents that share such a beginning: XS260315-0001. */
  nextNumber(letters: string, of: 'order' | 'finance' = 'order'): string {
    const start = this.numberStart(letters, of)
    const digits = Math.min(this.settings[`${of}_voucher_id_length`], mostDigits)
    // Of those that are equally long the last one is the highest. What doesn't end in digits alone isn't one of them.
    const [highest] = this.whole.ask<{ count: number }>(
      `with recursive lengths (digits) as (select 1 union all select digits + 1 from lengths where digits < ${mostDigits})
       select coalesce(max(cast(substr(last, length(@start) + 1) as integer)), 0) as count
       from (select (select number from records where book = @book and number is not null
                       and length(number) = length(@start) + digits and number between @start and @start || '~'
                       and substr(number, length(@start) + 1) not glob '*[^0-9]*'
                     order by number desc limit 1) as last from lengths)`,
      { start },
    )
    return start + `${highest!.count + 1}`.padStart(digits, '0')
  }

  /** An id for a line inside a record, from the same sequence as the records'. */
  nextId(): number {
    return nextId(this.db)
  }

  #rows<T>(text: string, values: unknown[], named: Record<string, unknown> = {}): T[] {
    const sight = this.#sight
    if (sight) hide(this.db, sight)
    const bound = { me: this.actor.user.id, ...named }
    return sql(this.db, sight ? narrowed(text, sight) : text).all(...values, bound) as T[]
  }

  #row(kind: Kind, id: number | string | undefined): Row | undefined {
    const place = 'id = @id and book = @book and kind = @kind'
    return this.#rows<Row>(`select ${opened}${ledgerFieldsOf(kind, this)} from records where ${place}`, [], {
      id: Number(id) || 0,
      book: this.id,
      kind: kind.name,
    })[0]
  }

  /** Refuses a change of what the user hasn't seen, of what belongs to another record, and of what others build on. */
  #mayChange(kind: Kind, record: Stored<any>, how: string): void {
    this.asSeen(record)
    if (record.owner_id && !kind.belongsTo)
      refuse(`该${kind.title || '数据'}由关联单据生成,请在关联单据中${how}`)
    const held = !record.is_recyclebin && kind.held?.(record, this.whole)
    if (held) refuse(held)
    respectMaker(this, kind, record, how)
    respectSeals(this.whole, kind, record)
  }

  /**
   * Nobody changes what he hasn't seen: neither a record that has changed since, nor what belongs to it. Once it has been
   * found so, later changes are the action's own.
   */
  asSeen<Record extends Standing>(record: Record): Record {
    const { id, revision } = record
    const seen = this.actor.seen?.get(id)
    if (seen !== undefined && seen !== revision) refuse('该数据已被修改,请返回刷新后再操作', { changed: id })
    this.actor.seen?.delete(id)
    return record
  }

  /** The record that fields make: complete, with what it names looked up and what follows from the books worked out. */
  #made<S extends Shape>(kind: Kind<S>, input: Asked<S>, old?: Stored<S>, ours: Input<S> = {}): Stored<S> {
    const given = this.#numbered(kind, {
      ...(old ?? this.#blank(kind)),
      ...read(kind.shape, { ...askedIn(kind.shape, input), ...ours }, old),
    })
    for (const [field, told] of Object.entries(kind.required ?? {}))
      if (isEmpty(given[field])) refuse(told as string)
    // A part stays with what it belongs to.
    if (old && kind.belongsTo) Object.assign(given, { [kind.belongsTo]: old[kind.belongsTo] })
    lookUp(this, kind, given, old?.is_recyclebin ? undefined : old)
    // What belongs to a document may stay in a sealed month while others join it.
    if (!isDeepStrictEqual(given, old)) respectSeals(this.whole, kind, given)
    return { ...given, ...kind.derive?.(given, this.whole) }
  }

  /** Gives ids to the lines that are new. */
  #numbered<S extends Shape>(kind: Kind<S>, record: Stored<S>): Stored<S> {
    for (const list of kind.lists)
      if (kind.shape[list]!.lines)
        for (const line of record[list] as { id: number }[]) line.id ||= this.nextId()
    return record
  }

  #blank<S extends Shape>(kind: Kind<S>): Stored<S> {
    const { now, user } = this.actor
    const standing = {
      audit_status: 3,
      is_recyclebin: 0,
      add_time: now,
      last_modify_time: now,
      user_id: user.id,
      revision: 0,
      owner_id: 0,
    }
    return { ...kind.empty, ...standing, id: this.nextId() }
  }

  #write<S extends Shape>(
    kind: Kind<S>,
    record: Stored<S>,
    approval: Verdicts | undefined,
    cause: Cause,
    { unsealed = false, isAside = false } = {},
  ): Stored<S> {
    if (!isAside) this.asSeen(record)
    const { now: time, user } = this.actor
    const revision = record.revision + (isAside ? 0 : 1)
    const changed = { ...record, last_modify_time: time, revision }
    const hasMoved = this.#keep(kind, changed, approval, { user_id: user.id, time }, cause)
    if (hasMoved && !unsealed) respectSeals(this.whole, kind, changed)
    this.#follow(changed, cause)
    return changed
  }

  /** What belongs to a record stands as it does. */
  #follow({ id: owner, audit_status, is_recyclebin }: Standing, cause: Cause): void {
    const behind = sql(
      this.db,
      `select id, kind from records
       where owner_id = ? and owner_id > 0 and (audit_status <> ? or deleted <> ?) order by id`,
    ).all(owner, audit_status, is_recyclebin) as { id: number; kind: string }[]
    for (const { id, kind: name } of behind) {
      const kind = kinds.get(name)!
      const record = { ...this.whole.get(kind, id, true), audit_status, is_recyclebin }
      const derived = audit_status === 3 && !is_recyclebin && kind.derive?.(record, this.whole)
      this.#write(kind, { ...record, ...derived }, undefined, cause)
    }
  }

  /** True when what the record does to the books has changed. */
  #keep<S extends Shape>(
    kind: Kind<S>,
    record: Stored<S>,
    approval: Verdicts | undefined,
    by: { user_id: number; time: string },
    cause: Cause,
  ): boolean {
    const row = rowOf(this.id, kind, record, approval)
    sql(this.db, save).run(row)
    const { user_id: _, owner_id: __, ...fields } = record
    noteNamed(this.db, kind, record.id, fields)
    if (kind.approval) noteAwaited(this, kind, record, approval)
    const priced = keepPrices(this.db, this.id, kind, record)
    if (cause !== '重算') showPrices(this.whole, priced)
    return bookEffects(
      { book: this, record: record.id, date: dayOf(row.date, record), ...by },
      effectsOf(kind, record),
      cause,
    )
  }
}

const isEmpty = (value: unknown) =>
  typeof value === 'string' ? !value.trim() : Array.isArray(value) ? !value.length : !value
