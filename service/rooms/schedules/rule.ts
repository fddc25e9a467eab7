import { ruleTrouble, type TimingRule } from '../../../src/common/timingRule'
import { refuse } from '../../books'

/** More would take a file of their own: one a day for over ten years. */
const most = 4000

const textOf = (time: number) => new Date(time).toISOString().slice(0, 10)
const partsOf = (date: string) => date.split('-').map(Number) as [year: number, month: number, day: number]

/** Every day of a rule on which it books, the first and the last day counted in. A rule that gives none is refused. */
export function datesOf(rule: TimingRule, today: string): string[] {
  const trouble = ruleTrouble(rule, today)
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
    const date = textOf(time)
    if (dates.length === most) refuse(`期数不能大于${most},请缩短时间段`)
    if (date >= start_time) dates.push(date)
  }
  return dates.length ? dates : refuse('该时间段内没有符合规则的日期')
}

/** The days of each mode from the rule's first day on, without an end. */
const series: Record<number, (rule: TimingRule) => Generator<number>> = {
  *1({ start_time, frequency }) {
    const [year, month, day] = partsOf(start_time)
    for (let step = 0; ; step++) yield Date.UTC(year, month - 1, day + step * Number(frequency))
  },
  *2({ start_time, day_of_week }) {
    const [year, month, day] = partsOf(start_time)
    const chosen = new Set(day_of_week.split(',').map(Number))
    if (![...chosen].some((weekday) => weekday >= 0 && weekday <= 6)) return
    for (let step = 0; ; step++) {
      const time = Date.UTC(year, month - 1, day + step)
      if (chosen.has(new Date(time).getUTCDay())) yield time
    }
  },
  /** The first time on the next such day, then every so many months; a month that is too short books on its last day. */
  *3({ start_time, frequency, repeat_day }) {
    const [year, month, day] = partsOf(start_time)
    const dayIn = (months: number) =>
      Math.min(Number(repeat_day), new Date(Date.UTC(year, month + months, 0)).getUTCDate())
    for (let step = dayIn(0) < day ? 1 : 0; ; step += Number(frequency))
      yield Date.UTC(year, month - 1 + step, dayIn(step))
  },
}
