import type { ModuleKey } from '../../src/shared/rights'
import type { Book } from './book'
import type { Dataset } from './datasets'
import type { Price } from './prices'
import type { Right } from './rights'
import {
  date,
  defaultValues,
  type Field,
  formatMoneyFields,
  int,
  money,
  type Shape,
  text,
  type Values,
} from './fields'
import { toSearchText } from './searchText'

/** A posting: how a record changes one balance of a ledger. */
export interface Effect {
  /** Name of the ledger, such as 'account', 'receivable' or 'stock'. */
  ledger: string
  /** Id of the record whose balance changes: the account, debt, product or member. */
  item?: number
  /** Id of the counterparty, employee or warehouse on the other side. */
  party?: number
  /** Money or points: above 0 increases the balance, below 0 decreases it. */
  amount?: number
  /** Handling charge. It is subtracted from the balance. */
  charge?: number
  quantity?: number
  /** Code of the type of movement, by which the ledger's entries can be filtered. */
  flow?: number
}

/** The fields that every record has, whatever its kind. */
export interface BaseRecord {
  id: number
  /** 0 draft, 1 awaiting approval, 2 rejected, 3 approved or needs no approval. Only 3 is in effect. */
  audit_status: number
  /** 1 for a deleted record, which stays readable in the recycle bin. */
  is_recyclebin: number
  add_time: string
  last_modify_time: string
  /** The user who created the record. */
  user_id: number
  /** Increases with each change. Saves name the revision that the user has seen (optimistic locking). */
  revision: number
  /** Id of the record that owns this one, see `Book.replaceOwned`; 0 for an independent record. */
  owner_id: number
  /** 1 while a correction awaits approval, both in the approved version and in the correction itself, whose status is 1. */
  has_correction: number
}
/** A record with the fields of a shape, as the book stores it. */
export type StoredRecord<S extends Shape> = Values<S> & BaseRecord

export const baseFields = [
  'id',
  'audit_status',
  'is_recyclebin',
  'add_time',
  'last_modify_time',
  'user_id',
  'revision',
  'owner_id',
  'has_correction',
]

/**
 * Columns of the table `records` that repeat a field, so that lists can filter, sort and sum without parsing JSON. A field
 * fills the column of its own name. A kind can assign another field, as in `date: 'income_date'`, or keep a field out with
 * `false`: a product isn't hidden from users who can't see its supplier. The column `lines` stores the number of rows.
 */
