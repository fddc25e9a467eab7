import type { Book } from './book'
import { yuan } from './fields'
import { type Kind, type Standing, type Stored, inColumn, kinds, links } from './kind'

// How records see each other.

/** A record that another one is linked to. */
export interface Linked {
  kind: Kind
  record: Stored<any>
  /** What one has moved of the other in the ledger that links them, and the flow. */
  amount: number
  flow: number
}

/**
 * The records of some kinds, or of all, that have to do with one, the last entered first. What links them is a column in
 * which one names the other, or a ledger in which one has moved the other: both ends find each other by the same word.
 * What the book's user may not see is left out, and what was deleted, unless the one was deleted too.
 *
 *     linked(book, bill, 'owner_id', 'sales')   // the sale that it belongs to
 *     linked(book, debt, 'receivable')          // what has settled it, and how much
 */
export function linked(
  book: Book,
  { id, is_recyclebin: deleted }: Pick<Standing, 'id' | 'is_recyclebin'>,
  by: (typeof links)[number] | (string & {}),
  ...of: string[]
): Linked[] {
  const found = book.ask<{ id: number; kind: string; flow: number; amount: number }>(
    (links as readonly string[]).includes(by)
      ? `select id, kind, 0 as flow, 0 as amount from records
         where ${by} = @id and ${by} > 0 and book = @book and deleted <= @deleted
         union select r.id, r.kind, 0, 0 from records own join records r on r.id = own.${by}
         where own.id = @id and r.book = @book and r.deleted <= @deleted order by 1 desc`
      : `select r.id, r.kind, e.flow, yuan(total(e.amount)) as amount from effects e join records r on r.id = e.record
         where e.book = @book and e.ledger = @by and e.item = @id and e.record <> @id group by r.id, e.flow
         union all select r.id, r.kind, e.flow, yuan(total(e.amount)) from effects e join records r on r.id = e.item
         where e.record = @id and +e.ledger = @by and e.item <> @id group by r.id, e.flow order by 1 desc`,
    { id, by, deleted },
  )
  return found
    .filter(({ kind }) => kinds.has(kind) && (!of.length || of.includes(kind)))
    .map(({ id, kind: name, ...moved }) => {
      const kind = kinds.get(name)!
      return { kind, record: book.get(kind, id, true), ...moved }
    })
}

/** A linked record as the details of others list it: what most have, and what its kind tells besides. */
export function asLink({ kind, record }: Pick<Linked, 'kind' | 'record'>) {
  const { id, op_type, category_name = '', payee_name = '', quantity, add_time } = record
  const detail = String(record.detail ?? record.remark ?? '')
  const [number] = Object.entries(kind.column).find(([, column]) => column === 'number') ?? []
  const amount = yuan(Number(inColumn(kind, record, 'amount') ?? 0))
  return {
    id,
    op_type,
    ...(number && { [number]: record[number] }),
    category_name,
    payee_name,
    quantity,
    date: String(inColumn(kind, record, 'date') || add_time.slice(0, 10)),
    detail,
    remark: detail,
    amount,
    total_amount: amount,
    ...kind.link?.(record),
  }
}

/** What records are called, by id, whatever has become of them. */
export function namesOf(book: Book, ids: number[]): Map<number, string> {
  const called = Object.fromEntries([...kinds.values()].map(({ name, called = '' }) => [name, called]))
  const found = book.whole.ask<{ id: number; name: string | null }>(
    'select id, fields ->> (@called ->> kind) as name from records where id in (select value from json_each(@ids))',
    { called: JSON.stringify(called), ids: JSON.stringify(ids) },
  )
  return new Map(found.map(({ id, name }) => [id, name ?? '']))
}
