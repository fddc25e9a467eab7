import type { Book } from './book'
import { type BookData, dataOf } from './bookData'
import { sql } from './database'
import type { Shape } from './fields'
import { type Kind, type Stored, inColumn, isBill, kinds } from './kind'

/** How many records of each data have been made. */
export type Copied = Map<BookData, number>
type Part = Record<string, unknown>

/**
 * Copies records of one book into another one of its company. Only what stands approved is copied, and once, by whichever
 * way: what came from the other book, or got there from a third one, is there. The categories, accounts, people and goods
 * that it names come along, unless the other book has them by then; of what happened, such as the debt that a bill has
 * settled, nothing does.
 */
export function copier(source: Book, target: Book) {
  const { db } = source
  const from = source.whole
  const copied: Copied = new Map()
  const { known, originals } = knownTo(from, target)
  /** What has been copied, be it that somebody has deleted it since. */
  const done = new Set(known.keys())
  /** What stands in the other book for records and lines of this one; 0 for what stays behind. */
  const copies = new Map([...known].flatMap(([id, { copy, deleted }]) => (deleted ? [] : [[id, copy]])))
  const earlier = new Map(copies)
  const note = (original: number, copy: number) => {
    copies.set(original, copy)
    // Also as a copy of what this one was copied from: it is known by that elsewhere.
    for (const each of [original, ...(originals.get(original) ?? [])])
      sql(db, 'insert or replace into copies (original, book, copy) values (?, ?, ?)').run(
        each,
        target.id,
        copy,
      )
  }

  /** The copy of a record that another one names. */
  function copyOf(id: number): number {
    const there = copies.get(id)
    if (there !== undefined) return there
    const found = sql(db, 'select kind, book, deleted, audit_status from records where id = ?').get(id) as
      { kind: string; book: number; deleted: number; audit_status: number } | undefined
    if (found?.book !== from.id) return id // a code, or what the books share
    const kind = kinds.get(found.kind)!
    const comesAlong = kind.called && !isBill(kind) && !kind.belongsTo
    if (!comesAlong || found.deleted || found.audit_status !== 3) copies.set(id, 0)
    else take(kind, from.get(kind, id))
    return copies.get(id) ?? 0
  }

  /** Second levels name the branch of the first, which is no record's id. */
  function branchOf(kind: Kind, branch: number): number {
    if (!branch) return 0
    const [above] = from.ask<{ id: number }>(
      `select id from records where book = @book and kind = @kind and fields ->> '$.branch_id' = @branch`,
      { kind: kind.name, branch },
    )
    const copy = above && target.whole.find(kind, copyOf(above.id))
    return Number(copy?.branch_id ?? 0)
  }

  /** A field as the copy has it: what it names are copies as well. */
  function led(kind: Kind, shape: Shape, name: string, value: unknown): unknown {
    const field = shape[name]!
    if (field.names || name === 'data_id') return Number(value) > 0 ? copyOf(Number(value)) : value
    if (name === 'branch_id') return target.nextId()
    if (name === 'parent_id' && 'branch_id' in shape) return branchOf(kind, Number(value))
    if (name === 'answers')
      return Object.fromEntries(
        Object.entries(value as object)
          .map(([key, answer]) => [key.replace(/\d+$/, (id) => `${copyOf(Number(id))}`), answer])
          .filter(([key]) => key !== 'cf_0'),
      )
    if (!field.shape) return value
    return (value as Part[]).map((row) => {
      const line = ledAll(kind, field.shape!, row)
      if (field.lines) copies.set(Number(row.id), Number((line.id = target.nextId())))
      return line
    })
  }
  function ledAll(kind: Kind, shape: Shape, part: Part): Part {
    const copy = { ...part }
    for (const name in shape) if (name in part) copy[name] = led(kind, shape, name, part[name])
    return copy
  }

  // Those of the other book that stand for nothing of this one yet, by their name and what else tells them apart.
  const others = new Map<Kind, Map<string, number[]>>()
  const nameOf = (kind: Kind, part: Part) =>
    JSON.stringify([part[kind.called!], ...(kind.alike ?? []).map((name) => part[name])])
  function othersOf(kind: Kind): Map<string, number[]> {
    const all = new Map<string, number[]>()
    others.set(kind, all)
    const free = target.whole.ask<{ id: number; fields: string }>(
      'select id, fields from records where book = @book and kind = @kind and deleted = 0 order by id desc',
      { kind: kind.name },
    )
    const taken = new Set(copies.values())
    for (const { id, fields } of free) {
      if (taken.has(id)) continue
      const name = nameOf(kind, { ...kind.empty, ...JSON.parse(fields) })
      all.set(name, [...(all.get(name) ?? []), id])
    }
    return all
  }

  /** The same record in the other book, if there is one. */
  function twinOf(kind: Kind, record: Stored<any>): number | undefined {
    if (!kind.called || isBill(kind)) return
    const apart = (kind.alike ?? []).map((name) => [name, led(kind, kind.shape, name, record[name])])
    const name = nameOf(kind, { ...record, ...Object.fromEntries(apart) })
    return (others.get(kind) ?? othersOf(kind)).get(name)?.pop()
  }

  const copying = { from, target: target.whole, before: (id: number) => earlier.get(id) }
  function take(kind: Kind, record: Stored<any>): void {
    const own = kind.copied ? kind.copied(record, copying) : {}
    if (!own) return
    const twin = twinOf(kind, record)
    if (twin) return note(record.id, twin)
    const id = target.nextId()
    note(record.id, id) // before the rest, which may name it
    const fields = ledAll(kind, kind.shape, { ...record, ...own })
    target.enter(kind, { ...fields, id, owner_id: 0, revision: 1 } as Stored<any>)
    const data = dataOf(kind, inColumn(kind, record, 'type'))
    if (data) copied.set(data, (copied.get(data) ?? 0) + 1)
  }

  return {
    copied,
    copyOf,
    copy(chosen: BookData[]): void {
      const isChosen = (data: BookData | undefined) => !!data && chosen.includes(data)
      for (const kind of kinds.values()) {
        const { data } = kind
        const some = typeof data === 'object' ? Object.values(data) : [data || undefined]
        if (!some.some(isChosen) || kind.belongsTo) continue
        const ids = from
          .ids(kind, { where: { audit_status: 3 }, order: 'id' })
          .filter((id) => !done.has(id) && !copies.get(id))
        while (ids.length)
          for (const record of from.all(kind, { where: { id: ids.splice(0, 500) }, order: 'id' }))
            // What others have named has come along by now.
            if (!copies.get(record.id) && isChosen(dataOf(kind, inColumn(kind, record, 'type'))))
              take(kind, record)
      }
    },
  }
}

/**
 * What of one book another one has already, by the record that stands for it there; and what the records of the first were
 * copied from.
 */
function knownTo({ db, id: from }: Book, { id: target }: Book) {
  type Copy = { original: number; copy: number; deleted: number; book: number | null }
  const made = sql(
    db,
    `select original, copy, deleted, (select book from records where id = original) as book
     from copies join records on records.id = copy where copies.book = ?`,
  ).all(target) as Copy[]
  const byOriginal = (copies: Copy[]) =>
    new Map(copies.map(({ original, copy, deleted }) => [original, { copy, deleted }]))
  const there = byOriginal(made)
  const known = byOriginal(made.filter(({ book }) => book === from))
  const originals = new Map<number, number[]>()
  const brought = sql(
    db,
    `select original, copy, records.book, deleted from copies left join records on records.id = original
     where copies.book = ?`,
  ).all(from) as Copy[]
  for (const { original, copy, book, deleted } of brought) {
    originals.set(copy, [...(originals.get(copy) ?? []), original])
    const found = book === target ? { copy: original, deleted } : there.get(original)
    if (found && !known.has(copy)) known.set(copy, found)
  }
  return { known, originals }
}
