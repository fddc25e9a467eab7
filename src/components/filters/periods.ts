import { dateTypes } from '@/shared/reports'
import { type Period, getEndData, getStartData } from '@/common/dates'
import { filterMenu } from './filterMenu'

/** The options of `periodMenu`, as codes for `getStartData` and `getEndData`. */
const periods: Record<number, Period> = { 1: 'jt', 2: 'zt', 3: 'bz', 4: 'by', 5: 'jn' }

/**
 * Filter menu with today, yesterday, this week, this month and this year. `periodToDateRequestFields` and
 * `fullPeriodRequestFields` convert its value, `time_type`, into request fields.
 */
export const periodMenu = filterMenu(
  '时间',
  'time_type',
  [-1, '全部'],
  [1, '今天'],
  [2, '昨天'],
  [3, '本周'],
  [4, '本月'],
  [5, '本年'],
)

/**
 * Converts a value of `periodMenu` into the request fields `start_time` and `end_time`, without future days. "This month" is
 * from the 1st until today, "yesterday" only yesterday. Returns {} for "all".
 */
export function periodToDateRequestFields(time_type: unknown) {
  const period = periods[Number(time_type)]
  if (!period) return {}
  const [today, yesterday] = [getStartData('jt'), getStartData('zt')]
  return { start_time: getStartData(period), end_time: period === 'zt' ? yesterday : today }
}

/**
 * Converts a value of `periodMenu` into the request fields `start_time` and `end_time`, including future days. "This month"
 * is from the 1st until the last day of the month. Returns {} for "all".
 */
export function fullPeriodRequestFields(time_type: unknown) {
  const period = periods[Number(time_type)]
  return period ? { start_time: getStartData(period), end_time: getEndData(period) } : {}
}

/** Range of dates. `time_type` is a code from `dateTypes`. */
export interface DateRange {
  time_type: number | string
  start: string
  end: string
}
export const emptyDateRange = (): DateRange => ({ time_type: dateTypes.recordDate, start: '', end: '' })

/**
 * Converts a date range to two request fields. An empty date becomes undefined. `time_type` decides the names of the fields:
 * - `recordDate`: `start_time` and `end_time`
 * - `entryTime`: `start_time1` and `end_time1`
 * The result doesn't contain `time_type`.
 */
export function dateRangeRequestFields({ time_type, start, end }: DateRange) {
  const suffix = Number(time_type) === dateTypes.entryTime ? '1' : ''
  return { [`start_time${suffix}`]: start || undefined, [`end_time${suffix}`]: end || undefined }
}
