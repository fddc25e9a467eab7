import { expect, test } from 'vitest'
import {
  addCategory,
  type CategoryNode,
  markCategoryDeleted,
  toggleCategory,
  firstUnnamedLevel,
} from './categoryTree'

const node = (category_name: string, sort_id: number | string, child_data: CategoryNode[] = []) =>
  ({ category_name, sort_id, child_data, is_delete: 0, is_select: 0 }) as CategoryNode

test('a new category is the first of its level and gets the next sort number', () => {
  expect(addCategory([], 'producttype').sort_id).toBe(1)
  const level = [node('a', '9'), node('b', '10.5'), { ...node('c', 12), is_delete: 1 }, node('d', '')]
  expect(addCategory(level, 'servicetype')).toMatchObject({
    sort_id: 13,
    category_type: 'servicetype',
    child_data: [],
  })
  expect(level[0]!.category_name).toBe('')
  expect(addCategory(level, 'producttype', { isLowestLevel: true })).not.toHaveProperty('child_data')
})

test('one category of a level is expanded, and deleting a category deletes its children', () => {
  const tree = [node('a', 1, [node('b', 1, [node('', 1)])]), node('c', 2)]
  toggleCategory(tree[0]!, tree)
  toggleCategory(tree[1]!, tree)
  expect(tree.map(({ is_select }) => is_select)).toEqual([0, 1])
  expect(firstUnnamedLevel(tree)).toBe(3)
  markCategoryDeleted(tree[0]!)
  expect(firstUnnamedLevel(tree)).toBe(0)
})
