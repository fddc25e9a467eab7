import type { DateKind } from '../rows/dateParts'

export type PeriodKind = Extract<DateKind, 'date' | 'month' | 'year'>

const partCounts: Record<PeriodKind, number> = { year: 1, month: 2, date: 3 }

/** Shortens a date such as 2024-3-5 to its year or month: 2024, 2024-3. `kind` 'date' leaves the whole date. */
export const toPeriod = (date: string, kind: PeriodKind) =>
  date.split('-').slice(0, partCounts[kind]).join('-')

/** Returns a date's day, month or year without leading zeros: 2024-03-05 is 2024-3-5, 2024-3 or 2024. */
export const toPlainPeriod = (date: string, kind: PeriodKind) => shiftPeriod(date, kind, 0)

/**
 * Returns the day, month or year that is `steps` later than `date`, or earlier if `steps` is negative. The result has no
 * leading zeros. `kind` is one of:
 * - 'date': moves by days, and returns a day such as 2024-3-5
 * - 'month': moves by months, and returns a month such as 2024-3
 * - 'year': moves by years, and returns a year such as 2024
 */
export function shiftPeriod(date: string, kind: PeriodKind, steps: number) {
  const [year = 0, month = 1, day = 1] = toPeriod(date, kind).split('-').map(Number)
  const stepsOf = (part: PeriodKind) => (part === kind ? steps : 0)
  const next = new Date(year + stepsOf('year'), month - 1 + stepsOf('month'), day + stepsOf('date'))
  return toPeriod([next.getFullYear(), next.getMonth() + 1, next.getDate()].join('-'), kind)
}
