import { expect, test } from 'vitest'
import { useSelection } from './useSelection'

test('a selection survives a reload of its list', () => {
  const selection = useSelection<{ id: number | string; name: string }>({ getMaxCount: () => 2 })
  const [a, b, c] = [
    { id: 1, name: 'a' },
    { id: 2, name: 'b' },
    { id: 3, name: 'c' },
  ] as const
  selection.update(b, { value_num: 0.1 })
  expect([selection.count, selection.total]).toEqual([0, 0]) // a quantity alone doesn't select a row
  selection.toggle(a)
  selection.update(a, { value_num: 0.2 })
  selection.toggle(b)
  expect(selection.toggle(c)).toBe(false)

  const again = { id: '1', name: 'a, as it was loaded anew' }
  expect([selection.isSelected(again), selection.rowState(again).value_num, selection.total]).toEqual([
    true,
    0.2,
    0.3,
  ])
  selection.toggle(again)
  selection.toggle(a)
  expect(selection.rows.map(({ id, value_num }) => [id, value_num])).toEqual([
    [2, 0.1],
    [1, 0.2],
  ])
  selection.clear()
  expect([selection.count, selection.rowState(a).value_num]).toEqual([0, 0])
})

test('a single selection replaces the previous row, and `keepOnly` drops it', () => {
  const selection = useSelection<{ id: number }>({ isSingle: true })
  const [a, b] = [{ id: 1 }, { id: 2 }]
  selection.toggle(a)
  selection.update(a, { value_num: 3 })
  selection.toggle(b)
  expect([selection.rows.map(({ id }) => id), selection.rowState(a).value_num]).toEqual([[2], 3])
  selection.keepOnly([a])
  expect(selection.count).toBe(0)
})
