import { type Book, type Values, idOf, defineKind } from '../../core'
import { category } from './categories'

/** What a user's new records in a book are filed under. What else they begin with goes with the user to every book. */
export const usual = defineKind(
  'usual',
  {
    income_category_id: idOf('category.incometype', { isWeak: true }),
    expenditure_category_id: idOf('category.expendituretype', { isWeak: true }),
    paytype_id: idOf('account', { isWeak: true }),
    sponsor_id: idOf(['category.sponsor', 'employee'], { isWeak: true }),
    project_id: idOf('project', { isWeak: true }),
  },
  // It is no record about them.
  { dataset: false, category_id: false, paytype_id: false, sponsor_id: false, project_id: false },
)

/**
 * The same for whoever has chosen nothing yet: bills have to name a handler, and every book begins with one. What was
 * deleted since is chosen no more, and the book's own handler takes the place of such a one.
 */
export function usualOf(book: Book, user_id: number): Values<(typeof usual)['shape']> {
  const chosen = book.unrestricted.first(usual, { user_id })
  const handler = () =>
    book.all(category, { where: { category_type: 'sponsor' }, order: 'id', limit: 1 })[0]?.id ?? 0
  if (!chosen) return { ...usual.defaults, sponsor_id: handler(), ...chosenBefore(book, user_id) }
  const fields = Object.keys(usual.shape) as (keyof typeof usual.shape)[]
  const there = book.unrestricted.query<{ id: number }>(
    'select id from records where id in (select value from json_each(@ids)) and deleted = 0',
    { ids: JSON.stringify(fields.map((field) => chosen[field])) },
  )
  const stands = (each: number) => there.some(({ id }) => id === each)
  const left = { ...chosen }
  for (const field of fields) if (!stands(chosen[field])) left[field] = 0
  return { ...left, sponsor_id: left.sponsor_id || (chosen.sponsor_id && handler()) }
}

/** What users had chosen when that still stood in their accounts holds on in the book that it names. */
function chosenBefore(book: Book, user_id: number): Partial<Values<(typeof usual)['shape']>> {
  const rows = book.unrestricted.query<{ key: keyof typeof usual.shape; value: number }>(
    `select key, value from records account, json_each(account.fields)
     where account.id = @user_id and kind = 'user' and key in (select value from json_each(@fields))
       and exists (select 1 from records where id = json_each.value and book = @book and deleted = 0)`,
    { user_id, fields: JSON.stringify(Object.keys(usual.shape)) },
  )
  return Object.fromEntries(rows.map(({ key, value }) => [key, Number(value)]))
}
