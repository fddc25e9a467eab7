import { expect, test } from 'vitest'
import { documentSums, lineSums, shares, type Priced } from './documentSums'

const line = (price: unknown, rate: unknown, quantity: unknown): Priced => ({ price, rate, quantity })

test('a line has its tax and its amount, rounded as its side keeps it', () => {
  expect(lineSums('sales', line(10, 13, 3))).toEqual({ tax: 3.9, amount: 33.9 })
  expect(lineSums('sales', line('2.35', '6', '7'))).toEqual({ tax: 0.99, amount: 17.44 })
  expect(lineSums('sales', line(3.333, 13, 3))).toEqual({ tax: 1.3, amount: 11.3 })
  expect(lineSums('purchase', line(3.333, 13, 3))).toEqual({ tax: 1.3, amount: 11.299 })
  expect(lineSums('sales', line(4, '', 2))).toEqual({ tax: 0, amount: 8 })
})

test('a document is summed line by line, and its discount never takes off more than there is', () => {
  const sales = [line(10, 13, 3), line(2.35, 6, 7)]
  const bought = [line(12.5, 13, 3)]
  const cases: [Priced[], { carriage?: unknown; discount?: unknown }, object][] = [
    [sales, {}, { tax: 4.89, goods: 51.34, discount: 0, total: 51.34 }],
    [bought, { carriage: 10, discount: '2.38' }, { tax: 4.88, goods: 42.38, discount: 2.38, total: 50 }],
    [bought, { carriage: '10', discount: 100 }, { tax: 4.88, goods: 42.38, discount: 52.38, total: 0 }],
    [bought, { carriage: '', discount: '' }, { tax: 4.88, goods: 42.38, discount: 0, total: 42.38 }],
    [bought, { carriage: -5, discount: -5 }, { tax: 4.88, goods: 42.38, discount: 0, total: 42.38 }],
    [[], { discount: 5 }, { tax: 0, goods: 0, discount: 0, total: 0 }],
  ]
  for (const [lines, head, sums] of cases) expect(documentSums(lines, head)).toEqual(sums)
})

test('a sum is shared out by weight, and nothing of it is lost', () => {
  const cases: [sum: number, weights: number[], shares: number[]][] = [
    [10, [1, 1, 1], [3.33, 3.34, 3.33]],
    [10, [7, 42, 0], [1.43, 8.57, 0]],
    [0.01, [5, 5], [0.01, 0]],
    [5, [0, 0], [5, 0]],
    [5, [0, 3], [0, 5]],
    [5, [], []],
  ]
  for (const [sum, weights, expected] of cases) expect(shares(sum, weights)).toEqual(expected)
})
