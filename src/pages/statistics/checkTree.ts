import type { Option } from '@/components/rows/useCategoryOptions'

/** A kind of money in a tree with check boxes, and the categories below it. */
export interface CheckNode {
  label: string
  /** Absent where it has none, or they are still to come. */
  children?: Option[]
  /** What is not ticked: everything starts ticked, also what arrives later. */
  off: Set<number | 'all'>
}
export const checkNode = (label: string): CheckNode => ({ label, off: new Set() })

/** Whether it counts as a whole, in part or not at all. */
export function ticked({ children = [], off }: CheckNode): boolean | 'some' {
  if (off.has('all')) return false
  const left = children.filter(({ value }) => !off.has(value)).length
  return children.length ? left === children.length || (left > 0 && 'some') : true
}
export const isTicked = ({ off }: CheckNode, id: number) => !off.has('all') && !off.has(id)

/** A tap on a kind ticks or clears all that it has, one on a category that alone. */
export function toggle(node: CheckNode, id?: number) {
  const { children = [], off } = node
  if (id === undefined) {
    const clears = ticked(node) === true
    off.clear()
    if (clears) off.add('all')
    return
  }
  // The others stay as they look.
  if (off.delete('all')) for (const { value } of children) off.add(value)
  if (!off.delete(id)) off.add(id)
}

/** The ids of what is ticked, joined by commas. */
export const idsOf = (node: CheckNode) =>
  (node.children ?? []).flatMap(({ value }) => (isTicked(node, value) ? [value] : [])).join()
