import { daysInMonth } from '../../../src/shared/calendar'
import type { TimingRule } from '../../../src/shared/timingRule'

// The days on which something comes again and again, from its first day on, without an end.

export const dayOf = (time: number) => new Date(time).toISOString().slice(0, 10)
const partsOf = (date: string) => date.split('-').map(Number) as [year: number, month: number, day: number]

/** Its days by mode: every so many days, on weekdays, every so many months. */
export const series: Record<number, (rule: Omit<TimingRule, 'end_time'>) => Generator<number>> = {
  *1({ start_time, frequency }) {
    const [year, month, day] = partsOf(start_time)
    for (let step = 0; ; step++) yield Date.UTC(year, month - 1, day + step * Number(frequency))
  },
  *2({ start_time, day_of_week }) {
    const [year, month, day] = partsOf(start_time)
    const chosen = new Set(day_of_week.split(',').map(Number))
    if (![...chosen].some((weekday) => weekday >= 0 && weekday <= 6)) return
    for (let step = 0; ; step++) {
      const time = Date.UTC(year, month - 1, day + step)
      if (chosen.has(new Date(time).getUTCDay())) yield time
    }
  },
  /** The first time on the next such day, then every so many months; a month that is too short books on its last day. */
  *3({ start_time, frequency, repeat_day }) {
    const [year, month, day] = partsOf(start_time)
    const dayIn = (months: number) => Math.min(Number(repeat_day), daysInMonth(year, month + months))
    for (let step = dayIn(0) < day ? 1 : 0; ; step += Number(frequency))
      yield Date.UTC(year, month - 1 + step, dayIn(step))
  },
}
