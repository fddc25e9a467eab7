import type { ModuleKey } from '../../src/shared/rights'
import type { Book } from './book'
import type { Price } from './prices'
import type { BookData } from './bookData'
import type { Right } from './rights'
import { code, date, empties, type Field, money, type Shape, text, type Values, written } from './fields'
import { findable } from './words'

/** What a record does to a balance while it stands in the books. */
export interface Effect {
  /** The ledger: 'account', 'receivable', 'stock', 'points' … */
  ledger: string
  /** Whose balance in it: the account, the bill that is owed, the product, the member. */
  item?: number
  /** With whom, or where: the counterparty, the employee, the warehouse. */
  party?: number
  /** Money (or points) in, or out when below 0. */
  amount?: number
  /** Handling charge: always lowers the balance. */
  charge?: number
  quantity?: number
  /** The kind of flow that the ledger's readers know it by. */
  flow?: number
}

/** What every record has besides its own fields. */
export interface Standing {
  id: number
  /** 0 a draft, 1 awaits approval, 2 rejected, 3 approved or in need of none. Only 3 has effects. */
  audit_status: number
  is_recyclebin: number
  add_time: string
  last_modify_time: string
  /** Who made it. */
  user_id: number
  /** Counts its changes: whoever saves it names the one that he has seen. */
  revision: number
  /** The record that it belongs to; 0 for one of its own. */
  owner_id: number
}
export type Stored<S extends Shape> = Values<S> & Standing

const standing = [
  'id',
  'audit_status',
  'is_recyclebin',
  'add_time',
  'last_modify_time',
  'user_id',
  'revision',
  'owner_id',
]

/**
 * What lists filter, sort and sum by without opening the record. A kind's field of the same name fills the
 * column by itself; one of another name is told: `date: 'income_date'`. Of `lines` it holds how many there are. `false` keeps a field out: a product isn't
 * hidden from those who may not see its supplier.
 */
export const columns = [
  'date',
  'amount',
  'charge_amount',
  'type',
  'status',
  'category_id',
  'category_id2',
  'paytype_id',
  'payee_id',
  'payee_project_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'employee_id',
  'warehouse_id',
  'is_need_invoice',
  'relation_type',
  'relation_id',
  'parent_id',
  'contract_id',
  'task_id',
  'is_member_order',
  'is_member',
  'is_recycle_bin',
  'sort_id',
  'pieces',
  'number',
  'name_key',
  'due',
  'lines',
  'answers',
] as const
export type Column = (typeof columns)[number]
/**
 * What most lists are filtered and added up by. An index of these alone is read twice as fast as one of all; with one more of
 * them SQLite would no longer prefer it.
 */
export const brief: string[] = [
  'add_time',
  'id',
  'audit_status',
  'user_id',
  'date',
  'amount',
  'charge_amount',
  'type',
  'status',
  'category_id',
  'paytype_id',
  'payee_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'employee_id',
  'contract_id',
  'is_member_order',
  'lines',
]
/** Columns that name a record of which few others speak: each has an index of its own. */
export const links = ['owner_id', 'relation_id', 'contract_id', 'task_id'] as const

/** How a record comes into another book. */
export interface Copying {
  from: Book
  target: Book
  /** The copy that an earlier run has made there of another record, while that stands. */
  before: (id: number) => number | undefined
}

