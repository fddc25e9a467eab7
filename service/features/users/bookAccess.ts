import { type Book, type Rights, accountBook, parseList, refuse } from '../../core'

/**
 * Returns the rights of a sub-account or a role in the checked books, by the ids of the books.
 * - `rights`: the rights before the change.
 * - `book_list`: all books as the form sends them. Refused if none is checked.
 */
export function selectBooks(
  company: Book,
  rights: Record<number, Rights>,
  book_list = '',
): Record<number, Rights> {
  const checkedIds = parseList(book_list, 'book_list')
    .filter(({ is_checked }) => Number(is_checked) === 1)
    .map(({ book_id }) => company.get(accountBook, book_id).id)
  if (!checkedIds.length) refuse('最少请选择一个账本')
  return Object.fromEntries(checkedIds.map((id) => [id, rights[id] ?? {}]))
}
