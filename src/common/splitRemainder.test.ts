import { expect, test } from 'vitest'
import { splitRemainder } from './splitRemainder'

test.each([
  ['nothing is paid', 100, '', 0, { covered: 0, open: 100 }],
  ['an advance covers part of the remainder', 100, '30', 50, { covered: 50, open: 20 }],
  ['an advance covers all of the remainder', 100, 30, '200.00', { covered: 70, open: 0 }],
  ['more is paid than the total', 100, 130, 50, { covered: 0, open: -30 }],
  ['cents are exact', '0.30', '0.10', '0.05', { covered: 0.05, open: 0.15 }],
])('%s', (_, total, paid, balance, remainder) => {
  expect(splitRemainder(total, paid, balance)).toEqual(remainder)
})
