import { wordOf } from './fieldWords'
import { refuse } from './refusal'
import { meant } from './words'

/** What a request carries: texts by name. */
export type Request = Record<string, string | undefined>

/** How one field of a record is read from a request, and what it holds when nobody ever gave it. */
export interface Field<T> {
  empty: T
  /** From a request's text, or a value as it is; a field may keep part of what it held. */
  read(value: unknown, name: string, old?: T): T
  /** For a field that arrives under other names: its value from the whole request, undefined when absent. */
  gather?(request: Record<string, unknown>): unknown
  /** For a list: the fields of its rows, and what they hold when nobody ever gave it. */
  shape?: Shape
  row?: object
  /** Rows that keep an id of their own. */
  lines?: boolean
  /** An amount of money: it leaves as a text with two decimals. */
  money?: boolean
  /** What one of something costs: as much of a secret as an amount. */
  price?: boolean
  /** The records that it may name. */
  names?: Naming
  /** Not kept in the record but read from a ledger: what it says of the record's own item. */
  ledger?: LedgerSum
  /** No request says it: see `ours`. */
  ours?: boolean
}

/** Which sum of a ledger's item: all that moved it, or one flow of that. */
export interface LedgerSum {
  name: string
  of: 'amount' | 'quantity'
  flow?: number
  /** The field that tells the item, where it isn't the record itself. */
  item?: string
}

export interface Naming {
  /** Kinds of records, each with the type that they need to have, if any. */
  kinds: { kind: string; type?: string }[]
  /** Codes that stand for no record, each with what it is called. */
  or: Record<number, string>
  /** The record that it names may be deleted all the same. */
  weak: boolean
  /** What whoever clears away the record is told: that it is needed, though it may be deleted; or nothing, and it names none. */
  cleared?: 'needed' | 'emptied'
  /** The name beside it stays as it was when it was entered. */
  keepsName: boolean
}

export type Shape = Record<string, Field<any>>
export type Values<S extends Shape> = { [K in keyof S]: S[K] extends Field<infer T> ? T : never }
/**
 * Values as they are, or still as the texts of a request. Names that the shape lacks are passed over, and what a row lacks
 * is empty.
 */
export type Input<S extends Shape> = { [K in keyof S]?: Given<Values<S>[K]> }
type Given<Value> =
  string | (Value extends (infer Row extends object)[] ? { [K in keyof Row]?: Given<Row[K]> }[] : Value)
/** The same for what a request may say: nothing of what is `ours`, also in rows. */
export type Asked<S extends Shape> = {
  [K in keyof S]?: S[K] extends { ours: true }
    ? undefined
    : S[K] extends { shape: infer Row extends Shape }
      ? string | (Asked<Row> & { id?: number | string })[]
      : Given<Values<S>[K]>
}

/**
 * Marks a field that the service itself works out or keeps, or that has an action of its own: `debt_id: ours(code)`. What
 * the request of a save says of it is passed over, whichever action that is.
 */
export const ours = <T>(field: Field<T>) => ({ ...field, ours: true as const })

/** Sums of what is larger would no longer be right to the cent. */
const largest = 1e12

const number = (decimals: number): Field<number> => ({
  empty: 0,
  read(value, name) {
    if (value === '' || value === null) return 0
    const number = typeof value === 'object' ? NaN : Number(value)
    if (!(Math.abs(number) <= largest)) refuse(`${wordOf(name)}不是有效的数字`)
    return round(number, decimals)
  },
})

/** Halves go up, as in the app. Never -0. */
export function round(value: number, decimals = 2): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale + 0
}

const words = (most: number): Field<string> => ({
  empty: '',
  read(value, name) {
    if (typeof value === 'object' && value) refuse(`${wordOf(name)}不是有效的文字`)
    const text = String(value ?? '')
    return text.length > most ? refuse(`内容过长,请控制在${most}字以内`) : text
  },
})
export const text = words(5_000)
/** A phone number: a mobile one is kept as it is dialled, however it was typed or pasted. */
export const phone: Field<string> = {
  empty: '',
  read(value, name) {
    const given = text.read(value, name)
    const number = meant(given)
    return /^1\d{10}$/.test(number) ? number : given
  },
}
/** Articles and whatever else is longer than a remark. */
const longest = 200_000
export const longText = words(longest)
/** Ids, codes and switches: whole numbers, also when they arrive as text. */
export const code = number(0)
export const money: Field<number> = { ...number(2), money: true }

