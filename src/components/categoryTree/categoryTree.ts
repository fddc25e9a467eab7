import type { FilterOption } from '../filters/filterOptions'

export type ProductCategoryType = 'producttype' | 'servicetype'
/** Reads the type of categories from the query of a page. Anything but 'servicetype' is 'producttype'. */
export const parseCategoryType = (query?: string): ProductCategoryType =>
  query === 'servicetype' ? 'servicetype' : 'producttype'

/**
 * A category of products or services in a tree with up to three levels. Fields that this type doesn't name are sent back to
 * the service unchanged.
 */
export interface CategoryNode {
  /** Missing in a new category. */
  category_id?: number | string
  category_name: string
  sort_id: number | string
  is_delete: number | string
  /** 1: its children are shown. */
  is_select: number | string
  category_type?: ProductCategoryType
  child_data?: CategoryNode[]
  [field: string]: unknown
}

export const isNotDeleted = ({ is_delete }: CategoryNode) => Number(is_delete) === 0

/**
 * Expands a category in the tree, or collapses it if it is expanded. Collapses all other categories of the same level.
 * - `siblings`: all categories of this level, including `node`.
 * - `show`: true always expands the category, false always collapses it.
 */
export function toggleCategory(
  node: CategoryNode,
  siblings: CategoryNode[],
  { show = node.is_select !== 1 } = {},
) {
  for (const sibling of siblings) sibling.is_select = 0
  node.is_select = show ? 1 : 0
}

/**
 * Adds a category without a name at the top of a level (`siblings`), and returns it for editing. `isLowestLevel`: the
 * category can't have children.
 */
export function addCategory(
  siblings: CategoryNode[],
  type: ProductCategoryType,
  { isLowestLevel = false } = {},
): CategoryNode {
  const highestSortId = Math.max(0, ...siblings.map(({ sort_id }) => Math.trunc(Number(sort_id)) || 0))
  const node: CategoryNode = {
    category_name: '',
    sort_id: highestSortId + 1,
    is_select: 0, // collapsed
    is_delete: 0,
    category_type: type,
    ...(!isLowestLevel && { child_data: [] }),
  }
  siblings.unshift(node)
  return siblings[0]! // the reactive copy in the list
}

/** Marks a category and all categories below it as deleted. They stay in the tree until the tree is saved. */
export function markCategoryDeleted(node: CategoryNode) {
  node.is_delete = 1
  node.child_data?.forEach(markCategoryDeleted)
}

/** Returns the level (1 to 3) of the first category without a name, or 0 if all have one. Deleted categories are ignored. */
export function firstUnnamedLevel(nodes: CategoryNode[], level = 1): number {
  for (const node of nodes) {
    if (isNotDeleted(node) && !node.category_name) return level
    const childLevel = firstUnnamedLevel(node.child_data ?? [], level + 1)
    if (childLevel) return childLevel
  }
  return 0
}

/** Converts a category tree into the options of a filter menu. The first option (value -1) stands for all categories. */
export const toCategoryFilterOptions = (tree: CategoryNode[]): FilterOption[] => [
  { value: -1, label: '全部分类' },
  ...tree.map(toOption),
]
const toOption = ({ category_id, category_name, child_data }: CategoryNode): FilterOption => ({
  value: category_id!,
  label: category_name,
  ...(child_data?.length && { children: child_data.map(toOption) }),
})
