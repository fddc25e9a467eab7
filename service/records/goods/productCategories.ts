import { type Book, refuse } from '../../core'
import { type Category, category } from '../masterData/categories'

// Categories of products and services form trees with up to three levels.

/** Rights module by type of category. */
export const categoryModules = {
  producttype: 'producttype_category_list',
  servicetype: 'servicetype_category_list',
} as const
export type ProductCategoryType = keyof typeof categoryModules
/** Returns `type` if it is the category type of products or services. Refuses any other type. */
export const requireCategoryType = (type = ''): ProductCategoryType =>
  type in categoryModules ? (type as ProductCategoryType) : refuse('没有这种分类')

/** Returns all categories of products or services, in the order that users have given them. */
export const listCategories = (book: Book, category_type: ProductCategoryType) =>
  book.all(category, { where: { category_type }, order: 'sort_id' })
/** Returns the children of a category among `rows`. `parent_id` is the `branch_id` of the parent, or 0 for the top level. */
export const childCategories = (rows: Category[], parent_id: number) =>
  rows.filter((row) => row.parent_id === parent_id)

/**
 * Returns the ids of a category and all its subcategories, as a filter for products. Returns undefined, which matches every
 * product, if the id is empty or unknown.
 */
export function categorySubtreeIds(book: Book, id: string | number | undefined): number[] | undefined {
  const top = Number(id) > 0 && book.find(category, id)
  if (!top) return undefined
  const categories = listCategories(book, requireCategoryType(top.category_type))
  const subtreeIds = (node: Category): number[] => [
    node.id,
    ...childCategories(categories, node.branch_id).flatMap(subtreeIds),
  ]
  return subtreeIds(top)
}

/**
 * Returns a function that returns the path of a category by its id, such as 食品->饮料->茶. For an unknown id, the path is ''.
 * Create the function before a loop, because creating it loads all categories.
 */
export function categoryPathLookup(book: Book): (id: number) => string {
  const rows = (Object.keys(categoryModules) as ProductCategoryType[]).flatMap((type) =>
    listCategories(book, type),
  )
  const pathOf = (node?: Category): string[] =>
    node ? [...pathOf(rows.find(({ branch_id }) => branch_id === node.parent_id)), node.category_name] : []
  return (id) => pathOf(rows.find((row) => row.id === id)).join('->')
}

/**
 * Returns the default category of products or services, and creates it if the book has none. Products whose category was
 * deleted belong to the default category.
 */
export const findOrCreateDefaultCategory = (book: Book, category_type: ProductCategoryType): Category =>
  book.first(category, { category_type, is_sys: 1 }) ??
  book.save(category, {
    category_type,
    category_name: '默认分类',
    is_sys: 1,
  })
