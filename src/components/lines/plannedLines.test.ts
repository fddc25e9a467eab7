import { expect, test } from 'vitest'
import { addPlannedLines, toPlannedLine } from './plannedLines'

const clay = { id: 7, product_name: '陶土', unit: 'kg', purchase_price: 4 }

test('adding a product increases its line at the old price, or adds a line for another unit', () => {
  const stored = [{ ...toPlannedLine({ ...clay, purchase_price: 3 }, 2), id: 31 }]
  const material = { product_id: 7, product_name: '陶土', unit: 'kg', purchase_price: 4 }
  const added = [
    toPlannedLine(clay, 1.5),
    toPlannedLine({ ...clay, unit: '袋' }, 1),
    toPlannedLine(material, '0.1'),
  ]
  expect(
    addPlannedLines(stored, added).map(({ id, product_id, unit, quantity, amount }) => [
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
