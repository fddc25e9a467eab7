import { validateTimingRule, type TimingRule } from '../../../src/shared/timingRule'
import { refuse } from '../../core'
import { dayOf, series } from '../../records/basics/series'

/** More would take a file of their own: one a day for over ten years. */
const most = 4000

/** Every day of a rule on which it books, the first and the last day counted in. A rule that gives none is refused. */
export function datesOf(rule: TimingRule, today: string): string[] {
  const trouble = validateTimingRule(rule, today)
  if (trouble) refuse(trouble)
  const { start_time, end_time } = rule
  const whole = (value: number | string) => Number.isInteger(Number(value)) && Number(value) > 0
  const mode = Number(rule.rule_mode)
  if (mode !== 2 && !whole(rule.frequency)) refuse('频率应为大于0的整数')
  if (mode === 3 && (!whole(rule.repeat_day) || Number(rule.repeat_day) > 31))
    refuse('重复日期应为1至31之间的整数')

  const dates: string[] = []
  const last = Date.parse(end_time.slice(0, 10))
  for (const time of series[mode]?.(rule) ?? []) {
    // Far steps lead to days that no calendar has.
    if (!(time <= last)) break
    const date = dayOf(time)
    if (dates.length === most) refuse(`期数不能大于${most},请缩短时间段`)
    if (date >= start_time) dates.push(date)
  }
  return dates.length ? dates : refuse('该时间段内没有符合规则的日期')
}
