import { expect, test } from 'vitest'
import { useChoice } from './useChoice'

test('a choice outlives the list that it was made in', () => {
  const choice = useChoice<{ id: number | string; name: string }>({ most: () => 2 })
  const [a, b, c] = [
    { id: 1, name: 'a' },
    { id: 2, name: 'b' },
    { id: 3, name: 'c' },
  ] as const
  choice.set(b, { value_num: 0.1 })
  expect([choice.count, choice.total]).toEqual([0, 0]) // a quantity alone chooses nothing
  choice.toggle(a)
  choice.set(a, { value_num: 0.2 })
  choice.toggle(b)
  expect(choice.toggle(c)).toBe(false)

  const again = { id: '1', name: 'a, as it was loaded anew' }
  expect([choice.has(again), choice.of(again).value_num, choice.total]).toEqual([true, 0.2, 0.3])
  choice.toggle(again)
  choice.toggle(a)
  expect(choice.rows.map(({ id, value_num }) => [id, value_num])).toEqual([
    [2, 0.1],
    [1, 0.2],
  ])
  choice.clear()
  expect([choice.count, choice.of(a).value_num]).toEqual([0, 0])
})

test('one tick can take the place of another, and end with the list', () => {
  const choice = useChoice<{ id: number }>({ single: true })
  const [a, b] = [{ id: 1 }, { id: 2 }]
  choice.toggle(a)
  choice.set(a, { value_num: 3 })
  choice.toggle(b)
  expect([choice.rows.map(({ id }) => id), choice.of(a).value_num]).toEqual([[2], 3])
  choice.keep([a])
  expect(choice.count).toBe(0)
})
