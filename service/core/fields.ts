import { fieldLabel } from './fieldLabels'
import { refuse } from './refusal'
import { normalizePhoneOrName } from './searchText'

/** The fields of a request: texts by name. */
export type RequestFields = Record<string, string | undefined>

/** The type of a record's field: how its value is read and checked, and what else the service has to know about it. */
export interface Field<T> {
  /** The value of a field that was never set. */
  default: T
  /**
   * Returns the value for the text of a request or for a typed value. Refuses an invalid one with a message that contains
   * the label of `name`. `old` is the stored value, of which a list can keep parts.
   */
  parse(value: unknown, name: string, old?: T): T
  /** Returns the raw value of a field that is sent under other names; undefined if the request doesn't contain it. */
  fromRequest?(request: Record<string, unknown>): T | undefined
  /** The fields of a list's rows. */
  rowShape?: Shape
  /** A row of the list in which no field was set. */
  defaultRow?: object
  /** Whether the rows of the list have ids. */
  hasRowIds?: boolean
  /** Whether it is an amount of money. Replies contain it as a text with two decimals. */
  isMoney?: boolean
  /** Whether it is a price per unit. Who may not see amounts of money may not see prices either. */
  isPrice?: boolean
  /** The records whose ids the field can contain. */
  reference?: Reference
  /** The ledger balance that the field shows. It isn't stored with the record's own fields. */
  ledger?: LedgerSource
  /** Whether requests can't set it, see `serverOnly`. */
  isServerOnly?: boolean
}

/** The ledger balance that a field shows: all movements of an item, or only those with one flow code. */
export interface LedgerSource {
  name: string
  measure: 'amount' | 'quantity'
  flow?: number
  /** The field with the id of the item, if that isn't the record itself. */
  itemField?: string
}

/** The records that a field can reference, and what happens when one is deleted or renamed. */
export interface Reference {
  /** Kinds of record. With a `type`, only records with that value in the column `type`. */
  kinds: { kind: string; type?: string }[]
  /** Names of values that aren't ids, such as -1 for an advance in place of an account. */
  specialValues: Record<number, string>
  /** Whether the referenced record can be deleted all the same. */
  isWeak: boolean
  /**
   * What happens when the referenced record is to be cleared with its dataset. 'needed' refuses that, even for a weak
   * reference; 'emptied' empties the field. The default refuses it unless the reference is weak.
   */
  whenCleared?: 'needed' | 'emptied'
  /** Whether the name beside the id stays the same when the referenced record is renamed. */
  hasFixedName: boolean
}

/** The fields of a kind of record, or of the rows of a list, by name. */
export type Shape = Record<string, Field<any>>
/** The values of a shape's fields. */
export type Values<S extends Shape> = { [K in keyof S]: S[K] extends Field<infer T> ? T : never }
/** Input for a record: typed values, or the texts of a request. Names that the shape doesn't have are ignored. */
export type Input<S extends Shape> = { [K in keyof S]?: InputValue<Values<S>[K]> }
type InputValue<Value> =
  string | (Value extends (infer Row extends object)[] ? { [K in keyof Row]?: InputValue<Row[K]> }[] : Value)
/** Input that may come from a request: without server-only fields, also in rows. */
export type ClientInput<S extends Shape> = {
  [K in keyof S]?: S[K] extends { isServerOnly: true }
    ? undefined
    : S[K] extends { rowShape: infer Row extends Shape }
      ? string | (ClientInput<Row> & { id?: number | string })[]
      : InputValue<Values<S>[K]>
}

/**
 * Marks a field that requests can't set, since the service calculates it or a separate action changes it:
 * `debt_id: serverOnly(int)`. `Book.save` ignores such fields in its input.
 */
export const serverOnly = <T>(field: Field<T>) => ({ ...field, isServerOnly: true as const })

/** With larger numbers, sums would no longer be exact to the cent. */
const maxNumber = 1e12

