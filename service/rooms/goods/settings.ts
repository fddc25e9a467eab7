import { type Actions, administrator } from '../../actions'
import { accountBook, Book, company } from '../../books'

// Settings are shared by several pages, and each sends its own: what a request lacks stays as it was.

export const UserService = {
  SaveCompanyInfo: administrator((fields, { db, settings, book }) => {
    new Book(db, 0, book.actor).save(company, fields, settings.id)
  }),
  SaveBook: administrator(({ book_id, ...fields }, { company }) => {
    company.save(accountBook, fields, company.get(accountBook, book_id).id)
  }),
} satisfies Actions
