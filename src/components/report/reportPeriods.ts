import type { DateKind } from '../rows/dateParts'

export type PeriodKind = Extract<DateKind, 'date' | 'month' | 'year'>

const partCounts: Record<PeriodKind, number> = { year: 1, month: 2, date: 3 }

/** Shortens a date such as 2024-3-5 to its year or month: 2024, 2024-3. `kind` 'date' leaves the whole date. */
export const toPeriod = (date: string, kind: PeriodKind) =>
  date.split('-').slice(0, partCounts[kind]).join('-')

/**
 * Moves a date by a number of days ('date'), months or years, backwards if `steps` is negative. Returns the new day, month
 * or year without leading zeros: 2024-3-5, 2024-3 or 2024.
 */
export function shiftPeriod(date: string, kind: PeriodKind, steps: number) {
  const [year = 0, month = 1, day = 1] = toPeriod(date, kind).split('-').map(Number)
  const stepsOf = (part: PeriodKind) => (part === kind ? steps : 0)
  const next = new Date(year + stepsOf('year'), month - 1 + stepsOf('month'), day + stepsOf('date'))
  return toPeriod([next.getFullYear(), next.getMonth() + 1, next.getDate()].join('-'), kind)
}