const numberField = (decimals: number): Field<number> => ({
  default: 0,
  parse(value, name) {
    if (value === '' || value === null) return 0
    const number = typeof value === 'object' ? NaN : Number(value)
    if (!(Math.abs(number) <= maxNumber)) refuse(`${fieldLabel(name)}不是有效的数字`)
    return round(number, decimals)
  },
})

/**
 * Rounds a number, by default to two decimals. Halves are rounded up: 0.125 becomes 0.13, and -0.125 becomes -0.12. A few
 * halves are rounded down, because binary numbers can't represent them exactly: 1.005 becomes 1.
 */
export function round(value: number, decimals = 2): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale + 0
}

const textField = (maxLength: number): Field<string> => ({
  default: '',
  parse(value, name) {
    if (typeof value === 'object' && value) refuse(`${fieldLabel(name)}不是有效的文字`)
    const text = String(value ?? '')
    return text.length > maxLength ? refuse(`内容过长,请控制在${maxLength}字以内`) : text
  },
})
export const text = textField(5_000)
/** A phone number. Mobile numbers are stored as digits only, however they were typed or pasted. */
export const phone: Field<string> = {
  default: '',
  parse(value, name) {
    const given = text.parse(value, name)
    const number = normalizePhoneOrName(given)
    return /^1\d{10}$/.test(number) ? number : given
  },
}
/** For articles and other texts that are longer than a remark. */
const maxLongText = 200_000
export const longText = textField(maxLongText)
/** A whole number, such as a code or a switch. */
export const int = numberField(0)
export const money: Field<number> = { ...numberField(2), isMoney: true }

/** Accepts only plain decimal numbers, so that another notation of an id can't get past the checks of visibility. */
function parseId(value: unknown, name: string): number {
  // Trimming is faster than a pattern for blanks at both ends, which takes too long if a request contains many of them.
  const isWhole = typeof value === 'string' ? /^(-?\d+)?$/.test(value.trim()) : !(Number(value) % 1)
  return isWhole ? int.parse(value, name) : refuse(`${fieldLabel(name)}不是有效的编号`)
}

/**
 * Defines a field that contains the id of another record, or 0 for none. `Book.save` checks that this record exists, and
 * stores its name in the field beside the id: `payee_name` for `payee_id`. The `options` say what happens when the other
 * record is deleted or renamed, and which values aren't ids.
 *
 *     idOf('counterparty')                // a record of this kind
 *     idOf('category.sponsor')            // a record of this kind and type
 *     idOf(['employee', 'counterparty'])  // a record of one of these kinds
 */
export function idOf(
  kinds: string | string[],
  options: Partial<Omit<Reference, 'kinds'>> = {},
): Field<number> {
  const accepted = [kinds].flat().map((each) => {
    const [kind = '', type] = each.split('.')
    return { kind, type }
  })
  const usual = { specialValues: {}, isWeak: false, hasFixedName: false }
  return { ...int, parse: parseId, reference: { kinds: accepted, ...usual, ...options } }
}

/**
 * Defines a field that shows a balance from a ledger, such as the stock of a product.
 * - `measure`: 'amount' is in yuan, after handling charges. 'quantity' is a number of goods, uses or hours.
 * - `flow`: only postings with this code count. By default, all postings count.
 * - `itemField`: shows the balance of another record. This is the name of the field with its id, such as 'debt_id'. By
 *   default, the field shows the balance of its own record.
 */
export const fromLedger = (
  ledger: string,
  measure: 'amount' | 'quantity',
  { flow, itemField }: { flow?: number; itemField?: string } = {},
): Field<number> => ({
  ...(measure === 'amount' ? money : quantity),
  ledger: { name: ledger, measure, flow, itemField },
})
/** The position in a list, smaller numbers first; 1.5 is between 1 and 2. Records without one come last. */
export const sortOrder: Field<number> = {
  default: 99,
  parse: (value, name) => rate.parse(value === '' ? 99 : value, name),
}
export const rate = numberField(8)
export const quantity = numberField(6)
export const price: Field<number> = { ...numberField(8), isPrice: true }

/** Makes a number field optional: if it is left empty, its value is '' instead of 0. */
export const optional = (field: Field<number>): Field<number | ''> => ({
  ...field,
  default: '',
  parse: (value, name) => (value === '' || value === null ? '' : field.parse(value, name)),
})

