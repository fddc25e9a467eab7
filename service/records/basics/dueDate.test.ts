import { expect, test } from 'vitest'
import { dueDate } from './dueDate'

const days = (days: number, postpone = 0) => ({ rule: 1, days, day: 0, least: 0, postpone })
const onThe = (day: number, least = 0, postpone = 0) => ({ rule: 2, days: 0, day, least, postpone })

test.each([
  ['2026-03-10', days(30), '2026-04-09'],
  ['2026-03-10 12:30', days(1), '2026-03-11'],
  ['2026-03-11', days(3, 1), '2026-03-16'], // a Saturday
  ['2026-03-10', onThe(25), '2026-03-25'],
  ['2026-03-25', onThe(25), '2026-03-25'],
  ['2026-03-26', onThe(25), '2026-04-25'],
  ['2026-03-10', onThe(25, 16), '2026-04-25'],
  ['2026-03-10', onThe(8, -5), '2026-04-08'],
  ['2026-12-20', onThe(10), '2027-01-10'],
  ['2026-02-03', onThe(31), '2026-02-28'],
  ['2026-02-03', onThe(31, 0, 1), '2026-03-02'],
  ['2026-03-10', days(1e9), '2126-02-14'], // a slip of the finger
  ['2026-03-10', onThe(25, 1e9), '2126-02-25'],
  ['2026-03-10', days(0), ''],
  ['2026-03-10', onThe(0), ''],
  ['', days(30), ''],
])('a bill of %s under %o falls due on "%s"', (billed, period, due) => {
  expect(dueDate(billed, period)).toBe(due)
})
