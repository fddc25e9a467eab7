import { expect, test } from 'vitest'
import { summarizeTimingRule, type TimingRule, formatTimingRule, validateTimingRule } from './timingRule'

const rule: TimingRule = {
  rule_mode: 1,
  frequency: '3',
  day_of_week: '0,3',
  repeat_day: '15',
  start_time: '2024-01-02',
  end_time: '2024-12-31',
}

test.each<[Partial<TimingRule>, string | undefined]>([
  [{}, undefined],
  [{ start_time: '' }, '时间不能为空'],
  [{ end_time: rule.start_time }, '结束时间要大于开始时间'],
  [{ start_time: '2024-01-01' }, '开始时间必须大于今天'],
  [{ frequency: '0' }, '请填写频率'],
  [{ rule_mode: 2, frequency: '', day_of_week: '0' }, undefined],
  [{ rule_mode: 2, day_of_week: '' }, '请选择重复的日期'],
  [{ rule_mode: 3, frequency: '' }, '请填写频率'],
  [{ rule_mode: 3, repeat_day: '' }, '请填写重复日期'],
])('the message for %o is %s', (changes, message) => {
  expect(validateTimingRule({ ...rule, ...changes }, '2024-01-01')).toBe(message)
})

test('describes a rule for forms and for the detail page', () => {
  const period = '2024-01-02 至 2024-12-31'
  const shown = { sunday: '周天', before: ' ' }
  expect(formatTimingRule(rule)).toBe(`按日 | 每3天重复 | ${period}`)
  expect(formatTimingRule({ ...rule, rule_mode: 2 })).toBe(`按周 | 周日,周三重复 | ${period}`)
  expect(formatTimingRule({ ...rule, rule_mode: 2 }, shown)).toBe(`按周 | 周天,周三 重复 | ${period}`)
  expect(formatTimingRule({ ...rule, rule_mode: 3 }, shown)).toBe(
    `按月每隔3月重复 | 每逢15日重复 | ${period}`,
  )
})

test('describes in short when a rule books', () => {
  const meanings = [
    {},
    { frequency: 1 },
    { frequency: '' },
    { rule_mode: 2 },
    { rule_mode: 2, day_of_week: '' },
    { rule_mode: 3, frequency: 1, repeat_day: 1 },
    { rule_mode: 3 },
  ].map((changes) => summarizeTimingRule({ ...rule, ...changes }))
  expect(meanings).toEqual(['每3天', '每天', '', '每周日、周三', '', '每月1日', '每3个月15日'])
})
