import type { Context, OpenContext } from './actions'
import { Book, Refusal, transact, type Db, type Shape, type Stored } from './books'
import { inNameOf } from './context'
import { rooms } from './rooms'

/**
 * What a room does when its day has come, such as booking what was planned. A file of the room exports it as `due`:
 * the service looks at its start, at every new day, and before the first answer of a day.
 */
export interface Due<S extends Shape = any> {
  /** The records of a book whose day has come, those first that come first. */
  find: (book: Book, today: string) => Stored<S>[]
  /** Does it, in the name of whoever made the record: whole, or not at all. Nothing may be due a second time. */
  run: (record: Stored<S>, context: Context) => void
  /** Notes why it was not done. It stays due and is tried again with the next look. */
  refused: (record: Stored<S>, context: Context, why: string) => void
}

const all = Object.values(rooms).flatMap(({ due }) => (due ? [due as Due] : []))

/** The day up to which everything has been looked at. */
const looked = new WeakMap<Db, string>()

/** Does what the day has brought, the first time that it is called on that day. */
export function keepDay(around: OpenContext): void {
  const { db, today, now } = around
  if (looked.get(db) === today) return
  looked.set(db, today)
  const books = db.prepare("select id from records where kind = 'accountBook' and deleted = 0").pluck().all()
  for (const id of books as number[]) {
    const book = new Book(db, id, { user: { id: 0, name: '' }, now })
    for (const due of all) for (const record of due.find(book, today)) attempt(due, record, book, around)
  }
}

/** What fails holds up nothing else. */
function attempt(due: Due, record: Stored<any>, book: Book, around: OpenContext): void {
  const { db, log } = around
  const inItsName = (step: (context: Context) => void) =>
    transact(db, () => step(inNameOf(record.user_id, book, around)))
  try {
    try {
      inItsName((context) => due.run(record, context))
    } catch (error) {
      const known = error instanceof Refusal
      if (!known) log(`What was due for ${record.id}: ${error instanceof Error ? error.stack : error}`)
      inItsName((context) => due.refused(record, context, known ? error.message : '服务异常'))
    }
  } catch (error) {
    log(`What was due for ${record.id} could not be noted: ${error}`)
  }
}
