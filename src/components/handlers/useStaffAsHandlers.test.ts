import { expect, test } from 'vitest'
import { mergeStaff } from './useStaffAsHandlers'

test('staff follow the handlers, each name once', () => {
  const handlers = [{ category_id: 1, category_name: '林青' }]
  const staff = [
    { id: 7, real_name: '林青' },
    { id: 8, real_name: '周禾' },
    { id: 9, real_name: '周禾' },
  ]
  expect(mergeStaff(handlers, staff)).toEqual([...handlers, { category_id: 8, category_name: '周禾' }])
})
