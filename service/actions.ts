import {
  type Book,
  type Db,
  type Kind,
  type RequestFields,
  type Right,
  type Shape,
  type StoredRecord,
  type User,
  isAdministrator,
} from './core'
import { requestRevocation, approveOrReject, decideRevocation, refuse, reopenApproval } from './core'
import type { company } from './core'

/** What every action gets, also without a session. */
export interface BaseContext {
  db: Db
  /** Such as '2026-03-15'. */
  today: string
  /** Such as '2026-03-15 09:00:00'. */
  now: string
  /** Prints a line in the service's terminal, such as an SMS code. */
  log: (line: string) => void
  /** The uploaded file of a multipart request, already stored. */
  file?: StoredFile
  /** Deletes stored files after the transaction of the action has been committed. */
  discardFiles?: (paths: string[]) => void
}

/** What an action of a signed-in user gets. */
export interface Context extends BaseContext {
  user: User
  /** Records of the selected account book that the user may see; `book.withHiddenRecords` contains all. */
  book: Book
  /** Records that all books of the company share: users, books, settings. */
  company: Book
  /** The company's own record, which contains its settings. */
  settings: StoredRecord<(typeof company)['shape']>
  hasRight: (right: Right) => boolean
  /** Refuses the action if the user lacks the right. */
  requireRight: (right: Right) => void
}

export interface StoredFile {
  /** Such as '/files/0a1b.pdf'. */
  path: string
  /** The name that the file had on the user's device. */
  name: string
}

/** No promise: an action runs in a synchronous transaction, so an async one doesn't compile. */
type ReplyFields = (object & { then?: never }) | void
type Handler<C, Reply extends ReplyFields = ReplyFields> = (fields: RequestFields, context: C) => Reply

/**
 * Answers a request: takes its fields and returns those of the reply. Each action runs in a separate transaction, which is
 * rolled back if the action throws.
 */
export interface Action<Reply extends ReplyFields = ReplyFields> extends Handler<Context, Reply> {
  /** Who may call the action. The service doesn't start if an action lacks this. */
  access: 'public' | 'signedIn' | 'right' | 'administrator'
}
/**
 * Actions of a service by name. A feature exports them as `export const FinanceService = { … } satisfies Actions`: the app
 * derives the types of its requests and replies from that constant.
 */
export type Actions = Record<string, Action>

/** Creates an action that needs no session. Its context has no user and no book. */
export const publicAction = <Reply extends ReplyFields>(run: Handler<BaseContext, Reply>): Action<Reply> =>
  Object.assign(run, { access: 'public' as const })

/**
 * Creates an action that all signed-in users may call. To users without any right, it must not return amounts or phone
 * numbers: `actions.test.ts` checks this.
 */
export const signedInAction = <Reply extends ReplyFields>(run: Handler<Context, Reply>): Action<Reply> =>
  Object.assign((...all: Parameters<typeof run>) => run(...all), { access: 'signedIn' as const })

type RequiredRight = Right | Right[] | ((fields: RequestFields, context: Context) => Right | Right[])

/**
 * Creates an action that only users with a certain right may call. `right` is one of:
 * - a right, such as 'income_list.edit'
 * - a list of rights, of which the user needs only one
 * - a function that returns the right or the list for a request
 */
export const actionWithRight = <Reply extends ReplyFields>(
  right: RequiredRight,
  run: Handler<Context, Reply>,
): Action<Reply> =>
  Object.assign(
    (fields: RequestFields, context: Context) => {
      const required = typeof right === 'function' ? right(fields, context) : right
      const [first, ...alternatives] = [required].flat()
      if (!alternatives.some((each) => context.hasRight(each))) context.requireRight(first!)
      return run(fields, context)
    },
    { access: 'right' as const },
  )

/**
 * Returns the right that a save needs, for `actionWithRight`: to edit if the request's field `idField` contains an id, else
 * to add.
 */
export const addOrEditRight =
  (module: ModuleName, idField: string) =>
  (fields: RequestFields): Right =>
    `${module}.${Number(fields[idField]) > 0 ? 'edit' : 'add'}`
type ModuleName = Right extends `${infer Module}.${string}` ? Module : never

/**
 * Returns whether the user may open a record. He has to see the record in his book, and one of these has to be true:
 * - He has created the record, or is one of its approvers.
 * - He has the right to view its module.
 * - He has `otherRight`, or without `otherRight` one of the kind's `alternativeViewRights`.
 */
export const canOpen = <S extends Shape>(
  { book, user, hasRight }: Context,
  kind: Kind<S>,
  record: StoredRecord<S>,
  otherRight?: Right,
): boolean => {
  const isVisible = !!book.find(kind, record.id, { includeDeleted: true })
  if (!isVisible) return false
  const { record: parent } = book.parentOrSelf(kind, record)
  if (book.isInvolved(record, user.id) || book.isInvolved(parent, user.id)) return true
  if (hasRight(`${book.moduleOf(kind, record)}.view` as Right)) return true
  const otherRights = otherRight ?? kind.alternativeViewRights?.(record, book) ?? []
  return [otherRights].flat().some(hasRight)
}

