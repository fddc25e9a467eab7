import { expect, test } from 'vitest'
import { commissionAmount, commissionRate } from './commission'

test('converts between amount and rate, up to the amount of the line', () => {
  expect([333, 2000, '', -5].map((amount) => commissionRate(amount, 1250))).toEqual([26.64, 100, 0, 0])
  expect([8, 150, '12.'].map((rate) => commissionAmount(rate, 1250))).toEqual([100, 1250, 150])
  // Only the result is rounded, so converting back may give another value.
  expect([commissionRate(100, 360), commissionAmount(27.78, 360), commissionRate(5, 0)]).toEqual([
    27.78, 100.01, 0,
  ])
})
