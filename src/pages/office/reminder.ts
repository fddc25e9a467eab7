import { reminderPeriods, reminderStatuses, reminderIntervals } from '@/shared/office'
import { fromToday, getMonthEndDate, getMonthStartDate } from '@/common/dates'

const toOptions = (...labels: [value: number, label: string][]) =>
  labels.map(([value, label]) => ({ value, label }))

export const intervalOptions = toOptions(
  [reminderIntervals.day, '每天'],
  [reminderIntervals.week, '每周'],
  [reminderIntervals.month, '每月'],
  [reminderIntervals.quarter, '每季度'],
  [reminderIntervals.year, '每年'],
)
export const statusOptions = toOptions(
  [reminderStatuses.pending, '待处理'],
  [reminderStatuses.done, '已处理'],
)
export const repeatOptions = toOptions([1, '是'], [0, '否'])

/** Returns the label of the option with this value, or ''. */
export const optionLabel = (options: typeof statusOptions, value: number) =>
  options.find((option) => option.value === value)?.label ?? ''

/**
 * Returns the first and the last date of a period, a code from `reminderPeriods`. A week is from Sunday to the Sunday after
 * it (8 days). Returns two empty texts for all dates.
 */
export function periodDates(period: number): [from: string, to: string] {
  const sunday = -new Date().getDay()
  const periods: Record<number, [string, string]> = {
    [reminderPeriods.today]: [fromToday(0), fromToday(0)],
    [reminderPeriods.week]: [fromToday(sunday), fromToday(sunday + 7)],
    [reminderPeriods.month]: [getMonthStartDate(), getMonthEndDate()],
  }
  return periods[period] ?? ['', '']
}
