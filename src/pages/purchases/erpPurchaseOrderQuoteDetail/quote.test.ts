import { expect, test } from 'vitest'
import { changeOf } from './quote'

test.each([
  ['12.1', 12.3, '增幅: + 0.2'],
  [12, 10, '增幅: -2'],
  ['5.00', 5, '增幅: 0'],
])('from %s to %s', (old_price, new_price, text) => {
  expect(changeOf({ old_price, new_price }).text).toBe(text)
})
