import type { Context, OpenContext } from './actions'
import { Book, Refusal, transact, type Db, type Shape, type Stored } from './books'
import { sql } from './books/database'
import { inNameOf } from './context'
import { rooms } from './rooms'

/**
 * What a room does when its day has come, such as booking what was planned. A file of the room exports it as `due`:
 * the service looks at its start, at every new day, and before the first answer of a day.
 */
export interface Due<S extends Shape = any> {
  /** The records of a book whose day has come, those first that come first. */
  find: (book: Book, today: string) => Stored<S>[]
  /** Does it, in the name of whoever made the record: whole, or not at all. It changes the record, which is due no more. */
  run: (record: Stored<S>, context: Context) => void
  /** Notes why it was not done. It stays due and is tried again with the next look. */
  refused: (record: Stored<S>, context: Context, why: string) => void
}

const all = Object.values(rooms).flatMap(({ due }) => (due ? [due as Due] : []))

/** The day that has been looked after; until that is done the minute of the last try. */
const looked = new WeakMap<Db, string>()

/** Does what the day has brought, the first time that it is called on that day. What a fault stops is tried again soon. */
export function keepDay(around: OpenContext): void {
  const { db, today, now } = around
  const minute = now.slice(0, 16)
  if ([today, minute].includes(looked.get(db)!)) return
  looked.set(db, minute)
  let done = true
  const books = db.prepare("select id from records where kind = 'accountBook' and deleted = 0").pluck().all()
  for (const id of books as number[]) {
    const book = new Book(db, id, { user: { id: 0, name: '' }, now })
    for (const due of all)
      for (const record of due.find(book, today)) done = attempt(due, record, book, around) && done
  }
  if (done) looked.set(db, today)
}

/** False when it has to be looked at again soon. What fails holds up nothing else. */
function attempt(due: Due, record: Stored<any>, book: Book, around: OpenContext): boolean {
  const { db, log } = around
  const { id, revision } = record
  const stands = () => !!sql(db, 'select 1 from records where id = ? and revision = ?').get(id, revision)
  /** Not for a record that has changed since it was found: another service on the same file may have done it. */
  const inItsName = (step: (context: Context) => void) =>
    transact(db, () => stands() && (step(inNameOf(record.user_id, book, around)), true))
  try {
    try {
      return inItsName((context) => due.run(record, context))
    } catch (error) {
      const known = error instanceof Refusal
      if (!known) log(`What was due for ${id}: ${error instanceof Error ? error.stack : error}`)
      inItsName((context) => due.refused(record, context, known ? error.message : '服务异常'))
      return known
    }
  } catch (error) {
    log(`What was due for ${id} could not be noted: ${error}`)
    return false
  }
}
