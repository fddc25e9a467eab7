import { daysInMonth } from '../../../src/shared/calendar'
import { type TimingRule, ruleModes } from '../../../src/shared/timingRule'

/** Converts a time in milliseconds into its date in UTC: `YYYY-MM-DD`. */
export const toDateText = (time: number) => new Date(time).toISOString().slice(0, 10)
/** Splits a date such as `2026-03-05` into numbers. */
export const splitDate = (date: string) =>
  date.split('-').map(Number) as [year: number, month: number, day: number]

/** Returns the same day of another month. If that month is too short, returns its last day. `months` can be negative. */
export function addMonths(date: string, months: number): string {
  const [year, month, day] = splitDate(date)
  const lastDay = daysInMonth(year, month + months)
  return toDateText(Date.UTC(year, month - 1 + months, Math.min(day, lastDay)))
}

/**
 * Generators for the days of a recurring event, by the mode of its rule. They yield times in milliseconds (UTC), beginning
 * with the start date, without end.
 */
export const recurringDaysByMode: Record<number, (rule: Omit<TimingRule, 'end_time'>) => Generator<number>> =
  {
    *[ruleModes.days]({ start_time, frequency }) {
      const [year, month, day] = splitDate(start_time)
      for (let step = 0; ; step++) yield Date.UTC(year, month - 1, day + step * Number(frequency))
    },
    *[ruleModes.weekdays]({ start_time, day_of_week }) {
      const [year, month, day] = splitDate(start_time)
      const weekdays = new Set(day_of_week.split(',').map(Number))
      if (![...weekdays].some((weekday) => weekday >= 0 && weekday <= 6)) return
      for (let step = 0; ; step++) {
        const time = Date.UTC(year, month - 1, day + step)
        if (weekdays.has(new Date(time).getUTCDay())) yield time
      }
    },
    /** In a month that is too short, the day is the last one. */
    *[ruleModes.months]({ start_time, frequency, repeat_day }) {
      const [year, month, day] = splitDate(start_time)
      const dayIn = (months: number) => Math.min(Number(repeat_day), daysInMonth(year, month + months))
      for (let step = dayIn(0) < day ? 1 : 0; ; step += Number(frequency))
        yield Date.UTC(year, month - 1 + step, dayIn(step))
    },
  }
