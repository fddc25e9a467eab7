import { expect, test } from 'vitest'
import { calculateDueDate } from './dueDate'

const daysPeriod = (days: number, postponeWeekends = 0) => ({
  rule: 1,
  days,
  dayOfMonth: 0,
  minDays: 0,
  postponeWeekends,
})
const dayOfMonthPeriod = (dayOfMonth: number, minDays = 0, postponeWeekends = 0) => ({
  rule: 2,
  days: 0,
  dayOfMonth,
  minDays,
  postponeWeekends,
})

test.each([
  ['2026-03-10', daysPeriod(30), '2026-04-09'],
  ['2026-03-10 12:30', daysPeriod(1), '2026-03-11'],
  ['2026-03-11', daysPeriod(3, 1), '2026-03-16'], // a Saturday
  ['2026-03-10', dayOfMonthPeriod(25), '2026-03-25'],
  ['2026-03-25', dayOfMonthPeriod(25), '2026-03-25'],
  ['2026-03-26', dayOfMonthPeriod(25), '2026-04-25'],
  ['2026-03-10', dayOfMonthPeriod(25, 16), '2026-04-25'],
  ['2026-03-10', dayOfMonthPeriod(8, -5), '2026-04-08'],
  ['2026-12-20', dayOfMonthPeriod(10), '2027-01-10'],
  ['2026-02-03', dayOfMonthPeriod(31), '2026-02-28'],
  ['2026-02-03', dayOfMonthPeriod(31, 0, 1), '2026-03-02'],
  ['2026-03-10', daysPeriod(1e9), '2126-02-14'], // a typing error
  ['2026-03-10', dayOfMonthPeriod(25, 1e9), '2126-02-25'],
  ['2026-03-10', daysPeriod(0), ''],
  ['2026-03-10', dayOfMonthPeriod(0), ''],
  ['', daysPeriod(30), ''],
])('a bill of %s with credit period %o is due on "%s"', (billed, period, due) => {
  expect(calculateDueDate(billed, period)).toBe(due)
})
