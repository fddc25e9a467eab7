import type { DatePickerColumnType } from 'vant'
import { formatDate } from '@/common/dates'

export type DateKind = 'date' | 'month' | 'year' | 'time' | 'datetime'

/** Columns of the date picker for each kind of date. */
export const columns: Record<'date' | 'month' | 'year', DatePickerColumnType[]> = {
  date: ['year', 'month', 'day'],
  month: ['year', 'month'],
  year: ['year'],
}

const twoDigits = (part: number | string) => String(part).padStart(2, '0')

/**
 * Splits a date text into the values of the date and time pickers.
 * - `date`: year, month and day, as far as `kind` has them. `time`: hour and minute.
 * - Missing parts are filled with the current date or time.
 * - A date before `from` or after `to` becomes the nearest allowed date.
 */
export function splitDate(text: string, kind: DateKind, from = '', to = '9999') {
  const now = new Date()
  const [day, time] = kind === 'time' ? ['', text] : text.split(' ')
  const date = (day || formatDate(now)).split('-').map(twoDigits).join('-')
  const nearest = date < from.slice(0, date.length) ? from : date > to ? to : date
  return {
    date: nearest.split('-').slice(0, kind in columns ? columns[kind as 'date'].length : 3),
    time: (time || `${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`)
      .split(':')
      .slice(0, 2)
      .map(twoDigits),
  }
}

/** Joins the values that `splitDate` returns into a date text, such as '2026-03-05', '2026-03-05 08:30' or '08:30'. */
export function joinDate({ date, time }: ReturnType<typeof splitDate>, kind: DateKind) {
  if (kind === 'time') return time.join(':')
  return date.join('-') + (kind === 'datetime' ? ` ${time.join(':')}` : '')
}
