import { expect, test } from 'vitest'
import { type ChargeRule, chargeFormula, describeChargeRule, calculateCharge } from './chargeRule'

const rule = (charge_rate: number | string, [added, max, min]: (number | string)[] = [], is_advance = 1) =>
  ({
    charge_name: '',
    charge_rate,
    is_advance,
    cumulative_amount: added ?? 0,
    max_amount: max ?? 0,
    min_amount: min ?? 0,
  }) satisfies ChargeRule

test.each<[amount: unknown, charge: number, ChargeRule?]>([
  [1000, 6, rule(0.6)],
  [333.33, 2, rule(0.6)],
  ['1234.56', 4.69, rule('0.38')],
  [100, 2, rule(0.6, [1, 5, 2])],
  [500, 4, rule(0.6, [1, 5, 2])],
  [1000, 5, rule('0.6', ['1.00', '5.00', '2.00'])],
  [1, 8, rule(0.6, [0, 5, 8])], // the minimum wins over the maximum
  [1000, 6, rule(0.6, [1, 5, 2], 0)],
  [0, 0, rule(0.6, [1, 5, 2])],
  ['', 0, rule(0.6, [1, 5, 2])],
  ['.', 0, rule(0.6, [1, 5, 2])],
  [-50, 0, rule(0.6, [1, 5, 2])],
  [100, 0, rule('', ['', '', ''])],
  [100, 0, undefined],
])('the charge of %j is %d', (amount, charge, by) => {
  expect(calculateCharge(amount, by)).toBe(charge)
})

test('describes a rule in words', () => {
  const full = rule(0.6, ['1.00', 5, 2])
  expect(describeChargeRule(full)).toBe('手续费 = 收款金额 x 0.006 + 1, 单笔最高金额: 5, 单笔最低金额: 2')
  expect(describeChargeRule({ ...full, is_advance: 0 })).toBe('手续费 = 收款金额 x 0.006')
  expect(describeChargeRule(rule(1.23456, [0, 0, 3]))).toBe('手续费 = 收款金额 x 0.0123, 单笔最低金额: 3')
  expect(chargeFormula(full)).toBe('手续费  =  收款金额  x  0.006 + 1.00')
  expect(chargeFormula({ ...full, is_advance: '0' })).toBe('手续费  =  收款金额  x  0.006')
})
