import { userTypes } from '../../../src/shared/users'
import type { Context } from '../../actions'
import {
  Book,
  type User,
  accountBook,
  logOperation,
  refuse,
  reassignPendingDecisions,
  user as users,
  isAdministrator,
} from '../../core'
import { companyUsers } from '../../core/approvals'

/** Returns the user who registered the company. `company` contains the records that all account books share. */
export const getFounder = (company: Book): User =>
  company.all(users, { where: { user_type: userTypes.administrator }, order: 'id', limit: 1 })[0]!

/**
 * Returns the user with this id, if the signed-in user may manage this user. The administrator can manage all users, other
 * users only themselves. Otherwise, and for an unknown id, throws a refusal.
 */
export function getManageableUser({ company, user }: Context, id: string | undefined): User {
  if (!isAdministrator(user) && Number(id) !== user.id) refuse('本账号暂无权限')
  return company.get(users, id)
}

/** Returns the real name of a user, or his login name if the real name is empty. */
export const displayName = ({ real_name, user_name }: Pick<User, 'real_name' | 'user_name'>) =>
  real_name || user_name

/** Returns the login name and the real name in brackets, such as "zhouhe(周禾)", as lists of approvers show it. */
export const userLabel = ({ real_name, user_name }: Pick<User, 'real_name' | 'user_name'>) =>
  real_name ? `${user_name}(${real_name})` : user_name

/**
 * Adds an entry to the operation log: `action` says what was changed, and the login name of the user with this id is added.
 * Don't put new values such as passwords into it.
 */
export const logUserChange = (company: Book, id: number, action: string) =>
  logOperation(company, action, company.get(users, id).user_name)

/** Returns all account books of the company, opened for the signed-in user. */
export const getAccountBooks = ({ company }: Pick<Context, 'company'>) =>
  company.all(accountBook, { order: 'id' }).map(({ id }) => new Book(company.db, id, company.actor))

/**
 * Runs `change` and returns its result. Use it for every change of users, roles or rights. If the change gives or takes away
 * access to an account book, the book's pending approvals are reassigned.
 */
export function changeAccessAndReassignApprovals<T>(context: Pick<Context, 'company'>, change: () => T): T {
  const userIdsWithAccess = (book: Book) =>
    companyUsers(book)!
      .filter(({ opens }) => opens)
      .map(({ id }) => id)
      .join()
  const before = getAccountBooks(context).map((book) => ({ book, userIds: userIdsWithAccess(book) }))
  const result = change()
  for (const { book, userIds } of before)
    if (userIdsWithAccess(book) !== userIds) reassignPendingDecisions(book)
  return result
}

/** Returns the name of the user who created a record, even if that user was deleted. Returns '' if there is no such user. */
export function creatorName(company: Book, { user_id }: { user_id: number }): string {
  const creator = company.find(users, user_id, { includeDeleted: true })
  return creator ? displayName(creator) : ''
}
