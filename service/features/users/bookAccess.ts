import { type Book, type Role, accountBook, parseList, refuse } from '../../core'

type RightsByBook = Pick<Role, 'rights' | 'former_rights'>

/** Returns the rights of a sub-account or a role by the ids of the books, also in books that were taken away. */
export const allRightsByBook = ({ rights, former_rights }: RightsByBook) => ({ ...former_rights, ...rights })

/**
 * Returns the changed fields of a sub-account or a role that gets access to the checked books only.
 * - `book_list`: all books as the form sends them. Refused if none is checked.
 */
export function selectBooks(company: Book, before: RightsByBook, book_list = ''): RightsByBook {
  const checkedIds = parseList(book_list, 'book_list')
    .filter(({ is_checked }) => Number(is_checked) === 1)
    .map(({ book_id }) => company.get(accountBook, book_id).id)
  if (!checkedIds.length) refuse('最少请选择一个账本')
  const former_rights = allRightsByBook(before)
  return { rights: Object.fromEntries(checkedIds.map((id) => [id, former_rights[id] ?? {}])), former_rights }
}
