import type { Check } from '@/components/save/useSave'

export interface Instalments {
  dividePeriodValue: number | string
  dividePeriodNum: number | string
}

export const periodUnits = [
  { label: '月', value: 1 },
  { label: '周', value: 2 },
  { label: '季度', value: 3 },
  { label: '年', value: 4 },
]

export const instalmentChecks = ({ dividePeriodValue, dividePeriodNum }: Instalments): Check[] => [
  [!Number(dividePeriodValue), '请选择分摊周期'],
  [!Number(dividePeriodNum), '请选择分摊期数'],
  [Number(dividePeriodNum) > 120, '分摊期数不能大于120'],
]

/** The instalments in the hand-over to the page that shows them one by one. */
export const instalmentFields = ({ dividePeriodValue, dividePeriodNum }: Instalments) => ({
  dividePeriodValue,
  dividePeriodName: periodUnits.find(({ value }) => value === Number(dividePeriodValue))?.label,
  dividePeriodNum,
})
