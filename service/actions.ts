import type { ModuleKey, Operation } from '../src/common/settings'
import type { Book, Db, Request, User } from './books'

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
  /** The records of the selected account book. */
  book: Book
  /** The records that the company's books share: users, books, settings. */
  company: Book
  may: (module: ModuleKey, operation: Operation) => boolean
  /** Refuses the action when the right is missing. */
  need: (module: ModuleKey, operation: Operation) => void
}

export interface StoredFile {
  path: string
  name: string
}

/** From the request's fields to the reply's. It runs in one transaction: whole, or not at all. */
export interface Action {
  (fields: Request, context: Context): object | void
  open?: true
}
/** A service's actions by name, as a room exports them: `export const FinanceService: Actions = { … }`. */
export type Actions = Record<string, Action>

/** An action that needs no session, and finds none. */
export const open = (action: (fields: Request, context: OpenContext) => object | void): Action =>
  Object.assign(action, { open: true as const })
