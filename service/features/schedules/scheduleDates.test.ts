import { expect, test } from 'vitest'
import { scheduleDates } from './scheduleDates'

const rule = {
  rule_mode: 1,
  frequency: '',
  day_of_week: '',
  repeat_day: '',
  start_time: '2024-01-02',
  end_time: '2024-12-31',
}
const dates = (changes: Partial<typeof rule> & { frequency?: string | number; repeat_day?: string }) =>
  scheduleDates({ ...rule, ...changes }, '2024-01-01')

test.each([
  [
    'every 10 days, including the first and the last day',
    { frequency: '10', end_time: '2024-02-01' },
    ['2024-01-02', '2024-01-12', '2024-01-22', '2024-02-01'],
  ],
  [
    'Sundays and Wednesdays, with invalid values for the other modes',
    { rule_mode: 2, day_of_week: '0,3', frequency: '0', repeat_day: '45', end_time: '2024-01-14' },
    ['2024-01-03', '2024-01-07', '2024-01-10', '2024-01-14'],
  ],
  [
    'every month on the 31st, or the last day',
    { rule_mode: 3, frequency: '1', repeat_day: '31', end_time: '2024-04-30' },
    ['2024-01-31', '2024-02-29', '2024-03-31', '2024-04-30'],
  ],
  [
    'every quarter on the 1st, starting with the next 1st',
    { rule_mode: 3, frequency: '3', repeat_day: '1', end_time: '2024-09-01' },
    ['2024-02-01', '2024-05-01', '2024-08-01'],
  ],
  [
    'the last day of the month, if the rule begins on it',
    { rule_mode: 3, frequency: '12', repeat_day: '31', start_time: '2024-02-29', end_time: '2025-03-01' },
    ['2024-02-29', '2025-02-28'],
  ],
  ['a frequency beyond the range of dates', { frequency: '999999999999' }, ['2024-01-02']],
  [
    'a frequency of several thousand years',
    { rule_mode: 3, frequency: '60000', repeat_day: '5', end_time: '9999-12-31' },
    ['2024-01-05', '7024-01-05'],
  ],
])('%s', (_, changes, expected) => {
  expect(dates(changes)).toEqual(expected)
})

test.each([
  ['频率应为大于0的整数', { frequency: '1.5' }],
  ['频率应为大于0的整数', { frequency: '-2' }],
  ['请填写频率', { frequency: '' }],
  ['重复日期应为1至31之间的整数', { rule_mode: 3, frequency: '1', repeat_day: '45' }],
  ['没有符合规则的日期', { rule_mode: 3, frequency: '1', repeat_day: '20', end_time: '2024-01-10' }],
  ['没有符合规则的日期', { rule_mode: 2, day_of_week: '8' }],
  ['请缩短时间段', { frequency: '1', end_time: '2099-12-31' }],
])('refuses a rule: %s', (message, changes) => {
  expect(() => dates(changes)).toThrow(message)
})
