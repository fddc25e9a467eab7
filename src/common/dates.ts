import { daysIn } from '@/shared/calendar'

// Dates are texts such as 2024-02-29, by the phone's own clock and calendar.

/** Today jt, yesterday zt, the day before qt, this week bz, this month by, this year until today jn. */
export type Period = 'jt' | 'zt' | 'qt' | 'bz' | 'by' | 'jn'

export const formatDate = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')

/** The date some days from today. */
export function fromToday(days: number) {
  const now = new Date()
  return formatDate(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days))
}
/**
 * The last day that date pickers offer: in 2030, and once that is over at the end of the year. What lies ahead, such as a
 * reminder, may then be some years later.
 */
export function lastPickable(yearsAhead = 0) {
  const year = new Date().getFullYear()
  return `${year > 2030 ? year + yearsAhead : 2030}-12-31`
}
/** Monday 1 to Sunday 7. */
const weekday = () => new Date().getDay() || 7

export const getMyMonthDays = daysIn
/** The days of a month of this year, counted from 0. */
export const getMonthDays = (month: number) => getMyMonthDays(new Date().getFullYear(), month + 1)

export const getTodayStartDate = () => fromToday(0)
export const getTodayEndDate = getTodayStartDate
export const getYesDayStartDate = () => fromToday(-1)
export const getYesDayEndDate = getYesDayStartDate
export const getBeforeDayStartDate = () => fromToday(-2)
export const getWeekStartDate = () => fromToday(1 - weekday())
export const getWeekEndDate = () => fromToday(7 - weekday())
export const getMonthStartDate = () => `${fromToday(0).slice(0, 7)}-01`
export const getMonthEndDate = () => `${fromToday(0).slice(0, 7)}-${getMonthDays(new Date().getMonth())}`
export const getYearStartDate = () => `${new Date().getFullYear()}-01-01`
export const getYearEndDate = getTodayStartDate

const periods: Record<Period, [start: () => string, end: () => string]> = {
  jt: [getTodayStartDate, getTodayEndDate],
  zt: [getYesDayStartDate, getYesDayEndDate],
  qt: [getBeforeDayStartDate, () => ''],
  bz: [getWeekStartDate, getWeekEndDate],
  by: [getMonthStartDate, getMonthEndDate],
  jn: [getYearStartDate, getYearEndDate],
}
/** The first date of a period; empty for any other code. */
export const getStartData = (period: string) => periods[period as Period]?.[0]() ?? ''
export const getEndData = (period: string) => periods[period as Period]?.[1]() ?? ''

type Parts = [year: number, month: number, day: number]

/** Instalment dates: the start as given, then one date a step. */
const instalments = (next: (start: Parts, step: number) => Date) => (start: string, count: number) => {
  const parts = start.split('-').map(Number) as Parts
  const later = Array.from({ length: Math.max(0, count - 1) }, (_, index) =>
    formatDate(next(parts, index + 1)),
  )
  return [start, ...later]
}

/** Keeps the start's day, cut where a month is too short; a month's last day stays a last day. */
const everyMonths = (months: number) =>
  instalments(([year, month, day], step) => {
    const days = getMyMonthDays(year, month + step * months)
    const atEnd = day === getMyMonthDays(year, month)
    return new Date(year, month - 1 + step * months, atEnd ? days : Math.min(day, days))
  })

export const getDivideWeek = instalments(
  ([year, month, day], step) => new Date(year, month - 1, day + 7 * step),
)
export const getDivideMouth = everyMonths(1)
export const getDivideSeason = everyMonths(3)
export const getDivideYear = everyMonths(12)
