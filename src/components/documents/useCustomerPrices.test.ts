import { expect, test, vi } from 'vitest'
import type { GoodsLine } from '../lines/mergeLines'
import { findNewPrices } from './useCustomerPrices'

vi.mock('@/shell/messages', () => ({}))
vi.mock('@/shell/pages', () => ({}))

test('a line gets the new customer’s price for its unit, unless its price was entered or can’t be seen', () => {
  const unit = (vice_unit: string, sale_price: string) => ({
    vice_unit,
    sale_price,
    sale_tax_rate: '13',
    purchase_price: '',
    stock_count: 0,
  })
  const products = [
    { id: 7, unit_list: [unit('个', '2'), unit('箱', '20')] },
    { id: 8, unit_list: [unit('个', '')] },
  ]
  const line: GoodsLine = { id: 7, product_name: '花盆', unit: '箱', value_num: 1, sale_price: 24 }
  const priceOf = (changes: object) => findNewPrices({ ...line, ...changes }, products)?.sale_price
  expect(findNewPrices(line, products)).toEqual({ sale_price: '20', sale_tax_rate: '13' })
  expect(priceOf({ unit: '个' })).toBe('2')
  const unchanged = [
    { sale_price: 20, sale_tax_rate: 13 },
    { has_entered_price: 1 },
    { unit: '打' }, // the unit was removed
    { id: 8, unit: '个' },
    { id: 9 },
  ]
  expect(unchanged.map(priceOf)).toEqual(unchanged.map(() => undefined))
})
