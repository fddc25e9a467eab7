import { expect, test } from 'vitest'
import { addPlanned, plannedLine } from './plannedLines'

const clay = { id: 7, product_name: '陶土', unit: 'kg', purchase_price: 4 }

test('what is planned already becomes more at its own price, in another unit it is a line of its own', () => {
  const stored = [{ ...plannedLine({ ...clay, purchase_price: 3 }, 2), id: 31 }]
  const material = { product_id: 7, product_name: '陶土', unit: 'kg', purchase_price: 4 }
  const added = [
    plannedLine(clay, 1.5),
    plannedLine({ ...clay, unit: '袋' }, 1),
    plannedLine(material, '0.1'),
  ]
  expect(
    addPlanned(stored, added).map(({ id, product_id, unit, quantity, amount }) => [
      id,
      product_id,
      unit,
      quantity,
      amount,
    ]),
  ).toEqual([
    [31, 7, 'kg', 3.6, 10.8],
    [0, 7, '袋', 1, 4],
  ])
  expect(stored[0]!.quantity).toBe(2)
})
