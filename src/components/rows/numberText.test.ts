import { expect, test } from 'vitest'
import { normalizeNumber, limitTypedNumber } from './numberText'

test.each([
  ['0.', {}, '0'],
  ['12.345', {}, '12.34'],
  ['.5', {}, '0.5'],
  ['-', {}, ''],
  ['3.9', { digits: 0 }, '3'],
  ['0', { digits: 0 }, '0'],
  ['250', { max: 100 }, '100'],
  ['250', { max: 12.3456789 }, '12.34'], // a discount is limited by its price
  ['0.00000012', { digits: 8 }, '0.00000012'], // numbers would be formatted as 1.2e-7
])('%s becomes %s', (typed, bounds, tidy) => {
  expect(normalizeNumber(typed, bounds)).toBe(tidy)
})

test.each([
  ['0.', {}, '0.'],
  ['1a2.3.456', {}, '12.34'],
  ['-', {}, '-'],
  ['－１２。５', {}, '-12.5'],
  ['¥ −1,250.00', {}, '-1250.00'], // as copied from a spreadsheet
  ['2.7', { digits: 0 }, '2.7'], // not 27
  ['105', { max: 10 }, '10'],
  ['12.', { max: 50 }, '12.'],
  ['13', { max: 12.3456789 }, '12.34'], // no more decimals than the input allows
  ['12.34', { max: 12.3456789 }, '12.34'],
  ['3', { digits: 0, max: 2.7 }, '2'],
  ['1', { digits: 8, max: 0.00000012 }, '0.00000012'],
])('while typing, %s becomes %s', (typed, bounds, text) => {
  expect(limitTypedNumber(typed, bounds)).toBe(text)
})
