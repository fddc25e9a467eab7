import { type Book, type Values, idOf, kind } from '../../books'
import { category } from './categories'

/** What a user's new records in a book are filed under. What else they begin with goes with the user to every book. */
export const usual = kind(
  'usual',
  {
    income_category_id: idOf('category.incometype', { weak: true }),
    expenditure_category_id: idOf('category.expendituretype', { weak: true }),
    paytype_id: idOf('account', { weak: true }),
    sponsor_id: idOf(['category.sponsor', 'employee'], { weak: true }),
    project_id: idOf('project', { weak: true }),
  },
  // It is no record about them.
  { data: false, category_id: false, paytype_id: false, sponsor_id: false, project_id: false },
)

/** The same for whoever has chosen nothing yet: bills have to name a handler, and every book begins with one. */
export function usualOf(book: Book, user_id: number): Values<(typeof usual)['shape']> {
  const chosen = book.whole.first(usual, { user_id })
  if (chosen) return chosen
  const [handler] = book.all(category, { where: { category_type: 'sponsor' }, order: 'id', limit: 1 })
  return { ...usual.empty, sponsor_id: handler?.id ?? 0 }
}
