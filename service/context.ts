import type { ModuleKey, Operation } from '../src/shared/rights'
import { userTypes } from '../src/shared/users'
import type { BaseContext, Context } from './actions'
import {
  Book,
  companiesBookId,
  type RequestFields,
  company,
  refuse,
  sessions,
  user,
  isAdministrator,
} from './core'
import { readSeenRevisions } from './optimisticLocking'

/** Returns all numbers in a request, also those in JSON and in lists such as '12,13'. They include every id that it contains. */
function collectNumbers(request: RequestFields): Set<number> {
  const numbers = new Set<number>()
  const collect = (value: unknown): void => {
    const parsed = typeof value === 'string' && /^\s*[[{"]/.test(value) ? parseIfJson(value) : value
    if (parsed && typeof parsed === 'object') return Object.values(parsed).forEach(collect)
    const text = String(parsed)
    for (const each of [...text.split(/[^\w.+-]+/), ...(text.match(/\d+/g) ?? [])]) numbers.add(Number(each))
  }
  collect(request)
  return numbers
}
function parseIfJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/**
 * Creates the context for the actions of a signed-in user. Its `book` contains only the records that he may see. With a
 * `request`, the book refuses to change records that have changed since the user's page was loaded.
 */
export function createContext(
  { user, company: owner }: sessions.Person,
  bookId: number,
  base: BaseContext,
  request: RequestFields = {},
): Context {
  const { db } = base
  const scope = isAdministrator(user) ? undefined : user.scopes[bookId]
  const actor = {
    ...owner.actor,
    client: request.apptype,
    seenRevisions: readSeenRevisions(request),
    ...(scope && { requestNumbers: collectNumbers(request) }),
  }
  const rights = sessions.rightsInBook(user, bookId)
  const hasRight: Context['hasRight'] = (right) => {
    const [module, operation] = right.split('.') as [ModuleKey, Operation]
    return rights[module]?.[operation] === 1
  }
  let settings: Context['settings'] | undefined
  return {
    ...base,
    user,
    company: new Book(db, owner.id, actor),
    book: new Book(db, bookId, actor, scope),
    get settings() {
      return (settings ??= new Book(db, companiesBookId, actor).get(company, owner.id))
    },
    hasRight,
    requireRight: (right) => void (hasRight(right) || refuse('暂无该权限')),
  }
}

/**
 * Creates the context for an action that the service itself runs for a user, such as a scheduled job. If the user has been
 * deleted, the company's administrator takes his place.
 */
export function createContextForUser(user_id: number, book: Book, base: BaseContext): Context {
  const { db, now } = base
  const findAdministrator = () => {
    const company = new Book(db, book.companyId, book.actor)
    return sessions.personById(db, company.first(user, { user_type: userTypes.administrator })!.id, now)!
  }
  return createContext(sessions.personById(db, user_id, now) ?? findAdministrator(), book.id, base)
}
