/** What a schedule creates (`timing_type`). */
export const timingTypes = { income: 1, expense: 2, receivable: 3, payable: 4 } as const
export type TimingType = (typeof timingTypes)[keyof typeof timingTypes]

/** How a schedule or reminder recurs (`rule_mode`): every few days, on some weekdays, or every few months. */
export const ruleModes = { days: 1, weekdays: 2, months: 3 } as const

/** Whether a request only calculates the dates of a schedule, or saves it (`submit_type`). */
export const submitTypes = { preview: 1, save: 2 } as const
export type SubmitType = (typeof submitTypes)[keyof typeof submitTypes]

type Code = number | string

/** Recurrence rule of a timed task. Only the fields of the current mode apply; the others may have values, too. */
export interface TimingRule {
  /** A code from `ruleModes`: every `frequency` days, on `day_of_week`, or every `frequency` months on `repeat_day`. */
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

export const ruleModeLabels: Record<number, string> = {
  [ruleModes.days]: '按日',
  [ruleModes.weekdays]: '按周',
  [ruleModes.months]: '按月',
}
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
  if (mode === ruleModes.weekdays) return rule.day_of_week === '' ? '请选择重复的日期' : undefined
  if (!Number(rule.frequency)) return '请填写频率'
  if (mode === ruleModes.months && !Number(rule.repeat_day)) return '请填写重复日期'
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
  const weekdayNames = String(day_of_week)
    .split(',')
    .map((day) => (day === '0' ? sunday : (weekdays[Number(day)] ?? '')))
  const textsByMode: Record<number, string> = {
    [ruleModes.days]: `按日 | 每${frequency}天重复 | ${period}`,
    [ruleModes.weekdays]: `按周 | ${weekdayNames.join()}${before}重复 | ${period}`,
    [ruleModes.months]: `按月每隔${frequency}月重复 | 每逢${repeat_day}日重复 | ${period}`,
  }
  return textsByMode[Number(rule.rule_mode)] ?? ''
}

/** Describes briefly when a scheduled bill is booked: "每月1日", "每2天" or "每周一、周五". Returns '' for an incomplete rule. */
export function summarizeTimingRule({ rule_mode, frequency, repeat_day, day_of_week }: TimingRule): string {
  if (Number(rule_mode) === ruleModes.weekdays) {
    const weekdayNames = day_of_week ? day_of_week.split(',').map((day) => weekdays[Number(day)]) : []
    return weekdayNames.length ? `每${weekdayNames.join('、')}` : ''
  }
  const [interval, dayOfMonth] = [Number(frequency), Number(repeat_day)]
  if (!(interval > 0)) return ''
  const intervalText = interval > 1 ? String(interval) : ''
  if (Number(rule_mode) === ruleModes.days) return `每${intervalText}天`
  const months = interval > 1 ? `${interval}个月` : '月'
  return dayOfMonth > 0 ? `每${months}${dayOfMonth}日` : ''
}
