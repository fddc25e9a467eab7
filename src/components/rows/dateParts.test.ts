import { afterEach, expect, test, vi } from 'vitest'
import { type DateKind, splitDate } from './dateParts'

afterEach(() => void vi.useRealTimers())

test.each<[text: string, kind: DateKind, from: string, to: string, opens: string]>([
  ['', 'date', '2000-01-01', '2099-12-31', '2026-12-31'],
  ['', 'date', '2027-01-01', '2099-12-31', '2027-01-01'],
  ['', 'date', '2000-01-01', '2026-06-30', '2026-06-30'],
  ['', 'month', '2027-01-01', '2099-12-31', '2027-01'],
  ['2026-12', 'month', '2026-12-05', '2099-12-31', '2026-12'],
  ['2026-12', 'month', '2000-01-01', '2026-12-05', '2026-12'],
  ['', 'year', '2000-01-01', '2025-12-31', '2025'],
  ['2026-9-5 08:00', 'datetime', '2027-01-01', '2099-12-31', '2027-01-01'],
  ['2026-9-5', 'date', '2000-01-01', '2099-12-31', '2026-09-05'],
])('on the last day of 2026, “%s” as a %s from %s to %s opens at %s', (text, kind, from, to, opens) => {
  vi.useFakeTimers({ now: new Date('2026-12-31T10:00') })
  expect(splitDate(text, kind, from, to).date.join('-')).toBe(opens)
})
