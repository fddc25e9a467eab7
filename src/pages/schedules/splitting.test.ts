import { expect, test } from 'vitest'
import { datesOf, sharesOf, sumOf } from './splitting'

const many = (amount: number, count: number) => Array.from({ length: count }, () => amount)

test.each([
  [100, 3, [33.33, 33.33, 33.34]],
  [100, 6, [...many(16.67, 5), 16.65]],
  [1000, 7, [...many(142.86, 6), 142.84]],
  [99.99, 12, [...many(8.33, 11), 8.36]],
  [-100, 3, [-33.33, -33.33, -33.34]],
  [10, 1, [10]],
  [0.02, 3, [0.01, 0.01, 0]],
  // Rounded up they would leave an instalment of the other sign.
  [1, 120, [...many(0, 119), 1]],
  [2.5, 120, [...many(0.02, 119), 0.12]],
])('%f in %i parts', (total, count, shares) => {
  expect(sharesOf(total, count)).toEqual(shares)
  expect(sumOf(shares)).toBe(total)
})

test('the dates follow the chosen unit', () => {
  expect(datesOf('1', '2024-01-31', 3)).toEqual(['2024-01-31', '2024-02-29', '2024-03-31'])
  expect(datesOf(2, '2024-12-25', 2)).toEqual(['2024-12-25', '2025-01-01'])
  expect(datesOf(3, '2024-08-31', 3)).toEqual(['2024-08-31', '2024-11-30', '2025-02-28'])
  expect(datesOf(4, '2024-02-29', 2)).toEqual(['2024-02-29', '2025-02-28'])
  expect(datesOf(1, '', 3)).toEqual([])
})