interface Options<S extends Shape> extends Partial<Record<Column, (keyof S & string) | false>> {
  /** What people call such a record: in notices, in the approval centre, in the log. */
  title?: string
  /**
   * Which data of a book its records are: copied into another book and cleared together. `false` for what only the whole
   * book takes along. A kind of several sorts tells it by its `type`, and for all `other`.
   */
  data?: BookData | false | Record<string, BookData>
  /** The fields that a keyword is looked for in. */
  search?: (keyof S & string)[]
  /** A list in the record, and the fields that its rows may hold in the record's place: one such row is enough. */
  parts?: [list: keyof S & string, ...fields: (keyof S & string)[]]
  /** What its records are called. Others keep that name beside their id, and follow when it changes. */
  called?: keyof S & string
  /** What, besides that, makes one of another book the same: where it comes along with a copy, it isn't made twice. */
  alike?: (keyof S & string)[]
  /** What a copy in another book has in the place of its own; nothing where there is nothing left to copy. */
  copied?(record: Stored<S>, copying: Copying): Partial<Values<S>> | undefined
  /** What others tell of one that is linked to them, besides its number, date, party, amount and remark: see `asLink`. */
  link?(record: Stored<S>): object
  /** What may not be empty, in the order in which it is looked at, and what the user is told. */
  required?: { [K in keyof S]?: string }
  /** The code under which approvers are set and the approval centre lists it; without one it needs no approval. */
  approval?: number
  /** The field that holds the template whose approvers decide, where each has its own. */
  template?: keyof S & string
  /**
   * The code for requests to take back what was approved. Records of a kind without one can be changed and deleted
   * after their approval, which starts anew, until something follows from them: see `held`.
   */
  revocation?: number
  /**
   * The field that names the record that it is a part of, as a work report names its task. Parts are entered, changed
   * and deleted by themselves. They stand as that record does, with its rights, its seals and whoever may see it.
   */
  belongsTo?: keyof S & string
  /** What staff is paid, lent or owed: where it names no department, that of its employee counts for who sees it. */
  ofStaff?: boolean
  /** A record in the recycle bin stands again once somebody has entered it anew. Others stay deleted. */
  comesBack?: boolean
  /** Fields that no form shows beside the others: a change of these alone leaves what users have seen as it was. */
  aside?: (keyof S & string)[]
  /** Why a record can't be changed or deleted any more, if so. */
  held?(record: Stored<S>, book: Book): string | undefined
  /** The field that tells what sort of the kind it is, where the approval centre has to know. */
  subKind?: keyof S & string
  /** What its sorts are called, by that field, where they go by names of their own. */
  titles?: Record<number, string>
  /** What the column `type` may hold, where others name records of one type alone: `idOf('category.sponsor')`. */
  types?: string[]
  /** The module whose rights open its operations. */
  module?: ModuleKey
  /** Other rights that open one of its records, beside that to look into its module: one of them is enough. */
  alsoOpenedBy?(record: Stored<S>, book: Book): Right | Right[] | undefined
  /** The same for one record, where the sorts of a kind have rights of their own. */
  moduleOf?(record: Stored<S>): ModuleKey
  /** The `share_type` under which a link to one of its records can be given away. */
  share?: number
  /** The flows of money that a record is known by, also in the recycle bin, where it has no effects. */
  flows?: number[]
  /**
   * Fields that follow from how the books stand, such as the debts that a payment settles: worked out when a record
   * is saved, and again when it is passed. It may refuse.
   */
  derive?(record: Stored<S>, book: Book): Partial<Values<S>>
  /** What a record has in fields that its kind has gained since: worked out once, as a file is brought up to the code. */
  completed?(record: Stored<S>, book: Book): Partial<Values<S>>
  /** Seals hold its records, though they are no bills: they count in what a month has earned. */
  sealed?: boolean
  /** What a record does to the books while it stands: by its own fields, whatever ledgers say of it. */
  effects?(record: Stored<S>): Effect[]
  /** What it does from its save on, also while it awaits approval. */
  reserves?(record: Stored<S>): Effect[]
  /** What it says that goods cost, while it stands: by its own fields, as `effects`. */
  prices?(record: Stored<S>): Price[]
  /** Brings to one of its records what others say of its price, or that those who did were cleared away. */
  repriced?(id: number, book: Book, how?: { areCleared?: boolean }): void
}

export interface Kind<S extends Shape = any> extends Options<S> {
  name: string
  /** The names of several kinds that are asked for as one. */
  together?: string[]
  shape: S
  empty: Values<S>
  title: string
  /** Its lists of rows, and the fields that a ledger says. */
  lists: string[]
  fromLedgers: string[]
  /** The column that holds a field, and the field that a column holds. */
  column: Partial<Record<string, Column>>
  search: (keyof S & string)[]
  parts: [list: keyof S & string, ...fields: (keyof S & string)[]]
  approval: number
  revocation: number
  flows: number[]
  sealed: boolean
  effects(record: Stored<S>): Effect[]
  reserves(record: Stored<S>): Effect[]
}

const nothing = () => []
/** Whether a kind's records are bills: dated, and either approved or felt in the books. */
export const isBill = (kind: Kind) =>
  Object.values(kind.column).includes('date') &&
  (kind.approval > 0 || kind.effects !== nothing || kind.reserves !== nothing)

