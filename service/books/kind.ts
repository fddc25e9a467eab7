import type { ModuleKey } from '../../src/common/settings'
import type { Book } from './book'
import { empties, type Shape, type Values } from './fields'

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
  /** 1 awaits approval, 2 rejected, 3 approved or in need of none. Only 3 has effects. */
  audit_status: number
  is_recyclebin: number
  add_time: string
  last_modify_time: string
  /** Who made it. */
  user_id: number
}
export type Stored<S extends Shape> = Values<S> & Standing

/**
 * What lists filter, sort and sum by without opening the record. A kind's field of the same name fills the
 * column by itself; one of another name is told: `date: 'income_date'`.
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
  'is_need_invoice',
  'relation_type',
  'relation_id',
  'parent_id',
  'answers',
] as const
export type Column = (typeof columns)[number]

interface Options<S extends Shape> extends Partial<Record<Column, keyof S & string>> {
  /** The fields that a keyword is looked for in. */
  search?: (keyof S & string)[]
  /** A list in the record, and the fields that its rows may hold in the record's place: one such row is enough. */
  parts?: [list: keyof S & string, ...fields: (keyof S & string)[]]
  /** What its records are called. Others keep that name beside their id, and follow when it changes. */
  called?: keyof S & string
  /** The code under which approvers are set and the approval centre lists it; without one it needs no approval. */
  approval?: number
  /** The module whose rights open its operations. */
  module?: ModuleKey
  /** The flows of money that a record is known by, also in the recycle bin, where it has no effects. */
  flows?: number[]
  /**
   * Fields that follow from how the books stand, such as the debts that a payment settles: worked out when a record
   * is saved, and again when it is passed. It may refuse.
   */
  derive?(record: Stored<S>, book: Book): Partial<Values<S>>
  effects?(record: Stored<S>): Effect[]
}

export interface Kind<S extends Shape = any> {
  name: string
  shape: S
  empty: Values<S>
  /** Its lists of rows. */
  lists: string[]
  /** The column that holds a field, and the field that a column holds. */
  column: Partial<Record<string, Column>>
  search: (keyof S & string)[]
  parts: string[]
  called?: keyof S & string
  approval: number
  module?: ModuleKey
  flows: number[]
  derive?(record: Stored<S>, book: Book): Partial<Values<S>>
  effects(record: Stored<S>): Effect[]
}

const nothing = () => []
/** Whether a kind's records are bills: dated, and either approved or felt in the books. */
export const isBill = (kind: Kind) =>
  Object.values(kind.column).includes('date') && (kind.approval > 0 || kind.effects !== nothing)

/** Every kind by its name, for what looks across them: approvals, the recycle bin, the flow of money. */
export const kinds = new Map<string, Kind>()

/** Declares a kind of record: its fields, and what it does to the books. */
export function kind<S extends Shape>(name: string, shape: S, options: Options<S> = {}): Kind<S> {
  if (kinds.has(name)) throw new Error(`There are two kinds of record named ${name}.`)
  const taken = ['id', 'audit_status', 'is_recyclebin', 'add_time', 'last_modify_time', 'user_id'].find(
    (field) => field in shape,
  )
  if (taken) throw new Error(`Every record has its own ${taken}: ${name} needs another word.`)
  const column: Kind['column'] = {}
  for (const each of columns) {
    const field = options[each] ?? each
    if (field in shape) column[field] = each
  }
  const made: Kind<S> = {
    name,
    shape,
    empty: empties(shape),
    lists: Object.keys(shape).filter((field) => shape[field]!.row),
    column,
    search: options.search ?? [],
    parts: options.parts ?? [],
    called: options.called,
    approval: options.approval ?? 0,
    module: options.module,
    flows: options.flows ?? [],
    derive: options.derive,
    effects: options.effects ?? nothing,
  }
  kinds.set(name, made)
  return made
}

/** The text that a keyword is looked for in. */
export const wordsOf = ({ search }: Kind, fields: Record<string, unknown>) =>
  search
    .map((name) => fields[name])
    .join('\n')
    .toLowerCase()
