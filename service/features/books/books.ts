import {
  type Actions,
  type Context,
  adminAction,
  signedInAction,
  actionWithRight,
  publicAction,
} from '../../actions'
import { accountBook, eraseBook, refuse, role, sessions, user as users } from '../../core'
import { createBook } from '../../records/goods/newBook'

/** The account books of a company. */
export const UserService = {
  /** Also for whoever works in a book that has gone: from here they choose another one. */
  GetBookList: publicAction(({ userId, encryptKey }, { db, now }) => {
    const books = sessions.accessibleBooks(sessions.authenticate(db, userId, encryptKey, now))
    return {
      BookList: books.map(({ id, book_name }) => ({ book_id: id, book_name })),
      RecordCount: books.length,
    }
  }),

  GetBookInfo: signedInAction((_, { company, book }) => ({
    BookInfo: { ...company.get(accountBook, book.id), book_id: book.id },
  })),

  /** Absent fields stay as they were. Without a `book_id` it is a new book. */
  SaveBook: actionWithRight('book_list.add', (fields, context) => {
    const { company, user } = context
    const { book_id, book_name = '', remark, ...switches } = fields
    if (Number(book_id) > 0) {
      if (user.user_type !== 1) refuse('本账号暂无权限')
      company.save(accountBook, { book_name: fields.book_name, remark, ...switches }, book_id)
    } else shareRights(context, createBook(company, book_name, remark).id)
  }),

  DeleteBook: adminAction((_, context) => removeBook(context)),
} satisfies Actions

/** Whoever adds a book works there with the rights that they have in the one before. */
function shareRights({ company, settings, book, user }: Context, added: number): void {
  if (user.user_type === 1) return
  const byRole = settings.user_manage_mode !== 1
  const rights = { ...user.rights, [added]: user.rights[book.id]! }
  if (byRole) company.patch(role, user.role_id, { rights })
  else company.patch(users, user.id, { rights })
}

/** Deletes the book that the request names, with all that it holds. */
export function removeBook({ company, book, discardFiles }: Context): void {
  if (company.totals(accountBook, {}).count < 2) refuse('至少要保留一个账本')
  const { id } = book
  const files = eraseBook(book)
  discardFiles?.(files)
  // Lists count the books of an account, and of a role.
  const without = <T>(all: Record<number, T>) =>
    Object.fromEntries(Object.entries(all).filter(([each]) => Number(each) !== id)) as Record<number, T>
  for (const each of company.all(users))
    if (each.rights[id] || each.scopes[id])
      company.patch(users, each.id, { rights: without(each.rights), scopes: without(each.scopes) })
  for (const each of company.all(role))
    if (each.rights[id]) company.patch(role, each.id, { rights: without(each.rights) })
  company.remove(accountBook, id)
}
