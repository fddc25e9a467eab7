import { expect, test } from 'vitest'
import { formatPriceChange } from './priceChange'

test.each([
  ['12.1', 12.3, '增幅: + 0.2'],
  [12, 10, '增幅: -2'],
  ['5.00', 5, '增幅: 0'],
])('from %s to %s', (old_price, new_price, text) => {
  expect(formatPriceChange({ old_price, new_price }).text).toBe(text)
})

test('a price change of less than a cent counts only if requested', () => {
  const change = { old_price: 1, new_price: 1.004 }
  expect([formatPriceChange(change), formatPriceChange(change, { isExact: true })]).toEqual([
    { text: '增幅: 0', look: '' },
    { text: '增幅: + 0', look: 'rise' },
  ])
})
