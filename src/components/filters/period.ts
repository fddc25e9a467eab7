import { type Period, getEndData, getStartData } from '@/common/dates'
import { menu } from './menu'

const periods: Record<number, Period> = { 1: 'jt', 2: 'zt', 3: 'bz', 4: 'by', 5: 'jn' }

/** Asks for the records of a period that ends today, or of yesterday alone. */
export const periodMenu = menu(
  '时间',
  'time_type',
  [-1, '全部'],
  [1, '今天'],
  [2, '昨天'],
  [3, '本周'],
  [4, '本月'],
  [5, '本年'],
)

/** Its first and last day, as a request's fields. */
export function periodFields(time_type: unknown) {
  const period = periods[Number(time_type)]
  if (!period) return {}
  return { start_time: getStartData(period), end_time: getStartData(period === 'zt' ? 'zt' : 'jt') }
}

/** The same for what is still to come: weeks and months as a whole. */
export function wholePeriod(time_type: unknown) {
  const period = periods[Number(time_type)]
  return period ? { start_time: getStartData(period), end_time: getEndData(period) } : {}
}

/** Days that a report is asked for: the records' own (`time_type` 1), or those of their entry (2). */
export interface Range {
  time_type: number | string
  start: string
  end: string
}
export const newRange = (): Range => ({ time_type: 1, start: '', end: '' })

/** The same as a request's fields; an open end asks for nothing. */
export function rangeFields({ time_type, start, end }: Range) {
  const entered = Number(time_type) === 2 ? '1' : ''
  return { [`start_time${entered}`]: start || undefined, [`end_time${entered}`]: end || undefined }
}
