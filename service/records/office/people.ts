import type { Context } from '../../actions'
import {
  Book,
  type User,
  accountBook,
  logOperation,
  refuse,
  reassignPendingDecisions,
  user as users,
} from '../../core'
import { companyUsers } from '../../core/approvals'

// Who may do what to which account of a company.

/** The account that founded the company: it stays as it is. */
export const founderOf = (company: Book): User =>
  company.all(users, { where: { user_type: 1 }, order: 'id', limit: 1 })[0]!

/** An account that the acting user may see and change: any for the administrator, else the own one. */
export function accountFor({ company, user }: Context, id: string | undefined): User {
  if (user.user_type !== 1 && Number(id) !== user.id) refuse('本账号暂无权限')
  return company.get(users, id)
}

export const nameOf = ({ real_name, user_name }: Pick<User, 'real_name' | 'user_name'>) =>
  real_name || user_name

/** The login name, with the person's own behind it: what lists of approvers show. */
export const labelOf = ({ real_name, user_name }: Pick<User, 'real_name' | 'user_name'>) =>
  real_name ? `${user_name}(${real_name})` : user_name

/** Whose account was changed, and how; never to what. */
export const tellLog = (company: Book, id: number, action: string) =>
  logOperation(company, action, company.get(users, id).user_name)

/** The company's account books, as their accounts use them. */
export const booksOf = ({ company }: Pick<Context, 'company'>) =>
  company.all(accountBook, { order: 'id' }).map(({ id }) => new Book(company.db, id, company.actor))

/**
 * Takes a step that changes what people may do, whichever way. Where others open a book since, what waits there waits for
 * those who can decide now.
 */
export function changeAccess<T>(context: Pick<Context, 'company'>, step: () => T): T {
  const openedBy = (book: Book) =>
    companyUsers(book)!
      .filter(({ opens }) => opens)
      .map(({ id }) => id)
      .join()
  const before = booksOf(context).map((book) => ({ book, people: openedBy(book) }))
  const done = step()
  for (const { book, people } of before) if (openedBy(book) !== people) reassignPendingDecisions(book)
  return done
}

/** Who has made a record, also when the account has gone since. */
export function makerOf(company: Book, { user_id }: { user_id: number }): string {
  const maker = company.find(users, user_id, true)
  return maker ? nameOf(maker) : ''
}
