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
 * Splits a date text into the selected values of the date and time pickers.
 * - `date`: ['2026', '03', '05'], or fewer parts if `kind` is 'month' or 'year'. Without a date in `text`, this is today.
 * - `time`: ['08', '30']. Without a time in `text`, this is the current time.
 * A date before `from` becomes `from`. A date after `to` becomes `to`.
 */
export function splitDate(text: string, kind: DateKind, from = '', to = '9999') {
  const now = new Date()
  const currentTime = `${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`
  const [day, time] = kind === 'time' ? ['', text] : text.split(' ')

  let date = (day || formatDate(now)).split('-').map(twoDigits).join('-')
  if (date < from.slice(0, date.length)) date = from
  else if (date > to) date = to
  const partCount = kind in columns ? columns[kind as 'date'].length : 3
  return {
    date: date.split('-').slice(0, partCount),
    time: (time || currentTime).split(':').slice(0, 2).map(twoDigits),
  }
}

/** Joins the values that `splitDate` returns into a date text, such as '2026-03-05', '2026-03-05 08:30' or '08:30'. */
export function joinDate({ date, time }: ReturnType<typeof splitDate>, kind: DateKind) {
  if (kind === 'time') return time.join(':')
  return date.join('-') + (kind === 'datetime' ? ` ${time.join(':')}` : '')
}