const datePattern = /^(\d{4}-\d\d-\d\d)( (?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d)?)?$/
/** Whether the calendar has this day. */
const isDay = (day: string) => {
  const time = Date.parse(day)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(day)
}

/** A date, with or without a time. */
export const date: Field<string> = {
  default: '',
  parse(value, name) {
    const given = text.parse(value, name).trim()
    if (given && !isDay(datePattern.exec(given)?.[1] ?? '')) refuse(`${fieldLabel(name)}不是有效的日期`)
    return given
  },
}

/** Defines a field with a list of rows. `shape` contains the fields of a row. Each save replaces the whole list. */
export function rows<S extends Shape>(shape: S): Field<Values<S>[]> & { rowShape: S } {
  const defaultRow = defaultValues(shape)
  return {
    default: [],
    rowShape: shape,
    defaultRow,
    parse: (value, name) =>
      parseList(value, name).map((given) => ({ ...defaultRow, ...parseFields(shape, given) }) as Values<S>),
  }
}

/** A row of a field made by `rowsWithIds`. */
export type RowWithId<S extends Shape> = Values<S> & { id: number }

/**
 * Defines a field with a list of rows that have ids, so that other records can reference a row. When a list is saved:
 * - A row with a known id is updated. Fields that are missing in the input keep their values.
 * - A row without a known id is added.
 * - A stored row that the input lacks is removed.
 */
export function rowsWithIds<S extends Shape>(shape: S): Field<RowWithId<S>[]> & { rowShape: S } {
  const defaultRow = { ...defaultValues(shape), id: 0 }
  return {
    default: [],
    rowShape: shape,
    defaultRow,
    hasRowIds: true,
    parse(value, name, old = []) {
      const oldRows = new Map(old.map((line) => [line.id, line]))
      return parseList(value, name).map((given) => {
        const known = oldRows.get(Number(given.id))
        if (known) oldRows.delete(known.id)
        return { ...(known ?? defaultRow), ...parseFields(shape, given, known) } as RowWithId<S>
      })
    },
  }
}

/** More rows than users enter. Lists with longer records would be slow. */
const maxRows = 5_000

/**
 * Parses a list that was sent as JSON text. An empty text gives an empty list, and an array is returned as it is. Any other
 * value, also undefined, throws a refusal with the label of the field `fieldName`.
 */
export function parseList(value: unknown, fieldName: string): any[] {
  const list = typeof value === 'string' ? parseJson(value || '[]', fieldName) : value
  if (!Array.isArray(list) || list.includes(null)) refuse(`${fieldLabel(fieldName)}不是有效的列表`)
  return typeof value === 'string' && list.length > maxRows
    ? refuse(`${fieldLabel(fieldName)}不能超过${maxRows}行`)
    : list
}

/** The values of the company's custom fields. Each is sent as a field of its own, such as `cf_12` for the one with id 12. */
export const customFieldValues: Field<Record<string, string>> = {
  default: {},
  fromRequest(request: Record<string, any>) {
    const given = Object.entries(request).filter(([name]) => /^cf_\d+$/.test(name))
    return given.length ? Object.fromEntries(given) : undefined
  },
  parse(value, name, old) {
    const given = Object.entries(value as object)
      .map(([field, entered]) => [field, text.parse(entered, name)] as const)
      // A field that was added since and left empty is no change.
      .filter(([field, entered]) => entered || !old || field in old)
    return limitLength(maxLongText, { ...old, ...Object.fromEntries(given) })
  },
}

/** Defines a field for any JSON value. Only the length of the value is checked. */
export const jsonValue = <T>(defaultValue: T): Field<T> => ({
  default: defaultValue,
  parse: (value, name) =>
    limitLength(
      1_000_000,
      typeof value === 'string' && typeof defaultValue !== 'string' ? parseJson(value, name) : value,
    ),
})

