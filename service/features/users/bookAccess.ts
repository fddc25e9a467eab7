import { type Book, type User, accountBook, parseList, refuse } from '../../core'

/**
 * Gives a sub-account or a role access to the checked books, and takes away the others. Returns its changed fields. Rights in
 * books that are taken away are kept, and apply again if the book is given back.
 * - `book_list`: all books as the form sends them. Refused if none is checked.
 */
export function changeAccessibleBooks(
  company: Book,
  { rights, former_rights }: Pick<User, 'rights' | 'former_rights'>,
  book_list = '',
): Pick<User, 'rights' | 'former_rights'> {
  const checkedIds = parseList(book_list, 'book_list')
    .filter(({ is_checked }) => Number(is_checked) === 1)
    .map(({ book_id }) => company.get(accountBook, book_id).id)
  if (!checkedIds.length) refuse('最少请选择一个账本')
  const knownRights = { ...former_rights, ...rights }
  const otherIds = Object.keys(knownRights)
    .map(Number)
    .filter((id) => !checkedIds.includes(id))
  const rightsIn = (ids: number[]) => Object.fromEntries(ids.map((id) => [id, knownRights[id] ?? {}]))
  return { rights: rightsIn(checkedIds), former_rights: rightsIn(otherIds) }
}
