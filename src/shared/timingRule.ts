type Code = number | string

/** Recurrence rule of a timed task. Only the fields of the current mode apply; the others may have values, too. */
export interface TimingRule {
  /** 1: every `frequency` days. 2: on the weekdays of `day_of_week`. 3: every `frequency` months, on `repeat_day`. */
  rule_mode: Code
  /** Number of days or months from one booking to the next. */
  frequency: Code
  /** Weekdays from 0 for Sunday to 6 for Saturday, such as '1,3,5'. */
  day_of_week: string
  /** Day of the month. */
  repeat_day: Code
  /** First and last day on which the task may book. */
  start_time: string
  end_time: string
}

export const ruleModeLabels: Record<number, string> = { 1: '按日', 2: '按周', 3: '按月' }
const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

/**
 * Returns an error message if the recurrence rule of a scheduled bill is invalid, else undefined. The rule must start after
 * `today`.
 */
export function validateTimingRule(rule: TimingRule, today: string): string | undefined {
  const mode = Number(rule.rule_mode)
  if (!rule.start_time || !rule.end_time) return '时间不能为空'
  if (rule.end_time <= rule.start_time) return '结束时间要大于开始时间'
  if (rule.start_time <= today) return '开始时间必须大于今天'
  if (mode === 2) return rule.day_of_week === '' ? '请选择重复的日期' : undefined
  if (!Number(rule.frequency)) return '请填写频率'
  if (mode === 3 && !Number(rule.repeat_day)) return '请填写重复日期'
}

/**
 * Describes the recurrence rule of a scheduled bill with its period: "按日 | 每3天重复 | 2026-01-01 至 2026-12-31". Two parameters
 * change the text of weekly rules:
 * - `sunday`: the name of Sunday, by default "周日".
 * - `before`: a text to insert before "重复", such as a space.
 */
export function formatTimingRule(rule: TimingRule, { sunday = weekdays[0], before = '' } = {}): string {
  const { frequency, repeat_day, day_of_week, start_time, end_time } = rule
  const period = `${start_time} 至 ${end_time}`
  const days = () =>
    String(day_of_week)
      .split(',')
      .map((day) => (day === '0' ? sunday : (weekdays[Number(day)] ?? '')))
  const texts: Record<number, () => string> = {
    1: () => `按日 | 每${frequency}天重复 | ${period}`,
    2: () => `按周 | ${days().join()}${before}重复 | ${period}`,
    3: () => `按月每隔${frequency}月重复 | 每逢${repeat_day}日重复 | ${period}`,
  }
  return texts[Number(rule.rule_mode)]?.() ?? ''
}

/** Describes briefly when a scheduled bill is booked: "每月1日", "每2天" or "每周一、周五". Returns '' for an incomplete rule. */
export function summarizeTimingRule({ rule_mode, frequency, repeat_day, day_of_week }: TimingRule): string {
  const [times, day] = [Number(frequency), Number(repeat_day)]
  const every = (one: string, unit: string) => `每${times > 1 ? `${times}${unit}` : one}`
  if (Number(rule_mode) === 2) {
    const days = day_of_week ? day_of_week.split(',').map((each) => weekdays[Number(each)]) : []
    return days.length ? `每${days.join('、')}` : ''
  }
  if (!(times > 0)) return ''
  if (Number(rule_mode) === 1) return every('天', '天')
  return day > 0 ? `${every('月', '个月')}${day}日` : ''
}
