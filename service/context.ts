import type { ModuleKey, Operation } from '../src/shared/rights'
import type { Context, OpenContext } from './actions'
import { Book, type Request, company, refuse, sessions, user } from './books'
import { seenIn } from './seen'

/** Every number in a request, in whatever way it may be read: also out of lists, joined ones or such as JSON. */
function numbersIn(request: Request): Set<number> {
  const found = new Set<number>()
  const look = (value: unknown): void => {
    const list = typeof value === 'string' && /^\s*[[{"]/.test(value) ? parsed(value) : value
    if (list && typeof list === 'object') return Object.values(list).forEach(look)
    const text = String(list)
    for (const each of [...text.split(/[^\w.+-]+/), ...(text.match(/\d+/g) ?? [])]) found.add(Number(each))
  }
  look(request)
  return found
}
function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** What actions find at hand of whoever acts in an account book. */
export function contextOf(
  { user, company: owner }: sessions.Person,
  id: number,
  around: OpenContext,
  request: Request = {},
): Context {
  const { db } = around
  const scope = user.user_type === 1 ? undefined : user.scopes[id]
  const actor = {
    ...owner.actor,
    client: request.apptype,
    seen: seenIn(request),
    ...(scope && { asked: numbersIn(request) }),
  }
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
    book: new Book(db, id, actor, scope),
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
