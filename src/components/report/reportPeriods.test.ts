import { expect, test } from 'vitest'
import { shiftPeriod } from './reportPeriods'

test.each([
  ['2024-3-1', 'date', -1, '2024-2-29'],
  ['2024-12-31', 'date', 1, '2025-1-1'],
  ['2024-03-31', 'month', -1, '2024-2'], // also where that month is shorter
  ['2024-1', 'month', -1, '2023-12'],
  ['2024-12', 'month', 1, '2025-1'],
  ['2024-02-29', 'year', 1, '2025'],
] as const)('from %s a %s is %i steps away: %s', (from, kind, steps, to) =>
  expect(shiftPeriod(from, kind, steps)).toBe(to),
)
