import { expect, test } from 'vitest'
import type { GoodsLine } from '../lines/mergeLines'
import {
  updateDependentPrices,
  toStoredPrices,
  toEditedPrices,
  type PriceField,
  calculateSalesLineTotal,
} from './salesPrice'

const picked = (more: object = {}): GoodsLine => ({
  id: 1,
  product_name: '画笔',
  unit: '支',
  value_num: 2,
  sale_price: 100,
  sale_tax_rate: 13,
  ...more,
})
/** Types into the boxes one after another. */
function typed(line: GoodsLine, ...entries: [PriceField, string][]) {
  const open = toEditedPrices(line)
  for (const [field, text] of entries) {
    open[field] = text
    updateDependentPrices(open, field)
  }
  return open
}
const prices = (line: GoodsLine) => [
  line.actual_sale_price,
  line.tax_rate_price,
  line.tax_rate,
  line.sale_tax_rate_all_price,
]

test('price, discount and tax of a line are recalculated when one of them is edited', () => {
  const cases: [[PriceField, string][], unknown[]][] = [
    [[], ['100', '', '', '113']],
    [[['tax_rate', '10']], ['100', '10', '10', '101.7']],
    [
      [
        ['tax_rate', '10'],
        ['sale_tax_rate_all_price', '90.4'],
      ],
      ['90', '10', '11.11', '90.4'],
    ],
    [[['tax_rate_price', '25']], ['100', '25', '25', '84.75']],
    [[['tax_rate_price', '100']], ['100', '100', '100', '']],
    [
      [
        ['tax_rate', '10'],
        ['actual_sale_price', '50'],
      ],
      ['50', '5', '10', '50.85'],
    ],
    [
      [
        ['tax_rate', '10'],
        ['actual_sale_price', '0'],
      ],
      ['0', '', '10', ''],
    ],
    [[['sale_tax_rate', '']], ['100', '', '', '100']],
  ]
  for (const [entries, expected] of cases) expect(prices(typed(picked(), ...entries))).toEqual(expected)
})

test('a line stores the price after discount, and shows the same prices when it is opened again', () => {
  const open = typed(picked(), ['tax_rate', '10'])
  expect(calculateSalesLineTotal(open)).toBe(203.4)
  const kept = toStoredPrices(open)
  expect(kept).toEqual(picked({ sale_price: 90, tax_rate_price: 10, tax_rate: 10 }))
  expect(prices(toEditedPrices(kept))).toEqual(prices(open))
  // Neither a tiny price nor a difference of two gets lost or grows digits.
  expect(toStoredPrices(toEditedPrices(picked({ sale_price: 0.0000001 }))).sale_price).toBe(0.0000001)
  expect(toStoredPrices(typed(picked({ sale_price: 0.3 }), ['tax_rate_price', '0.1'])).sale_price).toBe(0.2)
})

test('a typed price with tax is what the goods cost', () => {
  const cases: [price: string, taxRate: number, discount: string, quantity: number, total: number][] = [
    ['1', 13, '', 1000, 1000],
    ['100', 13, '', 10, 1000],
    ['99.95', 13, '', 10000, 999500],
    ['0.07', 6, '0.5', 3000, 210],
    ['101.7', 13, '10', 2, 203.4],
  ]
  for (const [price, sale_tax_rate, discount, value_num, total] of cases) {
    const line = picked({ sale_tax_rate, value_num })
    const open = typed(line, ['tax_rate_price', discount], ['sale_tax_rate_all_price', price])
    expect(calculateSalesLineTotal(open)).toBe(total)
    const reopened = toEditedPrices(toStoredPrices(open))
    expect([reopened.sale_tax_rate_all_price, calculateSalesLineTotal(reopened)]).toEqual([price, total])
  }
  // No price with tax grows digits when the line is opened again.
  const prices = Array.from({ length: 2000 }, (_, index) => String((index + 1) / 100))
  const reopen = (price: string) =>
    toEditedPrices(toStoredPrices(typed(picked(), ['sale_tax_rate_all_price', price])))
  expect(prices.filter((price) => reopen(price).sale_tax_rate_all_price !== price)).toEqual([])
})
