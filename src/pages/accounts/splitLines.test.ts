import { expect, test } from 'vitest'
import type { AccountItem } from './accounts'
import {
  type SplitLine,
  calculateLineCharge,
  createSplitLines,
  splitError,
  sumCharges,
  sumAmounts,
} from './splitLines'

const rule = {
  charge_name: '刷卡',
  charge_rate: 0.6,
  is_advance: 1,
  cumulative_amount: 2,
  max_amount: 5,
  min_amount: 1,
}
const accounts: AccountItem[] = [
  { category_id: 1, category_name: '现金', charge_id: 0, charge_info: '' },
  { category_id: 2, category_name: '银行卡', charge_id: 9, charge_info: rule },
]
const sold = { category_id: 5, category_name: '销售收入' }

test('lines contain all accounts and the values of an earlier split', () => {
  const [cash, card] = createSplitLines(accounts, [], { hasChargeRules: true })
  expect(cash).toMatchObject({ bill_money: '', charge_id: 0, handling_charge_switch: 0, charge_name: '' })
  expect(card).toMatchObject({
    charge_id: 9,
    handling_charge_switch: 1,
    charge_name: '刷卡',
    charge_info: rule,
  })

  const earlier = [
    {
      ...card!,
      paytype_id: 2,
      paytype_name: '旧名',
      bill_money: '80',
      charge_money: '1.5',
      charge_id: 0,
      ...sold,
    },
    { ...card!, paytype_id: 3, bill_money: '7' },
  ]
  const again = createSplitLines(accounts, earlier, { hasChargeRules: true })
  expect(again).toEqual([cash, { ...earlier[0], paytype_id: 2, paytype_name: '银行卡' }])
  expect([sumAmounts(again), sumCharges(again)]).toEqual([80, 1.5])

  const paid = createSplitLines(accounts, earlier, { hasChargeRules: false })[1]!
  expect(paid).toMatchObject({ bill_money: '80', charge_money: '1.5' })
  expect(paid).not.toHaveProperty('charge_id')
})

test('charges a line by its own rule, or nothing without one', () => {
  const [cash, card] = createSplitLines(accounts, [], { hasChargeRules: true }) as [SplitLine, SplitLine]
  expect(calculateLineCharge({ ...card, bill_money: '1000' })).toBe(5)
  expect(calculateLineCharge({ ...card, bill_money: 10 })).toBe(2.06)
  expect(calculateLineCharge({ ...card, bill_money: '1000', charge_id: 0 })).toBe(0)
  expect(calculateLineCharge({ ...cash, bill_money: '1000' })).toBe(0)
})

const income = { max_money: 0, hasChargeRules: true, hasCategories: true }
const expense = { ...income, hasChargeRules: false }
const plain = { ...expense, hasCategories: false }
type Part = Partial<SplitLine>

test.each<[rules: typeof income, cash: Part, card: Part, error: string]>([
  [income, {}, { ...sold, bill_money: '0' }, '请填写账户金额'],
  [income, { ...sold, bill_money: 300 }, { ...sold, bill_money: '200.5' }, ''],
  [{ ...plain, max_money: 500 }, { bill_money: 300 }, { bill_money: '200' }, ''],
  [{ ...plain, max_money: 500 }, { bill_money: 300 }, { bill_money: '200.5' }, '账户总额不能大于500'],
  [income, { ...sold, bill_money: 10 }, { charge_money: '2' }, '银行卡输入金额不能小于手续费'],
  [income, { ...sold, bill_money: 10 }, { charge_money: '2', handling_charge_switch: 0 }, ''],
  [plain, { bill_money: 10, charge_money: '20', handling_charge_switch: 1 }, {}, ''],
  [expense, { bill_money: 10 }, {}, '现金分类不能为空'],
  [expense, { ...sold, bill_money: 10, have_child: 1 }, {}, '现金二级分类不能为空'],
  [expense, { ...sold, bill_money: 10, have_child: 1, category_name2: '门店' }, {}, ''],
])('%j: %j and %j give "%s"', (rules, cash, card, error) => {
  const lines = createSplitLines(accounts, [], { hasChargeRules: rules.hasChargeRules })
  const parts = [cash, card]
  expect(
    splitError(
      lines.map((line, index) => ({ ...line, ...parts[index] })),
      rules,
    ),
  ).toBe(error)
})
