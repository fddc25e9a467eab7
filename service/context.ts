import type { ModuleKey, Operation } from '../src/common/rights'
import type { Context, OpenContext } from './actions'
import { Book, type Request, company, refuse, sessions, user } from './books'
import { seenIn } from './seen'

const numbersIn = (request: Request) => new Set(JSON.stringify(request).match(/\d+/g)?.map(Number))

/** What actions find at hand of whoever acts in an account book. */
export function contextOf(
  { user, company: owner }: sessions.Person,
  id: number,
  around: OpenContext,
  request: Request = {},
): Context {
  const { db } = around
  const actor = { ...owner.actor, client: request.apptype, seen: seenIn(request), asked: numbersIn(request) }
  const rights = sessions.rightsIn(user, id)
  const may: Context['may'] = (right) => {
    const [module, operation] = right.split('.') as [ModuleKey, Operation]
    return rights[module]?.[operation] === 1
  }
  let settings: Context['settings'] | undefined
  return {
    ...around,
    user,
    company: new Book(db, owner.id, actor),
    book: new Book(db, id, actor, user.user_type === 1 ? undefined : user.scopes[id]),
    get settings() {
      return (settings ??= new Book(db, 0, actor).get(company, owner.id))
    },
    may,
    need: (right) => void (may(right) || refuse('暂无该权限')),
  }
}

/** The same for what a user has left to the service. When that user has gone, the administrator stands in. */
export function inNameOf(user_id: number, book: Book, around: OpenContext): Context {
  const { db, now } = around
  const administrator = () => new Book(db, book.company, book.actor).first(user, { user_type: 1 })!.id
  const person = sessions.personById(db, user_id, now) ?? sessions.personById(db, administrator(), now)!
  return contextOf(person, book.id, around)
}
