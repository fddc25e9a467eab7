import { validateTimingRule, type TimingRule, ruleModes } from '../../../src/shared/timingRule'
import { refuse } from '../../core'
import { toDateText, recurringDaysByMode } from '../../records/masterData/recurringDays'

/** One occurrence a day for more than ten years. */
const maxOccurrences = 4000

/**
 * Returns the dates (YYYY-MM-DD) on which a schedule creates a bill or debt. Throws a refusal in these cases:
 * - The rule is invalid, or doesn't start after `today`.
 * - The rule gives no date, or more than 4000.
 */
export function scheduleDates(rule: TimingRule, today: string): string[] {
  const error = validateTimingRule(rule, today)
  if (error) refuse(error)
  const { start_time, end_time } = rule
  const isPositiveInteger = (value: number | string) => Number.isInteger(Number(value)) && Number(value) > 0
  const mode = Number(rule.rule_mode)
  if (mode !== ruleModes.weekdays && !isPositiveInteger(rule.frequency)) refuse('频率应为大于0的整数')
  if (mode === ruleModes.months && (!isPositiveInteger(rule.repeat_day) || Number(rule.repeat_day) > 31))
    refuse('重复日期应为1至31之间的整数')

  const dates: string[] = []
  const last = Date.parse(end_time.slice(0, 10))
  for (const time of recurringDaysByMode[mode]?.(rule) ?? []) {
    // With a very large frequency, the next time is NaN.
    if (!(time <= last)) break
    const date = toDateText(time)
    if (dates.length === maxOccurrences) refuse(`期数不能大于${maxOccurrences},请缩短时间段`)
    if (date >= start_time) dates.push(date)
  }
  return dates.length ? dates : refuse('该时间段内没有符合规则的日期')
}
