import type { DatePickerColumnType } from 'vant'
import { formatDate } from '@/common/dates'

export type DateKind = 'date' | 'month' | 'year' | 'time' | 'datetime'

export const columns: Record<'date' | 'month' | 'year', DatePickerColumnType[]> = {
  date: ['year', 'month', 'day'],
  month: ['year', 'month'],
  year: ['year'],
}

const two = (part: number | string) => String(part).padStart(2, '0')

/** The parts of a date text for the pickers, which know 09 and not 9; now where there is none. */
export function splitDate(text: string, kind: DateKind) {
  const now = new Date()
  const [day, time] = kind === 'time' ? ['', text] : text.split(' ')
  const date = (day || formatDate(now)).split('-').map(two)
  return {
    date: kind in columns ? date.slice(0, columns[kind as 'date'].length) : date,
    time: (time || `${two(now.getHours())}:${two(now.getMinutes())}`).split(':').slice(0, 2).map(two),
  }
}

export function joinDate({ date, time }: ReturnType<typeof splitDate>, kind: DateKind) {
  if (kind === 'time') return time.join(':')
  return date.join('-') + (kind === 'datetime' ? ` ${time.join(':')}` : '')
}
