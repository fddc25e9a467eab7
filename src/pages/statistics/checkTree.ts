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
export function checkboxState({ children = [], uncheckedIds }: CheckNode): boolean | 'some' {
  if (uncheckedIds.has('all')) return false
  const checkedCount = children.filter(({ value }) => !uncheckedIds.has(value)).length
  return children.length ? checkedCount === children.length || (checkedCount > 0 && 'some') : true
}
/** Returns whether a category of a node is checked. */
export const isCategoryChecked = ({ uncheckedIds }: CheckNode, id: number) =>
  !uncheckedIds.has('all') && !uncheckedIds.has(id)

/**
 * Checks or unchecks the category `id` of a node. Without `id`, checks all categories, or unchecks them if all are checked.
 */
export function toggleCheck(node: CheckNode, id?: number) {
  const { children = [], uncheckedIds } = node
  if (id === undefined) {
    const isAllChecked = checkboxState(node) === true
    uncheckedIds.clear()
    if (isAllChecked) uncheckedIds.add('all')
    return
  }
  // The other categories stay unchecked.
  if (uncheckedIds.delete('all')) for (const { value } of children) uncheckedIds.add(value)
  if (!uncheckedIds.delete(id)) uncheckedIds.add(id)
}

/** Returns the ids of the checked categories, joined by commas. */
export const checkedIds = (node: CheckNode) =>
  (node.children ?? []).flatMap(({ value }) => (isCategoryChecked(node, value) ? [value] : [])).join()
