import { daysInMonth } from '@/shared/calendar'

// Dates are strings such as "2024-02-29", in the time zone of the phone.

/** Codes of periods: jt today, zt yesterday, qt the day before, bz this week, by this month, jn this year until today. */
export type Period = 'jt' | 'zt' | 'qt' | 'bz' | 'by' | 'jn'

export const formatDate = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')

/** Returns the date `days` days after today, such as "2024-02-29". A negative number gives a date in the past. */
export function fromToday(days: number) {
  const now = new Date()
  return formatDate(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days))
}
/**
 * Returns the last date that date pickers offer:
 * - until 2030: '2030-12-31'. `yearsAhead` has no effect.
 * - from 2031 on: December 31 of the current year plus `yearsAhead` years.
 */
export function lastPickableDate({ yearsAhead = 0 } = {}) {
  const year = new Date().getFullYear()
  return `${year > 2030 ? year + yearsAhead : 2030}-12-31`
}
/** Returns today's weekday, from 1 for Monday to 7 for Sunday. */
const todaysWeekday = () => new Date().getDay() || 7

export const getMyMonthDays = daysInMonth
/** Returns the number of days in a month of this year. Months count from 0. */
export const getMonthDays = (month: number) => getMyMonthDays(new Date().getFullYear(), month + 1)

export const getTodayStartDate = () => fromToday(0)
export const getTodayEndDate = getTodayStartDate
export const getYesDayStartDate = () => fromToday(-1)
export const getYesDayEndDate = getYesDayStartDate
export const getBeforeDayStartDate = () => fromToday(-2)
export const getWeekStartDate = () => fromToday(1 - todaysWeekday())
export const getWeekEndDate = () => fromToday(7 - todaysWeekday())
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
/** Returns the first date of a period, or '' for an unknown code. */
export const getStartData = (period: string) => periods[period as Period]?.[0]() ?? ''
/** Returns the last date of a period, or '' if it has none or the code is unknown. */
export const getEndData = (period: string) => periods[period as Period]?.[1]() ?? ''

type Parts = [year: number, month: number, day: number]

/** Creates a function that returns `count` instalment dates: the start itself, then one date for each step. */
const instalmentDates = (next: (start: Parts, step: number) => Date) => (start: string, count: number) => {
  const parts = start.split('-').map(Number) as Parts
  const later = Array.from({ length: Math.max(0, count - 1) }, (_, index) =>
    formatDate(next(parts, index + 1)),
  )
  return [start, ...later]
}

/**
 * Creates a function for instalment dates that are some months apart. They keep the day of the month, or take the last day
 * of a shorter month. If the start is the last day of its month, so are all dates.
 */
const everyMonths = (months: number) =>
  instalmentDates(([year, month, day], step) => {
    const newMonth = month + step * months // may be above 12: then it is in a later year
    const lastDay = getMyMonthDays(year, newMonth)
    const startsOnLastDay = day === getMyMonthDays(year, month)
    return new Date(year, newMonth - 1, startsOnLastDay ? lastDay : Math.min(day, lastDay))
  })

// Instalment dates, one each week, month, quarter or year.
export const getDivideWeek = instalmentDates(
  ([year, month, day], step) => new Date(year, month - 1, day + 7 * step),
)
export const getDivideMouth = everyMonths(1)
export const getDivideSeason = everyMonths(3)
export const getDivideYear = everyMonths(12)