export const fieldColumns = [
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
export type FieldColumn = (typeof fieldColumns)[number]
/**
 * Columns of the index that serves most lists and totals. It is read twice as fast as the index of all columns. With one
 * more column SQLite would no longer prefer it.
 */
export const briefIndexColumns: string[] = [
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
/** Columns with the id of a record that only a few others reference. Each has an index of its own. */
export const linkColumns = ['owner_id', 'relation_id', 'contract_id', 'task_id'] as const

/** The books between which a record is copied. */
export interface CopyContext {
  source: Book
  target: Book
  /** Returns the id of the copy that an earlier run has made of a record, unless that copy was deleted. */
  earlierCopy: (id: number) => number | undefined
}

/** Options of a kind of record. Those named like a column say which field fills it, see `fieldColumns`. */
interface KindOptions<S extends Shape> extends Partial<Record<FieldColumn, (keyof S & string) | false>> {
  /** What users call such a record: in messages, in the approval centre and in the operation log. */
  title?: string
  /**
   * The dataset that the records belong to when users copy or clear data of a book. It can depend on the column `type`,
   * with `other` for the remaining types. `false`: the records are only deleted together with the whole book.
   */
  dataset?: Dataset | false | Record<string, Dataset>
  /** The fields in which keywords are looked for. */
  searchFields?: (keyof S & string)[]
  /**
   * For records that can be split, such as a bill over several accounts: the list with the parts, and the fields that the
   * parts have instead of the record itself. A filter by such a field finds a record if one of its parts matches.
   */
  splitFields?: [list: keyof S & string, ...fields: (keyof S & string)[]]
  /** The field with the record's name. Other records store that name beside the id, and are updated when it changes. */
  nameField?: keyof S & string
  /**
   * Fields that have to match, in addition to the name, for a record of the target book to count as the same one. It is then
   * used instead of a copy.
   */
  matchFields?: (keyof S & string)[]
  /** Returns the values that differ in a copy in another book; undefined if the record shouldn't be copied. */
  copyOverrides?(record: StoredRecord<S>, context: CopyContext): Partial<Values<S>> | undefined
  /** Returns additional fields for the row that shows the record in the details of a linked one, see `toLinkRow`. */
  linkDetails?(record: StoredRecord<S>): object
  /** Messages for required fields that are empty, in the order in which they are checked. */
  required?: { [K in keyof S]?: string }
  /** Code of its approvals, for the settings of approvers and the approval centre. Without one it needs no approval. */
  approvalCode?: number
  /** The switch of users who want a message about each approved record. */
  subscription?: 'is_subscribe_reimbursement_audited'
  /** The field with the id of the record's template, if each template has approvers of its own. */
  templateField?: keyof S & string
  /**
   * Code of requests to revoke an approval. Without one, approved records can be changed and deleted until there is a
   * `lockReason`.
   */
  revocationCode?: number
  /**
   * Whether an approved record stays in effect while a change of it, the correction, awaits approval. By default, kinds with a
   * `revocationCode` have corrections.
   */
  hasCorrections?: boolean
  /**
   * The field with the id of the record that this one is a part of, as a work report is part of a task. Parts are saved
   * and deleted by themselves. Approval, rights, period locks and visibility are those of the parent record.
   */
  belongsTo?: keyof S & string
  /**
   * Returns whether an owned record that is in effect stays so while its owner awaits approval again, or is rejected. Without this
   * option, owned records always have the approval state of their owner. When the owner is in effect, `deriveFields` runs.
   */
  staysInEffect?(record: StoredRecord<S>): boolean
  /**
   * Marks what employees are paid, lent or owed. Without a department of its own, such a record is visible to those who see
   * the department of its employee.
   */
  isStaffRecord?: boolean
  /** Whether saving a deleted record takes it out of the recycle bin. Otherwise deleted records can't be saved. */
  canBeRestored?: boolean
  /**
   * Fields that are never edited in the same form as the others. A change of only these doesn't increase the revision, so
   * that open forms can still be saved.
   */
  unversionedFields?: (keyof S & string)[]
  /**
   * Whether the record is still in use. If not, default values and copies leave out references to it: a new bill doesn't start
   * with a project that was stopped. Without this option, all records are in use.
   */
  isActive?(record: StoredRecord<S>, book: Book): boolean
  /** Returns the message that explains why a record can't be changed or deleted any more, if it is locked. */
  lockReason?(record: StoredRecord<S>, book: Book): string | undefined
  /** The field that distinguishes variants of the kind, such as a sale and a return, in the approval centre. */
  variantField?: keyof S & string
  /** Titles of the variants, by the value of `variantField`. */
  variantTitles?: Record<number, string>
  /** Possible values of the column `type`, for references to one type only: `idOf('category.sponsor')`. */
  types?: string[]
  /** The module whose rights apply to the records. */
  module?: ModuleKey
  /** Returns the module of one record, where the variants of a kind have different ones. */
  moduleOf?(record: StoredRecord<S>): ModuleKey
  /** Returns further rights that allow to open a record. Any one of them is enough. */
  alternativeViewRights?(record: StoredRecord<S>, book: Book): Right | Right[] | undefined
  /** The `share_type` of links that give access to one record. */
  shareType?: number
  /** Money flows (`shared/moneyFlows.ts`) under which deleted records are listed, since these have no effects any more. */
  moneyFlows?: number[]
  /**
   * Returns fields that are calculated from other data, such as the debts that a payment settles. Runs when a record is
   * saved and when it is approved. Can refuse the record.
   */
  deriveFields?(record: StoredRecord<S>, book: Book): Partial<Values<S>>
  /**
   * Returns values for fields that the kind has gained since a record was stored. Runs when a file is migrated, for each
   * record that lacks any field. `stored` contains only the fields that the record already had. They must keep their values.
   */
  migrateFields?(record: StoredRecord<S>, book: Book, stored: object): Partial<Values<S>>
  /** Whether the records are bills, if the default of the function `isBill` is wrong. */
  isBill?: boolean
  /** Whether period locks apply. The default is `isBill`; others need it if they count in the profit of a month. */
  hasPeriodLocks?: boolean
  /**
   * Returns whether a record has moved neither goods nor money yet, such as an order that isn't closed. It can then be deleted or
   * moved out of a locked period.
   */
  isPlanned?(record: StoredRecord<S>): boolean
  /** Returns the record's effects on ledgers while it is in effect. They depend only on its own fields. */
  effects?(record: StoredRecord<S>): Effect[]
  /** Returns effects that begin as soon as the record is saved, also while it awaits approval. */
  immediateEffects?(record: StoredRecord<S>): Effect[]
  /** Returns the cost prices that the record adds to the price history while it is in effect. */
  costPrices?(record: StoredRecord<S>, book: Book): Price[]
  /**
   * Returns the id of another record of this kind whose cost prices change with this one, such as the purchase whose goods a
   * return sends back. 0: none.
   */
  repricedRecord?(record: StoredRecord<S>): number
}

/** A kind of record, as `defineKind` returns it: its options with their defaults, and what follows from its shape. */
export interface Kind<S extends Shape = any> extends KindOptions<S> {
  name: string
  /** Names of the kinds that are queried together, see `combineKinds`. */
  combinedKinds?: string[]
  /** The fields, by name. */
  shape: S
  defaults: Values<S>
  title: string
  /** Names of the fields that contain rows. */
  listFields: string[]
  /** Names of the fields that show a ledger balance. */
  ledgerFields: string[]
  columnsByField: Partial<Record<string, FieldColumn>>
  searchFields: (keyof S & string)[]
  splitFields: [list: keyof S & string, ...fields: (keyof S & string)[]]
  approvalCode: number
  revocationCode: number
  moneyFlows: number[]
  hasCorrections: boolean
  hasPeriodLocks: boolean
  /** See `defineDependents`. */
  dependentUpdates: ((record: any, book: Book) => void)[]
  effects(record: StoredRecord<S>): Effect[]
  immediateEffects(record: StoredRecord<S>): Effect[]
}

/**
 * Declares which other records change with those of a kind, such as the commissions of a contract. `update` saves them.
 * It runs when a user changes a record, when one of its parts is changed or deleted, and when the record is approved. A correction
 * changes nothing else until it is approved.
 */
export const defineDependents = <S extends Shape>(
  kind: Kind<S>,
  update: (record: StoredRecord<S>, book: Book) => void,
) => void kind.dependentUpdates.push(update)

const noEffects = () => []
/** Whether the records of a kind are bills. By default, bills have a date, and need approval or change balances. */
export const isBill = (kind: Kind) =>
  kind.isBill ??
  (Object.values(kind.columnsByField).includes('date') &&
    (kind.approvalCode > 0 || kind.effects !== noEffects || kind.immediateEffects !== noEffects))

/** Whether approved records can only be deleted after a revocation, and only be changed after one or by a correction. */
export const hasRevocations = ({ revocationCode }: Kind) => revocationCode > 0

/** Whether a record was generated by the record that owns it. Then users can only change the owner. */
export const isGeneratedByOwner = (kind: Kind, { owner_id }: Pick<BaseRecord, 'owner_id'>) =>
  !!owner_id && !kind.belongsTo

/** All kinds by name. */
export const kinds = new Map<string, Kind>()

/**
 * Declares a kind of record, such as a bill or a product. `shape` contains its fields. Pass the returned kind to the
 * functions of a `Book` that save and find records.
 */
export function defineKind<S extends Shape>(name: string, shape: S, options: KindOptions<S> = {}): Kind<S> {
  if (kinds.has(name)) throw new Error(`There are two kinds of record named ${name}.`)
  const taken = baseFields.find((field) => field in shape)
  if (taken) throw new Error(`Every record has a field ${taken}. Give that of ${name} another name.`)
  const columnsByField: Kind['columnsByField'] = {}
  for (const each of fieldColumns) {
    const field = options[each] ?? each
    if (field && field in shape) columnsByField[field] = each
  }
  const kind: Kind<S> = {
    ...options,
    name,
    shape,
    defaults: defaultValues(shape),
    title: options.title ?? '',
    listFields: Object.keys(shape).filter((field) => shape[field]!.defaultRow),
    ledgerFields: Object.keys(shape).filter((field) => shape[field]!.ledger),
    columnsByField,
    searchFields: options.searchFields ?? [],
    splitFields: options.splitFields ?? [''],
    approvalCode: options.approvalCode ?? 0,
    revocationCode: options.revocationCode ?? 0,
    moneyFlows: options.moneyFlows ?? [],
    hasCorrections: options.hasCorrections ?? !!options.revocationCode,
    hasPeriodLocks: false,
    dependentUpdates: [],
    effects: options.effects ?? noEffects,
    immediateEffects: options.immediateEffects ?? noEffects,
  }
  kind.hasPeriodLocks = options.hasPeriodLocks ?? isBill(kind)
  kinds.set(name, kind)
  return kind
}

const sharedShape = {
  ...(Object.fromEntries(fieldColumns.map((name) => [name, int])) as Record<FieldColumn, Field<number>>),
  date,
  amount: money,
  charge_amount: money,
  number: text,
  name_key: text,
  due: date,
}

/**
 * Builds a kind that covers several kinds of record. One query for this kind finds the records of all. Queries can only
 * filter and sort by the fields in `fieldColumns`, such as `date` and `amount`.
 */
export function combineKinds(kinds: Kind[]): Kind<typeof sharedShape> {
  const combined: Kind = {
    ...kinds[0]!,
    combinedKinds: kinds.map(({ name }) => name),
    shape: sharedShape,
    defaults: defaultValues(sharedShape),
    columnsByField: Object.fromEntries(fieldColumns.map((name) => [name, name])),
    splitFields: kinds.find(({ splitFields }) => splitFields.length > 1)?.splitFields ?? [''],
    ledgerFields: [],
    listFields: [],
  }
  return combined
}

type InRow<F> = F extends Field<(infer Row)[]> ? keyof Row & string : never
/**
 * Returns the path of a field, or of a field in the rows of a list, for SQL on the column `fields`. The compiler checks
 * the names.
 *
 *     fields ->> ${jsonPath(product, 'spec')}
 *     json_each(fields, ${jsonPath(product, 'assemble_list')}) where value ->> ${jsonPath(product, 'assemble_list', 'unit')} = @unit
 */
export const jsonPath = <S extends Shape, F extends keyof S & string>(
  _: Kind<S>,
  field: F,
  inRow?: InRow<S[F]>,
): string => `'$.${inRow ?? field}'`

/**
 * Returns the date, the amount or another common value of a record, whatever its kind calls this field. Returns undefined if
 * the kind has no such field.
 */
export const columnValue = (kind: Kind, record: object, column: FieldColumn): unknown => {
  const [field = ''] = Object.entries(kind.columnsByField).find(([, each]) => each === column) ?? []
  return (record as Record<string, unknown>)[field]
}

/**
 * Returns the text in which a keyword search looks for a record. It contains the `searchFields` of the kind and the values
 * of custom fields.
 */
export const recordSearchText = ({ searchFields }: Kind, fields: Record<string, unknown>) => {
  const { entered: _, ...answers } = (searchFields.length && (fields.answers as Record<string, string>)) || {}
  return toSearchText([...searchFields.map((name) => fields[name]), ...Object.values(answers)])
}

/** Returns what users call a record, such as '销售退货单' for a sale that is a return. */
export const titleOf = (kind: Kind, record: object): string =>
  kind.variantTitles?.[Number((record as Record<string, unknown>)[kind.variantField ?? ''])] ?? kind.title

/**
 * Returns the module whose rights apply to a record, such as 'income_list'. Without a `record`, returns the module of the
 * whole kind.
 */
export const moduleOf = (kind: Kind, record?: object): ModuleKey => {
  const [parent] = kind.shape[kind.belongsTo ?? '']?.reference?.kinds ?? []
  const { module } = parent && !kind.module ? kinds.get(parent.kind)! : kind
  return (record && kind.moduleOf?.(record as StoredRecord<any>)) ?? module!
}

/** Returns a record for a reply: amounts of money become texts with two decimals. */
export const toReply = <S extends Shape, R extends Partial<StoredRecord<S>>>(kind: Kind<S>, record: R) =>
  formatMoneyFields(kind.shape, record)
