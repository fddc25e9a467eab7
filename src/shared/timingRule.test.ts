import { expect, test } from 'vitest'
import { ruleMeaning, type TimingRule, ruleText, ruleTrouble } from './timingRule'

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
])('%o is told: %s', (changes, told) => {
  expect(ruleTrouble({ ...rule, ...changes }, '2024-01-01')).toBe(told)
})

test('a rule reads as forms and as the task’s detail write it', () => {
  const period = '2024-01-02 至 2024-12-31'
  const shown = { sunday: '周天', before: ' ' }
  expect(ruleText(rule)).toBe(`按日 | 每3天重复 | ${period}`)
  expect(ruleText({ ...rule, rule_mode: 2 })).toBe(`按周 | 周日,周三重复 | ${period}`)
  expect(ruleText({ ...rule, rule_mode: 2 }, shown)).toBe(`按周 | 周天,周三 重复 | ${period}`)
  expect(ruleText({ ...rule, rule_mode: 3 }, shown)).toBe(`按月每隔3月重复 | 每逢15日重复 | ${period}`)
})

test('what is typed is told at once as one would say it', () => {
  const meanings = [
    {},
    { frequency: 1 },
    { frequency: '' },
    { rule_mode: 2 },
    { rule_mode: 2, day_of_week: '' },
    { rule_mode: 3, frequency: 1, repeat_day: 1 },
    { rule_mode: 3 },
  ].map((changes) => ruleMeaning({ ...rule, ...changes }))
  expect(meanings).toEqual(['每3天', '每天', '', '每周日、周三', '', '每月1日', '每3个月15日'])
})
