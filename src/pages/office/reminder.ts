import { fromToday, getMonthEndDate, getMonthStartDate } from '@/common/dates'

const toOptions = (...labels: [value: number, label: string][]) =>
  labels.map(([value, label]) => ({ value, label }))

export const intervalOptions = toOptions([1, '每天'], [2, '每周'], [3, '每月'], [4, '每季度'], [5, '每年'])
export const statusOptions = toOptions([1, '待处理'], [2, '已处理'])
export const repeatOptions = toOptions([1, '是'], [0, '否'])

/** Returns the label of the option with this value, or ''. */
export const optionLabel = (options: typeof statusOptions, value: number) =>
  options.find((option) => option.value === value)?.label ?? ''

/**
 * Returns the first and the last date of a period:
 * - 1: today.
 * - 2: this week, from Sunday to the Sunday after it (8 days).
 * - 3: this month.
 * - others: two empty texts, for all dates.
 */
export function periodDates(period: number): [from: string, to: string] {
  const sunday = -new Date().getDay()
  const periods: Record<number, [string, string]> = {
    1: [fromToday(0), fromToday(0)],
    2: [fromToday(sunday), fromToday(sunday + 7)],
    3: [getMonthStartDate(), getMonthEndDate()],
  }
  return periods[period] ?? ['', '']
}
