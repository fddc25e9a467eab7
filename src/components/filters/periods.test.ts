import { afterEach, expect, test, vi } from 'vitest'
import { fullPeriodRequestFields, periodToDateRequestFields } from './periods'

afterEach(() => vi.useRealTimers())

test.each([
  [-1, undefined, undefined],
  ['1', '2026-03-15', '2026-03-15'],
  [2, '2026-03-14', '2026-03-14'],
  [3, '2026-03-09', '2026-03-15'], // a Sunday ends the week that began six days before
  [4, '2026-03-01', '2026-03-15'],
  [5, '2026-01-01', '2026-03-15'],
])('period %s runs from %s to %s', (code, start_time, end_time) => {
  vi.useFakeTimers({ now: new Date(2026, 2, 15, 9) })
  expect(periodToDateRequestFields(code)).toEqual(start_time ? { start_time, end_time } : {})
})

test('a full period includes its future days', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 9) })
  expect([3, 4, -1].map(fullPeriodRequestFields)).toEqual([
    { start_time: '2026-03-09', end_time: '2026-03-15' },
    { start_time: '2026-03-01', end_time: '2026-03-31' },
    {},
  ])
})
