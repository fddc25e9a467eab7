import { refuse } from './refusal'

/** What a request carries: texts by name. */
export type Request = Record<string, string | undefined>

/** How one field of a record is read from a request, and what it holds when nobody ever gave it. */
export interface Field<T> {
  empty: T
  /** From a request's text, or a value as it is; a field may keep part of what it held. */
  read(value: unknown, name: string, old?: T): T
  /** For a field that arrives under other names: its value from the whole request, undefined when absent. */
  gather?(request: Record<string, unknown>): unknown
  /** For a list: what its rows hold when nobody ever gave it. */
  row?: object
}

export type Shape = Record<string, Field<any>>
export type Values<S extends Shape> = { [K in keyof S]: S[K] extends Field<infer T> ? T : never }
/** Values as they are, or still as the texts of a request. Names that the shape lacks are passed over. */
export type Input<S extends Shape> = { [K in keyof S]?: Values<S>[K] | string }

/** Sums of what is larger would no longer be right to the cent. */
const largest = 1e12

const number = (decimals: number): Field<number> => ({
  empty: 0,
  read(value, name) {
    if (value === '' || value === null) return 0
    const number = typeof value === 'object' ? NaN : Number(value)
    if (!(Math.abs(number) <= largest)) refuse(`${name}不是有效的数字`)
    return round(number, decimals)
  },
})

/** Halves go up, as in the app. Never -0. */
export function round(value: number, decimals = 2): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale + 0
}

export const text: Field<string> = {
  empty: '',
  read: (value, name) =>
    typeof value === 'object' && value ? refuse(`${name}不是有效的文字`) : String(value ?? ''),
}
/** Ids, codes and switches: whole numbers, also when they arrive as text. */
export const code = number(0)
export const money = number(2)
/** A place in a list, smaller ones first; who gives none comes last. */
export const place: Field<number> = {
  empty: 99,
  read: (value, name) => code.read(value === '' ? 99 : value, name),
}
export const rate = number(4)
export const quantity = number(6)
export const price = number(8)

export const date: Field<string> = {
  empty: '',
  read(value, name) {
    const day = text.read(value, name).trim()
    if (day && !/^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])( \d\d:\d\d(:\d\d)?)?$/.test(day))
      refuse(`${name}不是有效的日期`)
    return day
  },
}

/** Rows that travel as JSON text in one field; each row is read by its own shape. */
export function rows<S extends Shape>(shape: S): Field<Values<S>[]> {
  const row = empties(shape)
  return {
    empty: [],
    row,
    read(value, name) {
      const list = typeof value === 'string' ? parse(value || '[]', name) : value
      if (!Array.isArray(list)) refuse(`${name}不是有效的列表`)
      return list.map((given) => ({ ...row, ...read(shape, given ?? {}) }))
    },
  }
}

/** The answers to a book's own questions: `cf_12` and its like, each sent as a field beside the others. */
export const answers: Field<Record<string, string>> = {
  empty: {},
  gather(request) {
    const given = Object.entries(request).filter(([name]) => /^cf_\d+$/.test(name))
    return given.length ? Object.fromEntries(given) : undefined
  },
  read: (value, _, old) => ({ ...old, ...(value as Record<string, string>) }),
}

/** Anything that a page keeps as it is: stored and given back unread. */
export const anything = <T>(empty: T): Field<T> => ({
  empty,
  read: (value, name) =>
    (typeof value === 'string' && typeof empty !== 'string' ? parse(value, name) : value) as T,
})

function parse(json: string, name: string): any {
  try {
    return JSON.parse(json)
  } catch {
    refuse(`${name}格式不正确`)
  }
}

/** The fields that the input carries, and only those: what is absent stays as it was. */
export function read<S extends Shape>(shape: S, input: object, old?: Values<S>): Partial<Values<S>> {
  const given = input as Record<string, unknown>
  const values: Record<string, unknown> = {}
  for (const [name, field] of Object.entries(shape)) {
    // What arrives under other names is never a text under its own.
    const own = field.gather && typeof given[name] !== 'object' ? undefined : given[name]
    const value = own ?? field.gather?.(given)
    if (value !== undefined) values[name] = field.read(value, name, old?.[name])
  }
  return values as Partial<Values<S>>
}

export function empties<S extends Shape>(shape: S): Values<S> {
  return Object.fromEntries(Object.entries(shape).map(([name, field]) => [name, field.empty])) as Values<S>
}
