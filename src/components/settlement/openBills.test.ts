import { expect, test } from 'vitest'
import { settlementRequestFields } from './settledBills'
import {
  allocateTotal,
  normalizeSettledAmounts,
  maxSettledAmount,
  toOpenBills,
  settlementError,
  sumOpenAmounts,
} from './openBills'

const bills = (...balances: number[]) =>
  toOpenBills(balances.map((amount_balance, id) => ({ id, amount: 100, amount_balance })))
const amounts = (rows: ReturnType<typeof bills>) => rows.map(({ select_amount }) => select_amount)

test.each<[total: number | string, balances: number[], expected: number[]]>([
  [60, [50, 30, 20], [50, 10, 0]],
  [150, [100, 80, 50], [100, 50, 0]],
  ['', [50, 30], [0, 0]],
  [30, [-20, 0, 10, 40], [0, 0, 10, 20]],
  [0.3, [0.1, 0.1, 0.1], [0.1, 0.1, 0.1]],
  [1000, [50.05, 30], [50.05, 30]],
])('a total of %s is allocated to the bills in their order', (total, balances, expected) => {
  const rows = bills(...balances)
  rows[0]!.select_amount = '7'
  allocateTotal(rows, total)
  expect(amounts(rows)).toEqual(expected)
})

test('the amount of a bill is limited by its open amount and by the amounts of the others', () => {
  const rows = bills(100, 80, -5)
  rows[0]!.select_amount = '100'
  expect(rows.map((row) => maxSettledAmount(row, rows))).toEqual([100, 80, 0])
  expect(maxSettledAmount(rows[1]!, rows, 150)).toBe(50)
  expect(sumOpenAmounts(rows)).toBe(175)
})

const refusals = { exceedsOpenAmount: '超出', nothingSettled: '没有' }
test.each<[chosen: (number | string)[], limit: number | undefined, error: string | undefined]>([
  [['', 0], undefined, '没有'],
  [[10, -5], undefined, '填写金额不能小于0 '],
  [[50.01, ''], undefined, '超出'],
  [['', 30], undefined, undefined],
  [[50, 30], 79.99, '核销列表项总额不能大于可核销总额'],
  [[0.1, 0.2], 0.3, undefined],
])('%s of open amounts 50 and 30, with the limit %s', (chosen, limit, error) => {
  const rows = bills(50, 30)
  chosen.forEach((amount, index) => (rows[index]!.select_amount = amount))
  expect(settlementError(rows, refusals, limit)).toBe(error)
})

test('returns all rows, and sends their amounts as numbers', () => {
  const rows = bills(50, 30, 20)
  rows[1]!.select_amount = '12.50'
  expect(amounts(normalizeSettledAmounts(rows))).toEqual(['', 12.5, ''])
  expect(settlementRequestFields(normalizeSettledAmounts(rows))).toEqual({
    cancellation_ids: '0,1,2',
    cancellation_amount: '0,12.5,0',
  })
})
