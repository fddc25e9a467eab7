import { expect, test } from 'vitest'
import { leftOf, refundOf } from './refunds'

test('returns in steps take carriage and discount along with their goods, and the last takes what is left', () => {
  const order = {
    carriage: '10.00',
    discount_amount: '25.00',
    product_list: [
      { id: 1, quantity: 3, amount: 30 },
      { id: 2, quantity: '2', amount: 70 },
    ],
  }
  const taken = { carriage: 0, discount_amount: 0 }
  const steps = [
    [{ 1: 1 }, { carriage: 1, discount_amount: 2.5 }],
    [
      { 1: 1, 2: 1 },
      { carriage: 4.5, discount_amount: 11.25 },
    ],
    [
      { 1: 1, 2: 1 },
      { carriage: 4.5, discount_amount: 11.25 },
    ],
  ] as const
  const gone: Record<number, number> = {}
  for (const [goods, expected] of steps) {
    const left = leftOf({
      ...order,
      refund_carriage: taken.carriage,
      refund_discount_amount: taken.discount_amount,
      product_list: order.product_list.map((line) => ({ ...line, refund_quantity: gone[line.id] })),
    })
    const lines = Object.entries(goods).map(([gid, value_num]) => ({ gid, value_num }))
    const back = refundOf(left, lines as never)
    expect(back).toEqual(expected)
    taken.carriage += back.carriage
    taken.discount_amount += back.discount_amount
    for (const [id, count] of Object.entries(goods)) gone[Number(id)] = (gone[Number(id)] ?? 0) + count
  }
  expect(taken).toEqual({ carriage: 10, discount_amount: 25 })
  expect(refundOf(leftOf(order), [])).toEqual({ carriage: 0, discount_amount: 0 })
})
