import { expect, test } from 'vitest'
import type { GoodsLine } from '../lines/mergeLines'
import { calculateFormTotals, lineRequestFields, toReturnLine } from './formLines'
import {
  linkReturnLines,
  maxReturnQuantity,
  toReturnableOrder,
  calculateReturnedCharges,
} from './returnLines'

test('partial returns refund carriage and discount in proportion, and the last one refunds the rest', () => {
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
    const left = toReturnableOrder({
      ...order,
      refund_carriage: taken.carriage,
      refund_discount_amount: taken.discount_amount,
      product_list: order.product_list.map((line) => ({ ...line, refund_quantity: gone[line.id] })),
    })
    const lines = Object.entries(goods).map(([gid, value_num]) => ({ gid, value_num }))
    const back = calculateReturnedCharges(left, lines as never)
    expect(back).toEqual(expected)
    taken.carriage += back.carriage
    taken.discount_amount += back.discount_amount
    for (const [id, count] of Object.entries(goods)) gone[Number(id)] = (gone[Number(id)] ?? 0) + count
  }
  expect(taken).toEqual({ carriage: 10, discount_amount: 25 })
  expect(calculateReturnedCharges(toReturnableOrder(order), [])).toEqual({ carriage: 0, discount_amount: 0 })
  // What was written off isn't paid back.
  expect(toReturnableOrder({ ...order, written_off: '-30.00' }).discount_amount).toBe(55)

  // The remote services only send the returned quantities.
  const product_list = [{ id: 1, quantity: 3, refund_quantity: 1, amount: 30 }, order.product_list[1]!]
  expect(toReturnableOrder({ ...order, product_list })).toMatchObject({ carriage: 9, discount_amount: 22.5 })
})

test('the return of the last goods contains the cents that earlier returns have lost, until it is changed', () => {
  const pricing = { name: 'sales', priceField: 'sale_price', taxRateField: 'sale_tax_rate' } as const
  const sold = { id: 71, product_id: 7, sale_price: 3.33, tax_rate: 13, quantity: 3, amount: 11.29 }
  const order = {
    product_list: [{ ...sold, refund_quantity: 2, tax_difference: '0.01', amount_difference: '0.01' }],
  }
  const line = toReturnLine(pricing, toReturnableOrder(order).product_list[0])
  const totals = (changes: object) => {
    const lines = [{ ...line, ...changes }]
    const { tax, amount } = lineRequestFields(pricing, lines[0]!)
    return [tax, amount, calculateFormTotals(pricing, lines).total]
  }
  expect(totals({})).toEqual([0.44, 3.77, 3.77])
  expect(totals({ sale_price: 3 })).toEqual([0.39, 3.39, 3.39])
  expect(totals({ value_num: 2 })).toEqual([0.87, 7.53, 7.53])
})

test('quantities above those of the sale become separate lines of the return', () => {
  const line = (id: number, value_num: number, gid?: number): GoodsLine => ({
    id,
    product_name: `P${id}`,
    unit: '个',
    value_num,
    ...(gid && { gid, refund_quantity: 1 }),
  })
  const order = { product_list: [{ id: 71, product_id: 7, unit: '个', quantity: 3 }] }
  const lineOf = ({ id, product_id, quantity }: Record<string, any>) => line(product_id, quantity, id)
  // The form had left two of three.
  expect(linkReturnLines(order, [line(7, 3, 71), line(8, 5)], lineOf)).toEqual([line(7, 3, 71), line(8, 5)])
  const first = linkReturnLines(order, [line(7, 4, 71), line(8, 5)], lineOf)
  expect(first).toEqual([line(7, 3, 71), line(8, 5), line(7, 1)])
  expect(linkReturnLines(order, [line(7, 5, 71), ...first.slice(1)], lineOf)).toEqual([
    line(7, 3, 71),
    line(8, 5),
    line(7, 3),
  ])
  // A line that was removed from the return and is picked again belongs to the order again.
  expect(linkReturnLines(order, [line(8, 5), line(7, 4)], lineOf)).toEqual([
    line(8, 5),
    line(7, 3, 71),
    line(7, 1),
  ])
})

