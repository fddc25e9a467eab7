import type { Book, Db, Kind, Request, Right, Shape, Stored, User } from './books'
import { applyRevoke, audit, auditRevoke, refuse, reopen } from './books'
import type { company } from './books'

/** What every action finds at hand. */
export interface OpenContext {
  db: Db
  /** '2026-03-15', and the same with the time of day. */
  today: string
  now: string
  /** Tells the person at the service's console, such as an SMS code. */
  log: (line: string) => void
  /** The file of a multipart request, already stored under this path. */
  file?: StoredFile
  /** Deletes stored files once the action has been committed. */
  discard?: (paths: string[]) => void
}

export interface Context extends OpenContext {
  user: User
  /** The records of the selected account book, as its user may see them; `book.whole` holds all. */
  book: Book
  /** The records that the company's books share: users, books, settings. */
  company: Book
  /** The company's own record, with the settings of its trade. */
  settings: Stored<(typeof company)['shape']>
  may: (right: Right) => boolean
  /** Refuses the action when the right is missing. */
  need: (right: Right) => void
}

export interface StoredFile {
  path: string
  name: string
}

type Told = object | void
type Run<C, Reply extends Told = Told> = (fields: Request, context: C) => Reply

/** From the request's fields to the reply's. It runs in one transaction: whole, or not at all. */
export interface Action<Reply extends Told = Told> extends Run<Context, Reply> {
  /** Whose it is. An action that doesn't say so is none. */
  for: 'nobody' | 'everybody' | 'some' | 'administrator'
}
/**
 * A service's actions by name, as a room exports them: `export const FinanceService = { … } satisfies Actions`. The app
 * knows them, and what each replies, from there.
 */
export type Actions = Record<string, Action>

/** An action that needs no session, and finds none. */
export const open = <Reply extends Told>(run: Run<OpenContext, Reply>): Action<Reply> =>
  Object.assign(run, { for: 'nobody' as const })

/** An action of whoever is signed in: it tells names, never what somebody has or owes. */
export const everybody = <Reply extends Told>(run: Run<Context, Reply>): Action<Reply> =>
  Object.assign((...all: Parameters<typeof run>) => run(...all), { for: 'everybody' as const })

type Asked = Right | Right[] | ((fields: Request, context: Context) => Right | Right[])

/** An action that needs a right, or one of several; which one may follow from the request. */
export const needs = <Reply extends Told>(right: Asked, run: Run<Context, Reply>): Action<Reply> =>
  Object.assign(
    (fields: Request, context: Context) => {
      const asked = typeof right === 'function' ? right(fields, context) : right
      const [first, ...others] = [asked].flat()
      if (!others.some((other) => context.may(other))) context.need(first!)
      return run(fields, context)
    },
    { for: 'some' as const },
  )

/** The right to save: to add a record, or to edit the one whose id the request names. */
export const saving =
  (module: Modules, id: string) =>
  (fields: Request): Right =>
    `${module}.${Number(fields[id]) > 0 ? 'edit' : 'add'}`
type Modules = Right extends `${infer Module}.${string}` ? Module : never

/**
 * Whether a user may open a record: he sees it, and has the right of its module or another one that opens it, or has made
 * it or has to decide on it. Beside a record its page names only such others.
 */
export const opens = <S extends Shape>(
  { book, user, may }: Context,
  kind: Kind<S>,
  record: Stored<S>,
  other?: Right,
): boolean =>
  !!book.find(kind, record.id, true) &&
  ([record, book.ruling(kind, record).record].some((each) => book.concerns(each, user.id)) ||
    may(`${book.moduleOf(kind, record)}.view` as Right) ||
    [other ?? kind.alsoOpenedBy?.(record, book) ?? []].flat().some(may))

/** An action on one record that the user may open. It may lie in the recycle bin. */
export const viewing = <S extends Shape, Reply extends Told>(
  kind: Kind<S>,
  id: string,
  run: (record: Stored<S>, context: Context, fields: Request) => Reply,
): Action<Reply> =>
  Object.assign(
    (fields: Request, context: Context) => {
      const { book, need } = context
      const record = book.find(kind, fields[id], true)
      if (!record || !opens(context, kind, record)) need(`${book.moduleOf(kind, record)}.view`)
      return run(record ?? refuse('数据不存在或已被删除'), context, fields)
    },
    { for: 'some' as const },
  )

/** An action of the company's administrators. */
export const administrator = <Reply extends Told>(run: Run<Context, Reply>): Action<Reply> =>
  Object.assign(
    (fields: Request, context: Context) => {
      if (context.user.user_type !== 1) refuse('本账号暂无权限')
      return run(fields, context)
    },
    { for: 'administrator' as const },
  )

/** The names of the usual actions on one kind of record. */
export interface Names {
  audit?: string
  applyRevoke?: string
  auditRevoke?: string
  reopen?: string
  remove?: string
}

/** Some of these names, and none that nobody asks for. */
export type Known<N extends Names> = N & Record<Exclude<keyof N, keyof Names>, never>

/** The actions by which records of a kind are approved, taken back and deleted. */
export function decisions<const N extends Names>(
  kind: Kind,
  id: string,
  names: Known<N>,
): Record<N[keyof N] & string, Action<void>> {
  const actions: Actions = {}
  const add = (name: string | undefined, action: Action) => void (name && (actions[name] = action))
  const right =
    (operation: 'edit' | 'delete') =>
    (fields: Request, { book }: Context): Right =>
      `${book.moduleOf(kind, book.find(kind, fields[id], true))}.${operation}`
  // Who may decide is up to the record.
  add(
    names.audit,
    everybody((fields, { book }) => void audit(book, kind, fields[id], fields)),
  )
  add(
    names.applyRevoke,
    needs(right('edit'), (fields, { book }) => applyRevoke(book, kind, fields[id], fields)),
  )
  add(
    names.auditRevoke,
    everybody((fields, { book }) => void auditRevoke(book, kind, fields[id], fields)),
  )
  add(
    names.reopen,
    everybody((fields, { book }) => void reopen(book, kind, fields[id])),
  )
  add(
    names.remove,
    needs(right('delete'), (fields, { book }) => book.remove(kind, fields[id])),
  )
  return actions as ReturnType<typeof decisions<N>>
}

/** Actions of which each request has its own: it chooses among sets that have the same names. */
export const chosen = <A extends Actions>(usual: A, choose: (fields: Request, context: Context) => A): A =>
  Object.fromEntries(
    Object.entries(usual).map(([name, { for: whose }]) => {
      const run: Run<Context> = (fields, context) => choose(fields, context)[name]!(fields, context)
      return [name, Object.assign(run, { for: whose })]
    }),
  ) as A
