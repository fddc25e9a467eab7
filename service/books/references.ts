import type { Book } from './book'
import { sql, type Db } from './database'
import type { Field, Naming, Shape } from './fields'
import { kinds, wordsOf, type Kind } from './kind'
import { refuse } from './refusal'

type Part = Record<string, unknown>

/** A record's fields, and those of every row inside it. */
function* parts(value: unknown): Generator<Part> {
  if (!value || typeof value !== 'object') return
  if (!Array.isArray(value)) yield value as Part
  for (const inner of Object.values(value)) yield* parts(inner)
}

/** The field that keeps the name beside an id: `sponsor_name`, `category_name2`, `customer_type_name`. */
export const nameBeside = (key: string) => (/_id\d?$/.test(key) ? key.replace('_id', '_name') : `${key}_name`)

/** An amount may happen to equal an id. */
const refers = (part: Part, key: string) =>
  key !== 'sort_id' && (/_id\d?$/.test(key) || nameBeside(key) in part)

const matches = (naming: Naming, kind: string, type: unknown) =>
  naming.kinds.some((each) => each.kind === kind && (!each.type || each.type === type))

/** The fields of a record that name others, those of its rows too, each with what it holds and the part that holds it. */
function* namings(shape: Shape, part: Part, within = ''): Generator<[Naming, string, Part, string]> {
  for (const [key, field] of Object.entries(shape)) {
    if (field.names) yield [field.names, key, part, `${within}${key}`]
    if (field.shape && Array.isArray(part[key]))
      for (const row of part[key] as Part[]) yield* namings(field.shape, row, `${within}${key}.`)
  }
}

/** Writes beside the codes that stand for no record what they are called; true where that was missing. */
export function nameCodes({ shape }: Kind, record: Part): boolean {
  let changed = false
  for (const [naming, key, part] of namings(shape, record)) {
    const called = naming.or[Number(part[key])]
    const name = nameBeside(key)
    if (!called || !(name in part) || part[name] === called) continue
    part[name] = called
    changed = true
  }
  return changed
}

interface Named {
  kind: string
  type: unknown
  book: number
  deleted: number
  fields: string
}

/**
 * Looks whether what a record names is there for its user, in this book or its company, and takes its name into the
 * field beside the id. What the record named before may stay, whatever has become of it.
 */
export function lookUp(book: Book, kind: Kind, record: Part, old?: Part): void {
  nameCodes(kind, record)
  const before = new Map<string, Set<unknown>>()
  for (const [, key, part, path] of old ? namings(kind.shape, old) : [])
    before.set(path, (before.get(path) ?? new Set()).add(part[key]))
  for (const [naming, key, part, path] of namings(kind.shape, record)) {
    const id = Number(part[key])
    const name = nameBeside(key)
    if (!id) {
      // A name without an id is somebody's own word, unless it is what is left of the record named before.
      if (part === record && old?.[key] && part[name] === old[name] && name in part) part[name] = ''
      continue
    }
    if (id in naming.or) continue
    if (naming.kinds.every((each) => !kinds.has(each.kind))) continue // the core is tested without it
    const known = before.get(path)?.has(id)
    const found = sql(book.db, 'select kind, type, book, deleted, fields from records where id = ?').get(
      id,
    ) as Named | undefined
    const named = found && kinds.get(found.kind)
    const here =
      found && (found.book === book.id || found.book === book.company || isWithin(book, found.book))
    const fits =
      here && !found.deleted && matches(naming, found.kind, found.type) && (known || book.mayName(id))
    if (!fits && !known) {
      const [title, ...others] = new Set(naming.kinds.map((each) => kinds.get(each.kind)?.title))
      refuse(`所选${(!others.length && title) || '数据'}不存在或已被删除`)
    }
    if (fits && named?.called && name in part && !(naming.keepsName && known))
      part[name] = JSON.parse(found.fields)[named.called]
  }
}

/** A company's own records name those of its books. */
const isWithin = (company: Book, book: number) =>
  !!sql(company.db, "select 1 from records where id = ? and book = ? and kind = 'accountBook'").get(
    book,
    company.id,
  )

/** All ids are larger: see the table 'sequence'. */
const lastCode = 1000

/** Adds what a part of a record names, by declared fields or by others that look like it, in its rows too. */
function addNamed(named: Set<number>, shape: Shape, part: Part): void {
  for (const key in part) {
    const value = part[key]
    if (typeof value === 'number') {
      if (value > lastCode && (shape[key]?.names || refers(part, key))) named.add(value)
    } else if (value && typeof value === 'object')
      for (const row of Array.isArray(value) ? value : [value]) addNamed(named, shape[key]?.shape ?? {}, row)
  }
}

/**
 * Notes what a record names, so that it is found from there. What it named before stays noted: whoever asks looks into
 * the record itself.
 */
export function noteNamed(db: Db, { shape }: Kind, record: number, fields: Part): void {
  const named = new Set<number>()
  addNamed(named, shape, fields)
  const note = sql(db, 'insert or ignore into mentions (named, record) values (?, ?)')
  for (const id of named) note.run(id, record)
}

/** Whether a record that stands names this one and needs it. */
export function isNamed(book: Book, kind: Kind, id: number): boolean {
  const type = sql(book.db, 'select type from records where id = ?').pluck().get(id)
  const naming = [...kinds.values()].filter((each) => needsKind(each.shape, kind.name))
  if (!naming.length) return false
  const found = sql(
    book.db,
    `select kind, fields from mentions cross join records on id = record
     where named = ? and book = ? and deleted = 0 and id <> named and owner_id <> named
       and kind in (select value from json_each(?))`,
  ).iterate(id, book.id, JSON.stringify(naming.map(({ name }) => name)))
  for (const { kind: by, fields } of found as Iterable<{ kind: string; fields: string }>)
    for (const [naming, key, part] of namings(kinds.get(by)!.shape, JSON.parse(fields)))
      if (Number(part[key]) === id && !naming.weak && matches(naming, kind.name, type)) return true
  return false
}

