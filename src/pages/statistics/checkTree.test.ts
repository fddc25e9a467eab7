import { expect, test } from 'vitest'
import { createCheckNode, checkedIds, checkboxState, toggleCheck } from './checkTree'

test('an unchecked node stays unchecked when its categories are loaded later', () => {
  const node = createCheckNode('收入类别')
  const children = [1, 2, 3].map((value) => ({ label: `${value}`, value }))
  expect(checkboxState(node)).toBe(true)
  toggleCheck(node)
  node.children = children
  expect([checkboxState(node), checkedIds(node)]).toEqual([false, ''])
  toggleCheck(node, 2)
  expect([checkboxState(node), checkedIds(node)]).toEqual(['some', '2'])
  toggleCheck(node)
  expect([checkboxState(node), checkedIds(node)]).toEqual([true, '1,2,3'])
  toggleCheck(node, 1)
  expect([checkboxState(node), checkedIds(node)]).toEqual(['some', '2,3'])
  toggleCheck(node, 1)
  expect(checkboxState(node)).toBe(true)
})
