import { expect, test } from 'vitest'
import { dayAfter } from './plainDate'

test('days roll over months and years, without leading zeros', () => {
  expect(['2024-3-1', '2024-1-1'].map((day) => dayAfter(day, -1))).toEqual(['2024-2-29', '2023-12-31'])
  expect(['2024-12-31', '2024-3-9'].map((day) => dayAfter(day, 1))).toEqual(['2025-1-1', '2024-3-10'])
})
