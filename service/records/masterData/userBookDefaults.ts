import { type Book, type Values, idOf, defineKind } from '../../core'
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

/**
 * Returns the ids of a user's default categories, account, handler and project in a book.
 *
 * A default that was never set or was deleted is 0. In these cases, the handler (`sponsor_id`) is the book's first handler
 * instead:
 * - The user has never saved defaults.
 * - His default handler was deleted.
 */
export function getUserBookDefaults(book: Book, user_id: number): Values<(typeof userBookDefaults)['shape']> {
  const stored = book.withHiddenRecords.first(userBookDefaults, { user_id })
  const firstHandler = () =>
    book.all(category, { where: { category_type: 'sponsor' }, order: 'id', limit: 1 })[0]?.id ?? 0
  if (!stored)
    return { ...userBookDefaults.defaults, sponsor_id: firstHandler(), ...findOldDefaults(book, user_id) }
  const fields = Object.keys(userBookDefaults.shape) as (keyof typeof userBookDefaults.shape)[]
  const existing = book.withHiddenRecords.query<{ id: number }>(
    'select id from records where id in (select value from json_each(@ids)) and deleted = 0',
    { ids: JSON.stringify(fields.map((field) => stored[field])) },
  )
  const exists = (id: number) => existing.some((record) => record.id === id)
  const defaults = { ...stored }
  for (const field of fields) if (!exists(stored[field])) defaults[field] = 0
  const isHandlerDeleted = !!stored.sponsor_id && !defaults.sponsor_id
  return isHandlerDeleted ? { ...defaults, sponsor_id: firstHandler() } : defaults
}

/** Older versions stored these defaults in the user. They still apply in the book that contains the records. */
function findOldDefaults(book: Book, user_id: number): Partial<Values<(typeof userBookDefaults)['shape']>> {
  const rows = book.withHiddenRecords.query<{ key: keyof typeof userBookDefaults.shape; value: number }>(
    `select key, value from records account, json_each(account.fields)
     where account.id = @user_id and kind = 'user' and key in (select value from json_each(@fields))
       and exists (select 1 from records where id = json_each.value and book = @book and deleted = 0)`,
    { user_id, fields: JSON.stringify(Object.keys(userBookDefaults.shape)) },
  )
  return Object.fromEntries(rows.map(({ key, value }) => [key, Number(value)]))
}
