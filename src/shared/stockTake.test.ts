import { expect, test } from 'vitest'
import { bookQuantity, calculateStockTake } from './stockTake'

test('compares each product with the books only once', () => {
  const line = (product: unknown, book: unknown, actual: unknown) => ({ product, book, actual })
  const sums = calculateStockTake([
    line(1, '2.5', 2.5),
    line(2, 4, '0'),
    line(3, 0.1, 0.3),
    line('3', 0.1, 1),
    line(4, -3, 5),
  ])
  expect(sums.rows.map(({ difference }) => difference)).toEqual([0, -4, 0.2, 1, 8])
  expect(sums).toMatchObject({ gain: 9.2, loss: -4, total: 5.2 })
  expect(calculateStockTake([])).toMatchObject({ gain: 0, loss: 0, total: 0 })
})

test('returns the book quantity for each line of a product, in its own unit', () => {
  const lines = [
    { product_id: 1, quantity: 30, ratio: 1 },
    { product_id: 1, quantity: 0, ratio: 12 },
  ]
  expect(lines.map((line) => bookQuantity(line, lines))).toEqual([30, 2.5])
})
