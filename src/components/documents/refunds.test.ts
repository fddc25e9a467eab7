import { expect, test } from 'vitest'
import type { GoodsLine } from '../lines/mergeLines'
import { besides, leftOf, refundOf } from './refunds'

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

test('what is picked beyond what is left of a sale comes back besides it, once', () => {
  const line = (id: number, value_num: number, gid?: number): GoodsLine => ({
    id,
    product_name: `P${id}`,
    unit: '个',
    value_num,
    ...(gid && { gid, refund_quantity: 1 }),
  })
  const order = { product_list: [{ id: 71, product_id: 7, unit: '个', quantity: 3 }] }
  const lineOf = ({ id, product_id, quantity }: Record<string, any>) => line(product_id, quantity, id)
  // Two of three had been left in the form.
  expect(besides(order, [line(7, 3, 71), line(8, 5)], lineOf)).toEqual([line(7, 3, 71), line(8, 5)])
  const first = besides(order, [line(7, 4, 71), line(8, 5)], lineOf)
  expect(first).toEqual([line(7, 3, 71), line(8, 5), line(7, 1)])
  expect(besides(order, [line(7, 5, 71), ...first.slice(1)], lineOf)).toEqual([
    line(7, 3, 71),
    line(8, 5),
    line(7, 3),
  ])
  // What was removed from the return, and is picked anew, is the sale's again.
  expect(besides(order, [line(8, 5), line(7, 4)], lineOf)).toEqual([line(8, 5), line(7, 3, 71), line(7, 1)])
})