test('bottles from a box that was sold come back at the price of the box', () => {
  const pricing = { name: 'sales', priceField: 'sale_price', taxRateField: 'sale_tax_rate' } as const
  const unit_list = [
    { vice_unit: '瓶', ratio: 1 },
    { vice_unit: '箱', ratio: 24 },
  ]
  const beer = { id: 7, product_name: '啤酒', sale_price: 3.5, unit_list } as GoodsLine
  const toLine = (line: Record<string, any>) => toReturnLine(pricing, line)
  const order = (unit: string, quantity: number, sale_price: number) => ({
    carriage: 0,
    discount_amount: 4.8,
    product_list: [
      {
        id: 71,
        product_id: 7,
        unit,
        ratio: unit === '箱' ? 24 : 1,
        quantity,
        sale_price,
        amount: quantity * sale_price,
      },
    ],
  })
  const boxes = order('箱', 2, 48)
  const returned = linkReturnLines(boxes, [{ ...beer, unit: '瓶', value_num: 50 }], toLine)
  expect(returned).toMatchObject([
    { gid: 71, unit: '瓶', value_num: 48, sale_price: 2 },
    { unit: '瓶', value_num: 2, sale_price: 2 },
  ])
  const charges = calculateReturnedCharges(toReturnableOrder(boxes), [{ ...returned[0]!, value_num: 10 }])
  expect(charges.discount_amount).toBe(1)
  const [rest] = toReturnableOrder({
    ...boxes,
    product_list: [{ ...boxes.product_list[0]!, allow_decimal: 0, refund_quantity: 0.5 }],
  }).product_list
  expect(toLine(rest)).toMatchObject({ value_num: 1.5, allow_decimal: 1 }) // or an edit would lose half a box
  const bottles = { ...beer, unit: '瓶', value_num: 23 }
  expect(linkReturnLines(order('箱', 0.958333, 48), [bottles], toLine)).toMatchObject([{ value_num: 23 }])
  expect(
    linkReturnLines(order('瓶', 30, 2), [{ ...beer, unit: '箱', value_num: 1.25 }], toLine),
  ).toMatchObject([{ gid: 71, unit: '箱', value_num: 1.25, sale_price: 48 }])
})

test.each([
  [0.010656, 13],
  [1.9181, 8.994445],
])('if a unit is %d tons, all %d that were sold can come back', (ratio, quantity) => {
  const line = { id: 7, product_name: '螺纹钢', unit: '根', ratio, value_num: quantity }
  const order = { product_list: [{ id: 71, product_id: 7, unit: '根', ratio, quantity }] }
  expect(linkReturnLines(order, [line], () => ({ ...line, gid: 71 }))).toEqual([{ ...line, gid: 71 }])
})

test.each([
  [2, 1, '2 箱 of the sale, 1 瓶'],
  [1, 30, '1 箱 of the sale, 24 瓶 of the sale, 6 瓶'],
])('of two boxes that were sold, %d come back, and %d bottles', (boxes, bottles, expected) => {
  const line = (unit: string, value_num: number, gid?: number) => {
    return { id: 7, product_name: '啤酒', unit, value_num, gid, ratio: unit === '箱' ? 24 : 1 }
  }
  const order = { product_list: [{ id: 71, product_id: 7, unit: '箱', ratio: 24, quantity: 2 }] }
  const picked = [line('箱', boxes, 71), line('瓶', bottles)]
  const lines = linkReturnLines(order, picked, ({ id, unit }) => line(unit, 0, id))
  const texts = lines.map(({ unit, value_num, gid }) => `${value_num} ${unit}${gid ? ' of the sale' : ''}`)
  expect(texts.join(', ')).toBe(expected)
})

test('of a box of 240 that was sold, 220 bottles and 2 packs of 10 can come back', () => {
  const order = { product_list: [{ id: 71, unit: '箱', ratio: 240, quantity: 1 }] }
  const beer = { id: 7, product_name: '啤酒', gid: 71 }
  const bottles = { ...beer, unit: '瓶', ratio: 1, value_num: 220 }
  const packs = { ...beer, unit: '提', ratio: 10, value_num: 2 }
  expect(maxReturnQuantity(order, packs, [bottles, packs])).toBe(2)
})
