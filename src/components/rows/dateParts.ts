import type { DatePickerColumnType } from 'vant'
import { formatDate } from '@/common/dates'

export type DateKind = 'date' | 'month' | 'year' | 'time' | 'datetime'

export const columns: Record<'date' | 'month' | 'year', DatePickerColumnType[]> = {
  date: ['year', 'month', 'day'],
  month: ['year', 'month'],
  year: ['year'],
}

const two = (part: number | string) => String(part).padStart(2, '0')

/**
 * The parts of a date text for the pickers, which know 09 and not 9; now where there is none. A day that can't be chosen gives
 * way to the nearest that can: the pickers would look for that part by part, and open a year late.
 */
export function splitDate(text: string, kind: DateKind, from = '', to = '9999') {
  const now = new Date()
  const [day, time] = kind === 'time' ? ['', text] : text.split(' ')
  const date = (day || formatDate(now)).split('-').map(two).join('-')
  const near = date < from.slice(0, date.length) ? from : date > to ? to : date
  return {
    date: near.split('-').slice(0, kind in columns ? columns[kind as 'date'].length : 3),
    time: (time || `${two(now.getHours())}:${two(now.getMinutes())}`).split(':').slice(0, 2).map(two),
  }
}

export function joinDate({ date, time }: ReturnType<typeof splitDate>, kind: DateKind) {
  if (kind === 'time') return time.join(':')
  return date.join('-') + (kind === 'datetime' ? ` ${time.join(':')}` : '')
}