/**
 * Who among the records that stay needs one of those that are to go, whose ids a question gives: once for each field by
 * which records of a kind do.
 */
export function* neededBy({ db, id: book }: Book, going: string): Generator<[record: number, named: number]> {
  const gone = new Set(sql(db, going).pluck().all())
  const sorts = sql(db, `select distinct kind from records where id in (${going})`).pluck().all() as string[]
  const naming = [...kinds.values()].filter(({ shape }) =>
    sorts.some((kind) => needsKind(shape, kind, isNeeded)),
  )
  const staying = sql(
    db,
    `select id, kind, fields from records where book = ? and deleted = 0 and id not in (${going})
       and id in (select record from mentions where named in (${going}))
       and kind in (select value from json_each(?))`,
  ).iterate(book, JSON.stringify(naming.map(({ name }) => name))) as Iterable<Found>
  const told = new Set<string>()
  for (const { id, kind, fields } of staying)
    for (const [naming, key, part, path] of namings(kinds.get(kind)!.shape, JSON.parse(fields))) {
      const named = Number(part[key])
      if (!isNeeded(naming) || !gone.has(named) || told.has(`${kind} ${path}`)) continue
      told.add(`${kind} ${path}`)
      yield [id, named]
    }
}

/** Whether what a field names has to stay when a book is cleared. */
const isNeeded = ({ weak, cleared }: Naming) => (cleared ? cleared === 'needed' : !weak)

/** Empties the fields that do without one of those that are to go, such as the usual supplier of a product. */
export function emptyNamings(book: Book, going: string): void {
  const isEmptied = ({ names }: Field<any>) => names?.cleared === 'emptied'
  const some = [...kinds.values()].filter(({ shape }) => Object.values<Field<any>>(shape).some(isEmptied))
  const found = sql(
    book.db,
    `select id, kind, fields from records where book = ? and id not in (${going})
       and id in (select record from mentions where named in (${going}))
       and kind in (select value from json_each(?))`,
  ).all(book.id, JSON.stringify(some.map(({ name }) => name))) as Found[]
  const gone = new Set(sql(book.db, going).pluck().all())
  for (const { id, kind, fields } of found) {
    const { shape } = kinds.get(kind)!
    const part = JSON.parse(fields) as Part
    const left = Object.keys(shape).filter((key) => isEmptied(shape[key]!) && gone.has(part[key]))
    const emptied = left.map((key) => ({ [key]: 0, [nameBeside(key)]: '' }))
    if (left.length) book.note(kinds.get(kind)!, id, Object.assign({}, ...emptied))
  }
}

const needsKind = (shape: Shape, kind: string, needs = ({ weak }: Naming) => !weak): boolean =>
  Object.values(shape).some(
    ({ names, shape: row }) =>
      (names && needs(names) && names.kinds.some((each) => each.kind === kind)) ||
      (row && needsKind(row, kind, needs)),
  )

/** Whether the name beside a field stays as it was when it was entered. */
const keepsNames = (shape: Shape, key: string): boolean =>
  !!shape[key]?.names?.keepsName ||
  Object.values(shape).some((field) => field.shape && keepsNames(field.shape, key))

interface Found {
  id: number
  kind: string
  fields: string
}

/** Changes the fields of every record that refers to another, those in the recycle bin too, and hands them on. */
function rewrite(
  book: Book,
  id: number,
  change: (part: Part, key: string, kind: string) => void,
  keep: (record: Found, fields: Part) => void,
): void {
  const find = sql(book.db, 'select id, kind, fields from records where id = ? and book = ?')
  for (const each of sql(book.db, 'select record from mentions where named = ?').pluck().all(id)) {
    const record = find.get(each, book.id) as Found | undefined
    if (!record) continue
    const fields = JSON.parse(record.fields)
    let changed = false
    for (const part of parts(fields))
      for (const key of Object.keys(part).filter((each) => part[each] === id && refers(part, each))) {
        change(part, key, record.kind)
        changed = true
      }
    if (changed) keep(record, fields)
  }
}

/**
 * Files what refers to a record elsewhere: `change` gets the fields and which of them holds the id. The records stay
 * as they were otherwise: no approval starts anew, nobody seems to have edited them.
 */
export function rewriteReferences(book: Book, id: number, change: (part: Part, key: string) => void): void {
  const write = sql(book.db, 'update records set fields = ? where id = ?')
  rewrite(book, id, change, (record, fields) => {
    write.run(JSON.stringify(fields), record.id)
    book.renew(kinds.get(record.kind)!, record.id)
  })
}

/** Brings a record's new name to wherever others keep it beside its id. */
export function renameReferences(book: Book, id: number, name: string): void {
  const write = sql(book.db, 'update records set fields = ? where id = ?')
  // Lists go by these: few names are among them.
  const find = sql(book.db, 'update records set words = @words where id = @id and words <> @words')
  const rename = (part: Part, key: string, kind: string) => {
    if (nameBeside(key) in part && !keepsNames(kinds.get(kind)!.shape, key)) part[nameBeside(key)] = name
  }
  rewrite(book, id, rename, ({ id, kind }, fields) => {
    write.run(JSON.stringify(fields), id)
    find.run({ id, words: wordsOf(kinds.get(kind)!, fields) })
  })
}
