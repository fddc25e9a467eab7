import { expect, test } from 'vitest'
import { instalmentDates, splitAmount, sumAmounts } from './splitAmount'

const repeat = (amount: number, count: number) => Array.from({ length: count }, () => amount)

test.each([
  [100, 3, [33.33, 33.33, 33.34]],
  [100, 6, [...repeat(16.67, 5), 16.65]],
  [1000, 7, [...repeat(142.86, 6), 142.84]],
  [99.99, 12, [...repeat(8.33, 11), 8.36]],
  [-100, 3, [-33.33, -33.33, -33.34]],
  [10, 1, [10]],
  [0.02, 3, [0.01, 0.01, 0]],
  // Rounded up, the last part would have the opposite sign.
  [1, 120, [...repeat(0, 119), 1]],
  [2.5, 120, [...repeat(0.02, 119), 0.12]],
])('splits %f into %i parts', (total, count, parts) => {
  expect(splitAmount(total, count)).toEqual(parts)
  expect(sumAmounts(parts)).toBe(total)
})

test('the dates depend on the unit of time', () => {
  expect(instalmentDates('1', '2024-01-31', 3)).toEqual(['2024-01-31', '2024-02-29', '2024-03-31'])
  expect(instalmentDates(2, '2024-12-25', 2)).toEqual(['2024-12-25', '2025-01-01'])
  expect(instalmentDates(3, '2024-08-31', 3)).toEqual(['2024-08-31', '2024-11-30', '2025-02-28'])
  expect(instalmentDates(4, '2024-02-29', 2)).toEqual(['2024-02-29', '2025-02-28'])
  expect(instalmentDates(1, '', 3)).toEqual([])
})
