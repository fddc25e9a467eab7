import { rightsModes } from '../../../src/shared/users'
import {
  type Actions,
  type Context,
  adminAction,
  signedInAction,
  actionWithRight,
  publicAction,
} from '../../actions'
import {
  Book,
  accountBook,
  countPendingDecisions,
  eraseBook,
  refuse,
  role,
  sessions,
  user as users,
  isAdministrator,
} from '../../core'
import { createBook } from '../../records/goods/newBook'

/** Account books of a company. */
export const UserService = {
  /** Doesn't need an existing book, so that users can choose another one after theirs was deleted. */
  GetBookList: publicAction(({ userId, encryptKey }, { db, now }) => {
    const person = sessions.authenticate(db, userId, encryptKey, now)
    const books = sessions.accessibleBooks(person)
    return {
      BookList: books.map(({ id, book_name }) => ({
        book_id: id,
        book_name,
        /** How many records wait for the user's decision. Messages about them are only in their own book. */
        todo_count: countPendingDecisions(new Book(db, id, person.company.actor), person.user.id),
      })),
      RecordCount: books.length,
    }
  }),

  GetBookInfo: signedInAction((_, { company, book }) => ({
    BookInfo: { ...company.get(accountBook, book.id), book_id: book.id },
  })),

  /** Creates a book if there is no `book_id`. Missing fields keep their values. */
  SaveBook: actionWithRight('book_list.add', (fields, context) => {
    const { company, user } = context
    const { book_id, book_name = '', remark, ...switches } = fields
    if (Number(book_id) > 0) {
      if (!isAdministrator(user)) refuse('本账号暂无权限')
      company.save(accountBook, { book_name: fields.book_name, remark, ...switches }, book_id)
    } else grantRightsToCreator(context, createBook(company, book_name, remark).id)
  }),

  DeleteBook: adminAction((_, context) => removeBook(context)),
} satisfies Actions

/** Gives the user who has created a book the same rights there as in the current book. Administrators need none. */
function grantRightsToCreator({ company, settings, book, user }: Context, newBookId: number): void {
  if (isAdministrator(user)) return
  const hasRoleRights = settings.user_manage_mode !== rightsModes.perUser
  const rights = { ...user.rights, [newBookId]: user.rights[book.id]! }
  if (hasRoleRights) company.patch(role, user.role_id, { rights })
  else company.patch(users, user.id, { rights })
}

/**
 * Deletes the current account book (`context.book`) with all its data and files. Users and roles lose their rights to the
 * book. Refuses to delete the company's only book.
 */
export function removeBook({ company, book, discardFiles }: Context): void {
  if (company.totals(accountBook, {}).count < 2) refuse('至少要保留一个账本')
  const { id: bookId } = book
  const files = eraseBook(book)
  discardFiles?.(files)
  // Otherwise, lists would still count the deleted book for a user or role.
  const withoutBook = <T>(valuesByBookId: Record<number, T>): Record<number, T> =>
    Object.fromEntries(Object.entries(valuesByBookId).filter(([id]) => Number(id) !== bookId))
  for (const user of company.all(users))
    if (user.rights[bookId] || user.scopes[bookId])
      company.patch(users, user.id, { rights: withoutBook(user.rights), scopes: withoutBook(user.scopes) })
  for (const record of company.all(role))
    if (record.rights[bookId]) company.patch(role, record.id, { rights: withoutBook(record.rights) })
  company.remove(accountBook, bookId)
}
