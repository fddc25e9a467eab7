import type { DateKind } from '../rows/dateParts'

export type PeriodKind = Extract<DateKind, 'date' | 'month' | 'year'>

const lengths: Record<PeriodKind, number> = { year: 1, month: 2, date: 3 }

/** The day, month or year in which a date lies: of 2024-3-5 the month is 2024-3. */
export const periodOf = (date: string, kind: PeriodKind) => date.split('-').slice(0, lengths[kind]).join('-')

/** The day, month or year that lies so many steps away, without leading zeros, as reports ask for it. */
export function stepFrom(date: string, kind: PeriodKind, steps: number) {
  const [year = 0, month = 1, day = 1] = periodOf(date, kind).split('-').map(Number)
  const by = (of: PeriodKind) => (of === kind ? steps : 0)
  const next = new Date(year + by('year'), month - 1 + by('month'), day + by('date'))
  return periodOf([next.getFullYear(), next.getMonth() + 1, next.getDate()].join('-'), kind)
}
