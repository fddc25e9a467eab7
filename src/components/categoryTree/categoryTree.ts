import type { FilterOption } from '../filters/levels'

export type TreeType = 'producttype' | 'servicetype'
export const treeTypeOf = (query?: string): TreeType =>
  query === 'servicetype' ? 'servicetype' : 'producttype'

/** A category of products or services, on one of three levels. Whatever else a service sends of it stays. */
export interface CategoryNode {
  /** None while it is new. */
  category_id?: number | string
  category_name: string
  sort_id: number | string
  is_delete: number | string
  /** 1: what lies below it shows. */
  is_select: number | string
  category_type?: TreeType
  child_data?: CategoryNode[]
  [field: string]: unknown
}

export const isLive = ({ is_delete }: CategoryNode) => Number(is_delete) === 0

/** Shows what lies below one row, or hides it again; its neighbours close. */
export function toggle(node: CategoryNode, level: CategoryNode[], open = node.is_select !== 1) {
  for (const each of level) each.is_select = 0
  node.is_select = open ? 1 : 0
}

/** A new category in front of its level, with the next number. */
export function addTo(level: CategoryNode[], type: TreeType, last = false): CategoryNode {
  const highest = Math.max(0, ...level.map(({ sort_id }) => Math.trunc(Number(sort_id)) || 0))
  const node: CategoryNode = {
    category_name: '',
    sort_id: highest + 1,
    is_select: 0,
    is_delete: 0,
    category_type: type,
    ...(!last && { child_data: [] }),
  }
  level.unshift(node)
  return level[0]! // as its list holds it
}

/** A deleted category takes along all that lies below it; both stay in the tree until it is saved. */
export function markDeleted(node: CategoryNode) {
  node.is_delete = 1
  node.child_data?.forEach(markDeleted)
}

/** The level, from 1, of the first category without a name; 0 when all have one. */
export function unnamedLevel(nodes: CategoryNode[], level = 1): number {
  for (const node of nodes) {
    if (isLive(node) && !node.category_name) return level
    const below = unnamedLevel(node.child_data ?? [], level + 1)
    if (below) return below
  }
  return 0
}

/** The tree as the levels of a filter menu. Its first option asks for nothing. */
export const categoryOptions = (tree: CategoryNode[]): FilterOption[] => [
  { value: -1, label: '全部分类' },
  ...tree.map(toOption),
]
const toOption = ({ category_id, category_name, child_data }: CategoryNode): FilterOption => ({
  value: category_id!,
  label: category_name,
  ...(child_data?.length && { children: child_data.map(toOption) }),
})
