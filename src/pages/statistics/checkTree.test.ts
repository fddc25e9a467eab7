import { expect, test } from 'vitest'
import { checkNode, idsOf, ticked, toggle } from './checkTree'

test('what the user clears stays so, also where its categories arrive later', () => {
  const node = checkNode('收入类别')
  const children = [1, 2, 3].map((value) => ({ label: `${value}`, value }))
  expect(ticked(node)).toBe(true)
  toggle(node)
  node.children = children
  expect([ticked(node), idsOf(node)]).toEqual([false, ''])
  toggle(node, 2)
  expect([ticked(node), idsOf(node)]).toEqual(['some', '2'])
  toggle(node)
  expect([ticked(node), idsOf(node)]).toEqual([true, '1,2,3'])
  toggle(node, 1)
  expect([ticked(node), idsOf(node)]).toEqual(['some', '2,3'])
  toggle(node, 1)
  expect(ticked(node)).toBe(true)
})