/** Returns the value, or refuses it if its JSON has more than `maxLength` characters. */
const limitLength = (maxLength: number, value: any) =>
  (JSON.stringify(value) ?? '').length > maxLength ? refuse(`内容过长,请控制在${maxLength}字以内`) : value

function parseJson(json: string, name: string): any {
  try {
    return JSON.parse(json)
  } catch {
    refuse(`${fieldLabel(name)}格式不正确`)
  }
}

/**
 * Checks and converts the input for a record, and returns the values of those fields that the input contains. Throws a
 * refusal if a value is invalid.
 * - `old`: the stored record. If a row in the input lacks a field, its value is taken from the old row with the same `id`.
 */
export function parseFields<S extends Shape>(shape: S, input: object, old?: Values<S>): Partial<Values<S>> {
  const given = input as Record<string, unknown>
  const values: Record<string, unknown> = {}
  for (const [name, field] of Object.entries(shape)) {
    if (field.ledger) continue
    // A field that is sent under other names can't be sent as a text under its own.
    const own = field.fromRequest && typeof given[name] !== 'object' ? undefined : given[name]
    const value = own ?? field.fromRequest?.(given)
    if (value !== undefined) values[name] = field.parse(value, name, old?.[name])
  }
  return values as Partial<Values<S>>
}

/** Returns the input without the fields that requests can't set (`serverOnly`). Rows of lists lose these fields, too. */
export function omitServerOnly(shape: Shape, input: object): Record<string, unknown> {
  const given: Record<string, unknown> = { ...input }
  for (const [name, field] of Object.entries(shape))
    if (field.isServerOnly) delete given[name]
    else if (field.rowShape && given[name] !== undefined)
      given[name] = parseList(given[name], name).map((row) => omitServerOnly(field.rowShape!, row))
  return given
}

/** Returns the values of a record or row in which no field was set. */
export function defaultValues<S extends Shape>(shape: S): Values<S> {
  return Object.fromEntries(Object.entries(shape).map(([name, field]) => [name, field.default])) as Values<S>
}

/** Formats an amount of money with two decimals, such as "12.50". Never returns "-0.00". */
export const formatAmount = (amount: number) => round(amount).toFixed(2)

/** Formats each value of an object that contains only amounts of money. */
export const formatAmounts = <T extends Record<string, number>>(amounts: T) =>
  Object.fromEntries(Object.entries(amounts).map(([name, amount]) => [name, formatAmount(amount)])) as {
    [K in keyof T]: string
  }

/**
 * Returns a copy of a record in which amounts of money are texts with two decimals, such as '12.50'. Amounts in rows are
 * converted, too.
 */
export function formatMoneyFields<T extends object>(shape: Shape, record: T): { [K in keyof T]: any } {
  const texts = { ...record } as Record<string, unknown>
  for (const [name, field] of Object.entries(shape)) {
    const value = texts[name]
    if (field.isMoney && typeof value === 'number') texts[name] = formatAmount(value)
    if (field.rowShape && Array.isArray(value))
      texts[name] = value.map((row) => formatMoneyFields(field.rowShape!, row))
  }
  return texts as { [K in keyof T]: any }
}

/** Returns `{ [name]: value }` with a type that knows the name. The compiler alone would infer `{ [x: string]: … }`. */
export const fieldNamed = <Name extends string, Value>(name: Name, value: Value) =>
  ({ [name]: value }) as Record<Name, Value>

/** Returns the names of all fields with amounts of money or prices, also those in rows. */
export const moneyFieldNames = (shape: Shape): string[] =>
  Object.entries(shape).flatMap(([name, field]) =>
    field.rowShape ? moneyFieldNames(field.rowShape) : field.isMoney || field.isPrice ? [name] : [],
  )

/** Returns a copy of an object without the named fields. */
export const omit = <T extends object, Name extends keyof T>(record: T, ...names: Name[]) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name as Name))) as Omit<
    T,
    Name
  >

/** Returns those fields of a record that the shape has. */
export const pickFields = <S extends Shape>(shape: S, record: object) =>
  Object.fromEntries(
    Object.keys(shape).map((name) => [name, (record as Record<string, unknown>)[name]]),
  ) as Values<S>
