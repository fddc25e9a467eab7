import type { SaveCheck } from '@/components/save/useSave'

/** Interval of instalments (a value of `periodUnits`), and their number. */
export interface Instalments {
  dividePeriodValue: number | string
  dividePeriodNum: number | string
}

/** Intervals of instalments (`dividePeriodValue`). */
export const instalmentIntervals = { month: 1, week: 2, quarter: 3, year: 4 } as const
export const periodUnits = [
  { label: '月', value: instalmentIntervals.month },
  { label: '周', value: instalmentIntervals.week },
  { label: '季度', value: instalmentIntervals.quarter },
  { label: '年', value: instalmentIntervals.year },
]

/**
 * Returns the save checks for instalments: interval and number are required, and at most 120 instalments are allowed. Call
 * it at each save.
 */
export const instalmentChecks = ({ dividePeriodValue, dividePeriodNum }: Instalments): SaveCheck[] => [
  [!Number(dividePeriodValue), '请选择分摊周期'],
  [!Number(dividePeriodNum), '请选择分摊期数'],
  [Number(dividePeriodNum) > 120, '分摊期数不能大于120'],
]

/** Returns the query for the page that lists the instalments: their interval and number. */
export const instalmentPageQuery = ({ dividePeriodValue, dividePeriodNum }: Instalments) => ({
  dividePeriodValue,
  dividePeriodName: periodUnits.find(({ value }) => value === Number(dividePeriodValue))?.label,
  dividePeriodNum,
})
