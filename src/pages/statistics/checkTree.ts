import type { Option } from '@/components/rows/useCategoryOptions'

/** A node of a tree with checkboxes: a kind of record, with its categories as children. */
export interface CheckNode {
  label: string
  /** Undefined if there are none, or if they aren't loaded yet. */
  children?: Option[]
  /**
   * Ids of the unchecked categories; 'all' if the whole node is unchecked. Categories that are loaded later start checked.
   */
  uncheckedIds: Set<number | 'all'>
}
/** Creates a checked node without children. */
export const createCheckNode = (label: string): CheckNode => ({ label, uncheckedIds: new Set() })

/** Returns the state of a node's checkbox: true, false, or 'some' if only some of its categories are checked. */
export function checkboxState(node: CheckNode): boolean | 'some' {
  const { children = [], uncheckedIds } = node
  if (uncheckedIds.has('all')) return false
  const checkedCount = children.filter(({ value }) => !uncheckedIds.has(value)).length
  if (checkedCount === children.length) return true
  return checkedCount > 0 && 'some'
}
/** Returns whether a category of a node is checked. */
export const isCategoryChecked = ({ uncheckedIds }: CheckNode, id: number) =>
  !uncheckedIds.has('all') && !uncheckedIds.has(id)

/**
 * Checks or unchecks one category of a node. Without `categoryId`, checks all categories. If all are checked already,
 * unchecks them.
 */
export function toggleCheck(node: CheckNode, categoryId?: number) {
  const { children = [], uncheckedIds } = node
  if (categoryId === undefined) {
    const isAllChecked = checkboxState(node) === true
    uncheckedIds.clear()
    if (isAllChecked) uncheckedIds.add('all')
    return
  }
  // The other categories stay unchecked.
  if (uncheckedIds.delete('all')) for (const { value } of children) uncheckedIds.add(value)
  if (!uncheckedIds.delete(categoryId)) uncheckedIds.add(categoryId)
}

/** Returns the ids of the checked categories, joined by commas. */
export const checkedIds = (node: CheckNode) =>
  (node.children ?? []).flatMap(({ value }) => (isCategoryChecked(node, value) ? [value] : [])).join()
