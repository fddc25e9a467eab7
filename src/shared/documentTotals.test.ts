import { expect, test } from 'vitest'
import { calculateDocumentTotals, calculateLineTotals, prorate, type PricedLine } from './documentTotals'

const line = (price: unknown, rate: unknown, quantity: unknown): PricedLine => ({ price, rate, quantity })

test('rounds the tax and the amount of a line by the rules of its side', () => {
  expect(calculateLineTotals('sales', line(10, 13, 3))).toEqual({ tax: 3.9, amount: 33.9 })
  expect(calculateLineTotals('sales', line('2.35', '6', '7'))).toEqual({ tax: 0.99, amount: 17.44 })
  expect(calculateLineTotals('sales', line(3.333, 13, 3))).toEqual({ tax: 1.3, amount: 11.3 })
  expect(calculateLineTotals('purchase', line(3.333, 13, 3))).toEqual({ tax: 1.3, amount: 11.299 })
  expect(calculateLineTotals('sales', line(4, '', 2))).toEqual({ tax: 0, amount: 8 })
})

test('sums up a document line by line, and limits the discount to the total', () => {
  const sales = [line(10, 13, 3), line(2.35, 6, 7)]
  const purchase = [line(12.5, 13, 3)]
  const cases: [PricedLine[], { carriage?: unknown; discount?: unknown }, object][] = [
    [sales, {}, { tax: 4.89, goods: 51.34, discount: 0, total: 51.34 }],
    [purchase, { carriage: 10, discount: '2.38' }, { tax: 4.88, goods: 42.38, discount: 2.38, total: 50 }],
    [purchase, { carriage: '10', discount: 100 }, { tax: 4.88, goods: 42.38, discount: 52.38, total: 0 }],
    [purchase, { carriage: '', discount: '' }, { tax: 4.88, goods: 42.38, discount: 0, total: 42.38 }],
    [purchase, { carriage: -5, discount: -5 }, { tax: 4.88, goods: 42.38, discount: 0, total: 42.38 }],
    [[], { discount: 5 }, { tax: 0, goods: 0, discount: 0, total: 0 }],
  ]
  for (const [lines, head, sums] of cases) expect(calculateDocumentTotals(lines, head)).toEqual(sums)
})

test('divides an amount by weight without losing a cent', () => {
  const cases: [amount: number, weights: number[], shares: number[]][] = [
    [10, [1, 1, 1], [3.33, 3.34, 3.33]],
    [10, [7, 42, 0], [1.43, 8.57, 0]],
    [0.01, [5, 5], [0.01, 0]],
    [5, [0, 0], [5, 0]],
    [5, [0, 3], [0, 5]],
    [5, [], []],
  ]
  for (const [amount, weights, expected] of cases) expect(prorate(amount, weights)).toEqual(expected)
})
