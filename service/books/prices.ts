import { isDeepStrictEqual } from 'node:util'
import type { Book } from './book'
import { sql, type Db } from './database'
import { kinds, type Kind, type Stored } from './kind'

// What goods cost, as records say it: one row for each price, there as long as its record stands. Like the effects they
// follow from the records alone.

/** What a record says that a product costs. */
export interface Price {
  product: number
  /** Since when; '' since ever. It holds until the day on which it was taken back, or '~'. */
  day: string
  until: string
  /** Its place among what was said of that day: a number from the sequence of all ids. */
  said: number
  /** Of which unit, by how many of the smallest it holds, and how much for one. */
  ratio: number
  price: number
  /** What that makes one of the smallest unit cost; null where it says nothing of that. */
  each: number | null
  /** 1 where it also becomes the price that the product itself shows. */
  shown: number
}

const names = ['product', 'day', 'until', 'said', 'ratio', 'price', 'each', 'shown'] as const

/** Makes the history show what a record says by now; gives the products that show it. */
export function keepPrices(db: Db, book: number, kind: Kind, record: Stored<any>): number[] {
  if (!kind.prices) return []
  const { id, is_recyclebin, audit_status } = record
  const before = sql(db, `select ${names.join()} from prices where record = ? order by rowid`).all(
    id,
  ) as Price[]
  const after = is_recyclebin || audit_status !== 3 ? [] : kind.prices(record)
  if (isDeepStrictEqual(before, after)) return []
  sql(db, 'delete from prices where record = ?').run(id)
  const put = sql(
    db,
    `insert into prices (record, book, ${names.join()}) values (@record, @book, ${names.map((name) => `@${name}`).join()})`,
  )
  for (const each of after) put.run({ ...each, record: id, book })
  return [...new Set([...before, ...after].flatMap(({ product, shown }) => (shown ? product : [])))]
}

/** Brings what the history says by now to the products themselves. */
export function showPrices(book: Book, products: number[], how?: { areCleared?: boolean }): void {
  for (const kind of kinds.values())
    if (kind.repriced) for (const id of products) kind.repriced(id, book, how)
}
