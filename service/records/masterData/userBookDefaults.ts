import { categoryStatuses } from '../../../src/shared/categoryTypes'
import { type Book, type Values, idOf, defineKind } from '../../core'
import { omitUnavailableReferences } from '../../core/references'
import { category } from './categories'

/** Defaults of a user for new records in one book. Defaults that apply in all books are stored in the user. */
export const userBookDefaults = defineKind(
  'usual',
  {
    income_category_id: idOf('category.incometype', { isWeak: true }),
    expenditure_category_id: idOf('category.expendituretype', { isWeak: true }),
    paytype_id: idOf('account', { isWeak: true }),
    sponsor_id: idOf(['category.sponsor', 'employee'], { isWeak: true }),
    project_id: idOf('project', { isWeak: true }),
  },
  // These references don't make it a record about the project or account.
  { dataset: false, category_id: false, paytype_id: false, sponsor_id: false, project_id: false },
)

type Defaults = Values<(typeof userBookDefaults)['shape']>

const findStoredDefaults = (book: Book, user_id: number) =>
  book.withHiddenRecords.first(userBookDefaults, { user_id })

/**
 * Returns the ids of a user's default categories, account, handler and project in a book.
 *
 * A default that was never set, or that isn't available any more, is 0. In these cases, the handler (`sponsor_id`) is the
 * book's first handler instead:
 * - The user has never saved defaults.
 * - His default handler isn't available any more.
 */
export function getUserBookDefaults(book: Book, user_id: number): Defaults {
  const stored = findStoredDefaults(book, user_id)
  const defaults = omitUnavailableReferences(
    book,
    userBookDefaults.shape,
    stored ?? userBookDefaults.defaults,
  )
  const hasChosenNoHandler = stored?.sponsor_id === 0
  if (defaults.sponsor_id || hasChosenNoHandler) return defaults
  const where = { category_type: 'sponsor', status: categoryStatuses.shown }
  const [firstHandler] = book.all(category, { where, order: 'id', limit: 1 })
  return { ...defaults, sponsor_id: firstHandler?.id ?? 0 }
}

/**
 * Returns a user's defaults in a book for the form in which he changes them. In contrast to `getUserBookDefaults`, it contains
 * those that don't apply at present, such as a locked project. The form saves all defaults together, so these would be lost
 * otherwise.
 */
export function getEditableBookDefaults(book: Book, user_id: number): Defaults {
  const defaults = getUserBookDefaults(book, user_id)
  const stored = findStoredDefaults(book, user_id)
  if (!stored) return defaults
  const exists = (id: number) =>
    book.withHiddenRecords.query('select 1 from records where id = @id and deleted = 0', { id }).length > 0
  for (const field of Object.keys(userBookDefaults.shape) as (keyof Defaults)[])
    if (exists(stored[field])) defaults[field] = stored[field]
  return defaults
}