/** Only whole decimal numbers are ids: whoever may not name a record doesn't reach it by writing the same otherwise. */
function readId(value: unknown, name: string): number {
  // Trimmed first: a pattern with blanks at both ends holds everybody up where somebody sends many of them.
  const isWhole = typeof value === 'string' ? /^(-?\d+)?$/.test(value.trim()) : !(Number(value) % 1)
  return isWhole ? code.read(value, name) : refuse(`${wordOf(name)}不是有效的编号`)
}

/**
 * The id of another record: `idOf('counterparty')`, `idOf('category.sponsor')` for one type of a kind, or one of
 * several. The core looks whether it is there, and keeps its name in the field beside it (`payee_name`).
 */
export function idOf(
  kinds: string | string[],
  { or = {}, weak = false, keepsName = false, cleared }: Partial<Omit<Naming, 'kinds'>> = {},
): Field<number> {
  const named = [kinds].flat().map((each) => {
    const [kind = '', type] = each.split('.')
    return { kind, type }
  })
  return { ...code, read: readId, names: { kinds: named, or, weak, keepsName, cleared } }
}

/**
 * What a ledger says of the record itself, such as the stock of a product, or of what a field of it names: lists filter,
 * sort and sum by it.
 */
export const fromLedger = (
  name: string,
  of: LedgerSum['of'],
  flow?: number,
  item?: string,
): Field<number> => ({
  ...(of === 'amount' ? money : quantity),
  ledger: { name, of, flow, item },
})
/** A place in a list, smaller ones first, with 1.5 between 1 and 2; who gives none comes last. */
export const place: Field<number> = {
  empty: 99,
  read: (value, name) => rate.read(value === '' ? 99 : value, name),
}
export const rate = number(8)
export const quantity = number(6)
export const price: Field<number> = { ...number(8), price: true }

/** A figure that may be left open, which isn't 0. */
export const optional = (field: Field<number>): Field<number | ''> => ({
  ...field,
  empty: '',
  read: (value, name) => (value === '' || value === null ? '' : field.read(value, name)),
})

const dated = /^(\d{4}-\d\d-\d\d)( (?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d)?)?$/
/** A day that the calendar has. */
const isDay = (day: string) => {
  const time = Date.parse(day)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(day)
}

/** A day, with a time or without. */
export const date: Field<string> = {
  empty: '',
  read(value, name) {
    const given = text.read(value, name).trim()
    if (given && !isDay(dated.exec(given)?.[1] ?? '')) refuse(`${wordOf(name)}不是有效的日期`)
    return given
  },
}

/** Rows that travel as JSON text in one field; each row is read by its own shape. They are replaced as a whole. */
export function rows<S extends Shape>(shape: S): Field<Values<S>[]> & { shape: S } {
  const row = empties(shape)
  return {
    empty: [],
    shape,
    row,
    read: (value, name) =>
      listOf(value, name).map((given) => ({ ...row, ...read(shape, given) }) as Values<S>),
  }
}

export type Line<S extends Shape> = Values<S> & { id: number }

/**
 * Rows with ids of their own, for others name them. What a request leaves out of a row stays as it was; one with an id
 * that the record doesn't know is a new row. Those that the request lacks are gone.
 */
export function lines<S extends Shape>(shape: S): Field<Line<S>[]> & { shape: S } {
  const row = { ...empties(shape), id: 0 }
  return {
    empty: [],
    shape,
    row,
    lines: true,
    read(value, name, old = []) {
      const left = new Map(old.map((line) => [line.id, line]))
      return listOf(value, name).map((given) => {
        const known = left.get(Number(given.id))
        if (known) left.delete(known.id)
        return { ...(known ?? row), ...read(shape, given, known) } as Line<S>
      })
    },
  }
}

/** More rows than people enter would hold up whoever lists their record. */
const mostRows = 5_000

/** The rows of a list that travels as JSON text. */
export function listOf(value: unknown, name: string): any[] {
  const list = typeof value === 'string' ? parse(value || '[]', name) : value
  if (!Array.isArray(list) || list.includes(null)) refuse(`${wordOf(name)}不是有效的列表`)
  return typeof value === 'string' && list.length > mostRows
    ? refuse(`${wordOf(name)}不能超过${mostRows}行`)
    : list
}