/**
 * Creates an action that shows one record, also from the recycle bin. `idField` is the request field with the record's id.
 * `run` gets the record and returns the reply. If a correction of the record awaits approval, the page shows this correction. Forms
 * that pay for the record send `in_effect` 1 to get the approved version. Users who may not open the record are refused.
 */
export const viewAction = <S extends Shape, Reply extends ReplyFields>(
  kind: Kind<S>,
  idField: string,
  run: (record: StoredRecord<S>, context: Context, fields: RequestFields) => Reply,
): Action<Reply> =>
  Object.assign(
    (fields: RequestFields, context: Context) => {
      const { book, requireRight } = context
      const withCorrection = fields.in_effect !== '1'
      const record = book.find(kind, fields[idField], { includeDeleted: true, withCorrection })
      if (!record || !canOpen(context, kind, record)) requireRight(`${book.moduleOf(kind, record)}.view`)
      return run(record ?? refuse('数据不存在或已被删除'), context, fields)
    },
    { access: 'right' as const },
  )

/**
 * Creates an action that only administrators of the company may call. `run` gets the request fields and the context, and
 * returns the reply.
 *
 *     DeleteUser: adminAction(({ id }, context) => { … })
 */
export const adminAction = <Reply extends ReplyFields>(run: Handler<Context, Reply>): Action<Reply> =>
  Object.assign(
    (fields: RequestFields, context: Context) => {
      if (!isAdministrator(context.user)) refuse('本账号暂无权限')
      return run(fields, context)
    },
    { access: 'administrator' as const },
  )

/** Names of the actions that `approvalActions` creates. An action without a name is left out. */
export interface ApprovalActionNames {
  audit?: string
  applyRevoke?: string
  auditRevoke?: string
  reopen?: string
  remove?: string
}

/** Makes the compiler reject keys that `ApprovalActionNames` lacks. */
export type ExactNames<N extends ApprovalActionNames> = N &
  Record<Exclude<keyof N, keyof ApprovalActionNames>, never>

/**
 * Creates the actions for the approval of records, under the names in `names`. An action without a name is left out.
 * `idField` is the request field with the record's id.
 * - `audit`: approves or rejects a record.
 * - `applyRevoke`: asks the approvers to revoke the approval.
 * - `auditRevoke`: accepts or rejects this request.
 * - `reopen`: resets an approved record to awaiting approval.
 * - `remove`: deletes a record.
 *
 *     approvalActions(dividend, 'bonusId', { audit: 'AuditBonus', remove: 'DeleteBonus' })
 */
export function approvalActions<const N extends ApprovalActionNames>(
  kind: Kind,
  idField: string,
  names: ExactNames<N>,
): Record<N[keyof N] & string, Action<void>> {
  const actions: Actions = {}
  const add = (name: string | undefined, action: Action) => void (name && (actions[name] = action))
  const rightTo =
    (operation: 'edit' | 'delete') =>
    (fields: RequestFields, { book }: Context): Right =>
      `${book.moduleOf(kind, book.find(kind, fields[idField], { includeDeleted: true }))}.${operation}`
  // Decisions need no right: the record determines who may make them.
  add(
    names.audit,
    signedInAction((fields, { book }) => void approveOrReject(book, kind, fields[idField], fields)),
  )
  add(
    names.applyRevoke,
    actionWithRight(rightTo('edit'), (fields, { book }) =>
      requestRevocation(book, kind, fields[idField], fields),
    ),
  )
  add(
    names.auditRevoke,
    signedInAction((fields, { book }) => void decideRevocation(book, kind, fields[idField], fields)),
  )
  add(
    names.reopen,
    signedInAction((fields, { book }) => void reopenApproval(book, kind, fields[idField])),
  )
  add(
    names.remove,
    actionWithRight(rightTo('delete'), (fields, { book }) => book.remove(kind, fields[idField])),
  )
  return actions as ReturnType<typeof approvalActions<N>>
}

/**
 * Combines several sets of actions into one set. For each request, `choose` returns the set that handles the request.
 * - `anySet`: any of the sets, since all need the same action names. The result has the `access` of these actions.
 *
 *     selectActions(loans, ({ loan_type }) => (loan_type === '2' ? pettyCash : loans))
 */
export const selectActions = <A extends Actions>(
  anySet: A,
  choose: (fields: RequestFields, context: Context) => A,
): A =>
  Object.fromEntries(
    Object.entries(anySet).map(([name, { access }]) => {
      const run: Handler<Context> = (fields, context) => choose(fields, context)[name]!(fields, context)
      return [name, Object.assign(run, { access })]
    }),
  ) as A
