import { fromToday, getMonthEndDate, getMonthStartDate } from '@/common/dates'

const options = (...labels: [value: number, label: string][]) =>
  labels.map(([value, label]) => ({ value, label }))

export const frequencies = options([1, '每天'], [2, '每周'], [3, '每月'], [4, '每季度'], [5, '每年'])
export const states = options([1, '待处理'], [2, '已处理'])
export const repeats = options([1, '是'], [0, '否'])

export const textOf = (among: typeof states, code: number) =>
  among.find(({ value }) => value === code)?.label ?? ''

/** The first and the last day of a period of the list: 1 today, 2 this week until the next Sunday, 3 this month. */
export function daysOf(period: number): [from: string, to: string] {
  const sunday = -new Date().getDay()
  const periods: Record<number, [string, string]> = {
    1: [fromToday(0), fromToday(0)],
    2: [fromToday(sunday), fromToday(sunday + 7)],
    3: [getMonthStartDate(), getMonthEndDate()],
  }
  return periods[period] ?? ['', '']
}
