import { expect, test } from 'vitest'
import { amountOf, rateOf } from './commission'

test('an amount and its rate follow each other, no further than the line', () => {
  expect([333, 2000, '', -5].map((amount) => rateOf(amount, 1250))).toEqual([26.64, 100, 0, 0])
  expect([8, 150, '12.'].map((rate) => amountOf(rate, 1250))).toEqual([100, 1250, 150])
  // Only what follows is rounded, so the two ways need not meet.
  expect([rateOf(100, 360), amountOf(27.78, 360), rateOf(5, 0)]).toEqual([27.78, 100.01, 0])
})
