import { Book } from './book'
import type { Db } from './database'
import { kinds } from './kind'
import { opened } from './query'
import type { Row } from './rows'

type Found = Row & { book: number }

/** Works out anew what is kept beside the fields of every record. Most stand as they should: nothing is written for them. */
export function renewAll(db: Db): void {
  // What a product costs is brought to it once all has been read that says so.
  const next = db.prepare(
    `select book, ${opened} from records where id > ? and (kind = 'product') = ? order by id limit 200`,
  )
  const renew = db.transaction((row: Found) => {
    const book = new Book(db, row.book, { user: { id: 0, name: '' }, now: '' })
    const kind = kinds.get(row.kind)
    if (kind) book.renew(kind, row.id, row)
    kind?.repriced?.(row.id, book)
  })
  for (const products of [0, 1])
    for (
      let last = 0, rows: Found[];
      (rows = next.all(last, products) as Found[]).length;
      last = rows.at(-1)!.id
    )
      for (const row of rows)
        try {
          renew(row)
        } catch (error) {
          const { code = '' } = error as { code?: string }
          if (code.startsWith('SQLITE') && !code.startsWith('SQLITE_CONSTRAINT')) throw error // such as a full disk
          // One record must not close the books: what it has done to them stays.
          console.error(`The ${row.kind} ${row.id} could not be brought up to the code:`, error)
        }
}