/** Every kind by its name, for what looks across them: approvals, the recycle bin, the flow of money. */
export const kinds = new Map<string, Kind>()

/** Declares a kind of record: its fields, and what it does to the books. */
export function kind<S extends Shape>(name: string, shape: S, options: Options<S> = {}): Kind<S> {
  if (kinds.has(name)) throw new Error(`There are two kinds of record named ${name}.`)
  const taken = standing.find((field) => field in shape)
  if (taken) throw new Error(`Every record has its own ${taken}: ${name} needs another word.`)
  const column: Kind['column'] = {}
  for (const each of columns) {
    const field = options[each] ?? each
    if (field && field in shape) column[field] = each
  }
  const made: Kind<S> = {
    ...options,
    name,
    shape,
    empty: empties(shape),
    title: options.title ?? '',
    lists: Object.keys(shape).filter((field) => shape[field]!.row),
    fromLedgers: Object.keys(shape).filter((field) => shape[field]!.ledger),
    column,
    search: options.search ?? [],
    parts: options.parts ?? [''],
    approval: options.approval ?? 0,
    revocation: options.revocation ?? 0,
    flows: options.flows ?? [],
    sealed: false,
    effects: options.effects ?? nothing,
    reserves: options.reserves ?? nothing,
  }
  made.sealed = options.sealed ?? isBill(made)
  kinds.set(name, made)
  return made
}

const shared = Object.fromEntries(columns.map((name) => [name, code])) as Record<Column, Field<number>>
const sharedShape = {
  ...shared,
  date,
  amount: money,
  charge_amount: money,
  number: text,
  name_key: text,
  due: date,
}

/** Several kinds as one, for lists over all of them: it has the columns that they share, under the columns' names. */
export function together(kinds: Kind[]): Kind<typeof sharedShape> {
  const one: Kind = {
    ...kinds[0]!,
    together: kinds.map(({ name }) => name),
    shape: sharedShape,
    empty: empties(sharedShape),
    column: Object.fromEntries(columns.map((name) => [name, name])),
    parts: kinds.find(({ parts }) => parts.length > 1)?.parts ?? [''],
    fromLedgers: [],
    lists: [],
  }
  return one
}

type InRow<F> = F extends Field<(infer Row)[]> ? keyof Row & string : never
/**
 * Where a question finds a field of one kind: a wrong name doesn't compile. Of a list also what its rows hold.
 *
 *     fields ->> ${path(product, 'spec')}
 *     json_each(fields, ${path(product, 'assemble_list')}) where value ->> ${path(product, 'assemble_list', 'unit')} = @unit
 */
export const path = <S extends Shape, F extends keyof S & string>(
  _: Kind<S>,
  field: F,
  inRow?: InRow<S[F]>,
): string => `'$.${inRow ?? field}'`

/** What a record has in a column. */
export const inColumn = (kind: Kind, record: object, column: Column): unknown => {
  const [field = ''] = Object.entries(kind.column).find(([, each]) => each === column) ?? []
  return (record as Record<string, unknown>)[field]
}

/** The text that a keyword is looked for in: also what people have answered in fields of their own, such as a number plate. */
export const wordsOf = ({ search }: Kind, fields: Record<string, unknown>) => {
  const { entered: _, ...answers } = (search.length && (fields.answers as Record<string, string>)) || {}
  return findable([...search.map((name) => fields[name]), ...Object.values(answers)])
}

/** What people call a record, by its sort. */
export const titleOf = (kind: Kind, record: object): string =>
  kind.titles?.[Number((record as Record<string, unknown>)[kind.subKind ?? ''])] ?? kind.title

/** The module whose rights open the operations on a record, or on the kind where there is none. */
export const moduleOf = (kind: Kind, record?: object): ModuleKey => {
  const [whole] = kind.shape[kind.belongsTo ?? '']?.names?.kinds ?? []
  const { module } = whole && !kind.module ? kinds.get(whole.kind)! : kind
  return (record && kind.moduleOf?.(record as Stored<any>)) ?? module!
}

/** A record as a reply holds it: its amounts of money with two decimals. */
export const shown = <S extends Shape, R extends Partial<Stored<S>>>(kind: Kind<S>, record: R) =>
  written(kind.shape, record)
