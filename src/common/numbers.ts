import { same } from '@/shared/rounding'
import { storage } from '@/shell/storage'

export {
  numFilter,
  numFilterEight,
  numFilterFour,
  numFilterSix,
  same,
  shortPrice,
  shortQuantity,
} from '@/shared/rounding'

/** Groups an amount in thousands where the company wants it so; its decimals stay as written. */
export function formatMoney<T>(amount: T): T | string {
  const options = storage.get<{ amount_thounsand_symbol?: number | string }>('erpSetInfo', {})
  const value = Number(amount ?? Number.NaN)
  if (!same(options.amount_thounsand_symbol, 1) || Number.isNaN(value)) return amount
  const whole = String(Math.trunc(Math.abs(value))).replace(/\B(?=(\d{3})+$)/g, ',')
  const [, decimals, more] = String(amount).split('.')
  return (value < 0 ? '-' : '') + whole + (decimals === undefined || more !== undefined ? '' : `.${decimals}`)
}