/** The answers to a book's own questions: `cf_12` and its like, each sent as a field beside the others. */
export const answers: Field<Record<string, string>> = {
  empty: {},
  gather(request) {
    const given = Object.entries(request).filter(([name]) => /^cf_\d+$/.test(name))
    return given.length ? Object.fromEntries(given) : undefined
  },
  read(value, name, old) {
    const given = Object.entries(value as object).map(([field, answer]) => [field, text.read(answer, name)])
    return within(longest, { ...old, ...Object.fromEntries(given) })
  },
}

/** Anything that a page keeps as it is: stored and given back unread. */
export const anything = <T>(empty: T): Field<T> => ({
  empty,
  read: (value, name) =>
    within(1_000_000, typeof value === 'string' && typeof empty !== 'string' ? parse(value, name) : value),
})

/** What holds texts, as long as they aren't too long together. */
const within = (most: number, value: any) =>
  (JSON.stringify(value) ?? '').length > most ? refuse(`内容过长,请控制在${most}字以内`) : value

function parse(json: string, name: string): any {
  try {
    return JSON.parse(json)
  } catch {
    refuse(`${wordOf(name)}格式不正确`)
  }
}

/** The fields that the input carries, and only those: what is absent stays as it was. */
export function read<S extends Shape>(shape: S, input: object, old?: Values<S>): Partial<Values<S>> {
  const given = input as Record<string, unknown>
  const values: Record<string, unknown> = {}
  for (const [name, field] of Object.entries(shape)) {
    if (field.ledger) continue
    // What arrives under other names is never a text under its own.
    const own = field.gather && typeof given[name] !== 'object' ? undefined : given[name]
    const value = own ?? field.gather?.(given)
    if (value !== undefined) values[name] = field.read(value, name, old?.[name])
  }
  return values as Partial<Values<S>>
}

/** What of an input a request may say: all but what is `ours`, also in its rows. */
export function askedIn(shape: Shape, input: object): Record<string, unknown> {
  const given: Record<string, unknown> = { ...input }
  for (const [name, field] of Object.entries(shape))
    if (field.ours) delete given[name]
    else if (field.shape && given[name] !== undefined)
      given[name] = listOf(given[name], name).map((row) => askedIn(field.shape!, row))
  return given
}

export function empties<S extends Shape>(shape: S): Values<S> {
  return Object.fromEntries(Object.entries(shape).map(([name, field]) => [name, field.empty])) as Values<S>
}

/** An amount of money as people read it; never -0.00. */
export const yuan = (amount: number) => round(amount).toFixed(2)

/** The same for a record of nothing but amounts. */
export const yuans = <T extends Record<string, number>>(amounts: T) =>
  Object.fromEntries(Object.entries(amounts).map(([name, amount]) => [name, yuan(amount)])) as {
    [K in keyof T]: string
  }

/** A record as it leaves: its amounts of money, also those in its rows, as texts with two decimals. */
export function written<T extends object>(shape: Shape, record: T): { [K in keyof T]: any } {
  const texts = { ...record } as Record<string, unknown>
  for (const [name, field] of Object.entries(shape)) {
    const value = texts[name]
    if (field.money && typeof value === 'number') texts[name] = yuan(value)
    if (field.shape && Array.isArray(value)) texts[name] = value.map((row) => written(field.shape!, row))
  }
  return texts as { [K in keyof T]: any }
}

/** A field whose name follows from the case: `{ [side.date]: date }`, of which the compiler would forget the name. */
export const named = <Name extends string, Value>(name: Name, value: Value) =>
  ({ [name]: value }) as Record<Name, Value>

/** The fields of a shape, and of its rows, that tell money. */
export const moneyIn = (shape: Shape): string[] =>
  Object.entries(shape).flatMap(([name, field]) =>
    field.shape ? moneyIn(field.shape) : field.money || field.price ? [name] : [],
  )

/** A record without some of its fields. */
export const omit = <T extends object, Name extends keyof T>(record: T, ...names: Name[]) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name as Name))) as Omit<
    T,
    Name
  >

/** The fields of a record that it has in common with a shape. */
export const pick = <S extends Shape>(shape: S, record: object) =>
  Object.fromEntries(
    Object.keys(shape).map((name) => [name, (record as Record<string, unknown>)[name]]),
  ) as Values<S>
