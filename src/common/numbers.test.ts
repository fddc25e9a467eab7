import { beforeEach, describe, expect, it } from 'vitest'
import { storage } from '@/shell/storage'
import {
  formatMoney,
  roundToCents,
  roundTo8Digits,
  roundTo4Digits,
  roundTo6Digits,
  isSameValue,
  formatPrice,
  formatQuantity,
} from './numbers'
import { emptyStorage } from './session.fixture'

beforeEach(emptyStorage)

describe('rounding', () => {
  it.each([
    [roundToCents, 0.125, 0.13],
    [roundToCents, -0.125, -0.12],
    [roundToCents, 1.005, 1],
    [roundToCents, '12.346', 12.35],
    [roundToCents, '', 0],
    [roundToCents, '12abc', Number.NaN],
    [roundTo4Digits, '12abc', 12],
    [roundTo4Digits, 0.00005, 0.0001],
    [roundTo4Digits, 'abc', Number.NaN],
    [roundTo6Digits, 0.1 * 3, 0.3],
    [roundTo8Digits, '12abc', 0],
    [roundTo8Digits, ' ', 0],
    [roundTo8Digits, null, 0],
    [roundTo8Digits, undefined, 0],
    [roundTo8Digits, 0.0000001, 0.0000001],
    [roundTo8Digits, '1.234567891', 1.23456789],
  ])('%o of %j is %d', (round, value, expected) => {
    expect(round(value)).toBe(expected)
  })
})

it('shortens quantities with recurring decimals only', () => {
  const shown = ['20.583333', 50.083333, '0.083333', '-0.000123', '1.125', 12, '', undefined].map(
    formatQuantity,
  )
  expect(shown).toEqual([20.58, 50.08, 0.083, -0.00012, '1.125', 12, '', undefined])
})

it('shortens prices with recurring decimals only', () => {
  const shown = ['14.28571429', 1041.66666667, '-0.33333333', '0.00000012', '12.3456', 12, ''].map(
    formatPrice,
  )
  expect(shown).toEqual([14.2857, 1041.6667, -0.3333, '0.00000012', '12.3456', 12, ''])
})

describe('formatMoney', () => {
  it('adds thousands separators and keeps the decimals', () => {
    storage.set('erpSetInfo', { amount_thounsand_symbol: '1' })
    const cases: [unknown, unknown][] = [
      [-1234567.8, '-1,234,567.8'],
      ['1234.50', '1,234.50'],
      [-0.5, '-0.5'],
      [999, '999'],
      [1000, '1,000'],
      ['', '0'],
      ['暂无', '暂无'],
      [null, null],
      [undefined, undefined],
    ]
    for (const [amount, shown] of cases) expect(formatMoney(amount)).toBe(shown)
  })
  it('changes nothing if the company has switched the separators off', () => {
    expect(formatMoney(1234.5)).toBe(1234.5)
    storage.set('erpSetInfo', { amount_thounsand_symbol: 0 })
    expect(formatMoney('1234')).toBe('1234')
  })
})

it('compares values without regard to their type', () => {
  expect([
    isSameValue('1', 1),
    isSameValue(0, '0'),
    isSameValue(null, undefined),
    isSameValue(0, ''),
    isSameValue('1', 11),
  ]).toEqual([true, true, true, false, false])
})
