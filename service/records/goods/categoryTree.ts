import { type Book, refuse } from '../../core'
import { type Category, category } from '../basics/categories'

// Products and services are filed on up to three levels.

export const modules = {
  producttype: 'producttype_category_list',
  servicetype: 'servicetype_category_list',
} as const
export type TreeType = keyof typeof modules
export const typeOf = (type = ''): TreeType => (type in modules ? (type as TreeType) : refuse('没有这种分类'))

export const all = (book: Book, category_type: TreeType) =>
  book.all(category, { where: { category_type }, order: 'sort_id' })
export const below = (rows: Category[], parent_id: number) =>
  rows.filter((each) => each.parent_id === parent_id)

/** A category with all that lie below it, for lists that are filtered by it. */
export function withBelow(book: Book, id: string | number | undefined): number[] | undefined {
  const top = Number(id) > 0 && book.find(category, id)
  if (!top) return
  const rows = all(book, typeOf(top.category_type))
  const ids = (each: Category): number[] => [each.id, ...below(rows, each.branch_id).flatMap(ids)]
  return ids(top)
}

/** The names from the first level down to a category: 食品->饮料->茶. */
export function pathsOf(book: Book): (id: number) => string {
  const rows = (Object.keys(modules) as TreeType[]).flatMap((type) => all(book, type))
  const pathOf = (each?: Category): string[] =>
    each ? [...pathOf(rows.find(({ branch_id }) => branch_id === each.parent_id)), each.category_name] : []
  return (id) => pathOf(rows.find((each) => each.id === id)).join('->')
}

/** Where products are filed whose category was deleted. Every book has it; nobody can change it. */
export const defaultCategory = (book: Book, category_type: TreeType): Category =>
  book.first(category, { category_type, is_sys: 1 }) ??
  book.save(category, {
    category_type,
    category_name: '默认分类',
    is_sys: 1,
  })
