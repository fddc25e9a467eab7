import { Book } from '../../service/core'
import { employee } from '../../service/records/masterData/staff'
import { type App, today } from '../app'

/** Opens the book of the test company, to create records that only the staff app can create. */
export async function bookOf(app: App, now = `${today} 07:00:00`) {
  const { userId, book_id } = await app.session()
  const book = new Book(app.db, book_id, { user: { id: userId, name: '' }, now })
  const idOf = (real_name: string) => book.first(employee, { real_name })!.id
  return { book, idOf }
}
