import { Book } from './book'
import type { Db } from './database'
import { kinds } from './kind'
import { recordColumns } from './query'
import type { RecordRow } from './recordRow'

type FoundRow = RecordRow & { book: number }

/**
 * Recalculates everything that is derived from the fields of records, such as balances, after an update of the service. A
 * record that can't be recalculated is reported in the terminal, and stays as it is.
 */
export function rebuildAll(db: Db): void {
  // Products come last, since their prices depend on the price history, which is rebuilt from the other records.
  const nextRows = db.prepare(
    `select book, ${recordColumns} from records where id > ? and (kind = 'product') = ? order by id limit 200`,
  )
  const rebuild = db.transaction((row: FoundRow) => {
    const book = new Book(db, row.book, { user: { id: 0, name: '' }, now: '' })
    const kind = kinds.get(row.kind)
    if (kind) book.rebuild(kind, row.id, row)
    kind?.updatePrices?.(row.id, book)
  })
  function* readRows(isProduct: 0 | 1): Generator<FoundRow> {
    let lastId = 0
    for (;;) {
      const rows = nextRows.all(lastId, isProduct) as FoundRow[]
      if (!rows.length) return
      yield* rows
      lastId = rows.at(-1)!.id
    }
  }
  for (const isProduct of [0, 1] as const)
    for (const row of readRows(isProduct))
      try {
        rebuild(row)
      } catch (error) {
        const { code = '' } = error as { code?: string }
        if (code.startsWith('SQLITE') && !code.startsWith('SQLITE_CONSTRAINT')) throw error // such as a full disk
        // A single damaged record must not keep the service from starting. Its former effects stay.
        console.error(`Can't migrate record ${row.id} (${row.kind}). It stays as it is:`, error)
      }
}
