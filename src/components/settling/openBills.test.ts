import { expect, test } from 'vitest'
import { cancellationLists } from './cancellation'
import { allocate, handedOver, mostOf, openBills, refusalOf, sumOpen } from './openBills'

const bills = (...balances: number[]) =>
  openBills(balances.map((amount_balance, id) => ({ id, amount: 100, amount_balance })))
const amounts = (rows: ReturnType<typeof bills>) => rows.map(({ select_amount }) => select_amount)

test.each<[total: number | string, balances: number[], expected: number[]]>([
  [60, [50, 30, 20], [50, 10, 0]],
  [150, [100, 80, 50], [100, 50, 0]],
  ['', [50, 30], [0, 0]],
  [30, [-20, 0, 10, 40], [0, 0, 10, 20]],
  [0.3, [0.1, 0.1, 0.1], [0.1, 0.1, 0.1]],
  [1000, [50.05, 30], [50.05, 30]],
])('%s is spread over the bills in their order', (total, balances, expected) => {
  const rows = bills(...balances)
  rows[0]!.select_amount = '7'
  allocate(rows, total)
  expect(amounts(rows)).toEqual(expected)
})

test('what is typed is held to what is open, and to the room that the others leave', () => {
  const rows = bills(100, 80, -5)
  rows[0]!.select_amount = '100'
  expect(rows.map((row) => mostOf(row, rows))).toEqual([100, 80, 0])
  expect(mostOf(rows[1]!, rows, 150)).toBe(50)
  expect(sumOpen(rows)).toBe(175)
})

const refusals = { beyond: '超出', nothing: '没有' }
test.each<[chosen: (number | string)[], limit: number | undefined, told: string | undefined]>([
  [['', 0], undefined, '没有'],
  [[10, -5], undefined, '填写金额不能小于0 '],
  [[50.01, ''], undefined, '超出'],
  [['', 30], undefined, undefined],
  [[50, 30], 79.99, '核销列表项总额不能大于可核销总额'],
  [[0.1, 0.2], 0.3, undefined],
])('%s of 50 and 30 within %s', (chosen, limit, told) => {
  const rows = bills(50, 30)
  chosen.forEach((amount, index) => (rows[index]!.select_amount = amount))
  expect(refusalOf(rows, refusals, limit)).toBe(told)
})

test('every row is handed over, and sent as a plain number', () => {
  const rows = bills(50, 30, 20)
  rows[1]!.select_amount = '12.50'
  expect(amounts(handedOver(rows))).toEqual(['', 12.5, ''])
  expect(cancellationLists(handedOver(rows))).toEqual({
    cancellation_ids: '0,1,2',
    cancellation_amount: '0,12.5,0',
  })
})
