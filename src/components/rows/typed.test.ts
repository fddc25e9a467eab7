import { expect, test } from 'vitest'
import { tidyNumber, typing } from './typed'

test.each([
  ['0.', {}, '0'],
  ['12.345', {}, '12.34'],
  ['.5', {}, '0.5'],
  ['-', {}, ''],
  ['3.9', { digits: 0 }, '3'],
  ['0', { digits: 0 }, '0'],
  ['250', { max: 100 }, '100'],
  ['0.00000012', { digits: 8 }, '0.00000012'], // a unit price, which a number would write as 1.2e-7
])('%s becomes %s', (typed, bounds, tidy) => {
  expect(tidyNumber(typed, bounds)).toBe(tidy)
})

test('what is on its way to a number is left alone', () => {
  for (const text of ['0.', '12.', '']) expect(typing(text)).toBe(text)
  expect(typing('-', { negative: true })).toBe('-')
  expect(typing('1a2.3.456')).toBe('12.34')
  for (const text of ['－１２。５', '-12．5']) expect(typing(text, { negative: true })).toBe('-12.5')
})
