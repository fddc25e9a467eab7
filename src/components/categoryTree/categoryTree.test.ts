import { expect, test } from 'vitest'
import { addTo, type CategoryNode, markDeleted, toggle, unnamedLevel } from './categoryTree'

const node = (category_name: string, sort_id: number | string, child_data: CategoryNode[] = []) =>
  ({ category_name, sort_id, child_data, is_delete: 0, is_select: 0 }) as CategoryNode

test('a new category comes first, with the next number', () => {
  expect(addTo([], 'producttype').sort_id).toBe(1)
  const level = [node('a', '9'), node('b', '10.5'), { ...node('c', 12), is_delete: 1 }, node('d', '')]
  expect(addTo(level, 'servicetype')).toMatchObject({
    sort_id: 13,
    category_type: 'servicetype',
    child_data: [],
  })
  expect(level[0]!.category_name).toBe('')
  expect(addTo(level, 'producttype', true)).not.toHaveProperty('child_data')
})

test('one row of a level is open, and a deleted one takes along what lies below it', () => {
  const tree = [node('a', 1, [node('b', 1, [node('', 1)])]), node('c', 2)]
  toggle(tree[0]!, tree)
  toggle(tree[1]!, tree)
  expect(tree.map(({ is_select }) => is_select)).toEqual([0, 1])
  expect(unnamedLevel(tree)).toBe(3)
  markDeleted(tree[0]!)
  expect(unnamedLevel(tree)).toBe(0)
})
