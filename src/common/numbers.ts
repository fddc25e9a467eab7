import { isSameValue } from '@/shared/rounding'
import { storage } from '@/shell/storage'

export * from '@/shared/rounding'

/**
 * Adds thousands separators to an amount, such as "1,234.50", if the company has switched them on. Otherwise returns the
 * amount unchanged.
 */
export function formatMoney<T>(amount: T): T | string {
  const options = storage.get<{ amount_thounsand_symbol?: number | string }>('erpSetInfo', {})
  const value = Number(amount ?? Number.NaN)
  if (!isSameValue(options.amount_thounsand_symbol, 1) || Number.isNaN(value)) return amount
  const sign = value < 0 ? '-' : ''
  const wholeNumber = String(Math.trunc(Math.abs(value))).replace(/\B(?=(\d{3})+$)/g, ',')
  const [, decimals] = String(amount).split('.')
  return sign + wholeNumber + (decimals === undefined ? '' : `.${decimals}`)
}
