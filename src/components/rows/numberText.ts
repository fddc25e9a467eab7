import { toHalfWidth } from '@/shell/keyboard'

/** Limits of a number input. `digits` is the number of decimals, 2 by default. */
export interface NumberLimits {
  digits?: number
  min?: number
  max?: number
}

const truncateDecimals = (text: string, digits: number) => {
  const [integer = '0', decimals = ''] = text.split('.')
  return Number(digits && decimals ? `${integer || 0}.${decimals.slice(0, digits)}` : integer || 0)
}

/**
 * Converts an entered number to its final text, for example when the input loses the focus. Cuts extra decimals, and
 * replaces a number below `min` or above `max` by that limit. Returns '' for a text without a number.
 */
export function normalizeNumber(
  text: string | number,
  { digits = 2, min = -Infinity, max = Infinity }: NumberLimits = {},
): string {
  const typed = String(text ?? '').trim()
  const number = Number.parseFloat(typed)
  if (Number.isNaN(number)) return ''
  const truncated = truncateDecimals(typed, digits)
  const truncatedMax = max === Infinity ? max : Number(maxNumberText({ digits, max }))
  const bounded = Math.min(truncatedMax, Math.max(min, Number.isNaN(truncated) ? number : truncated))
  const hasExponent = bounded !== 0 && Math.abs(bounded) < 1e-6 // 1.2e-7 becomes 0.00000012
  return hasExponent ? bounded.toFixed(digits).replace(/\.?0+$/, '') : String(bounded)
}

/** Returns the highest number that an input accepts, without more decimals than it allows. */
export const maxNumberText = ({ digits, max = Infinity }: NumberLimits) => normalizeNumber(max, { digits })

/**
 * Removes invalid characters and extra decimals from a number while the user types. A number above `max` becomes `max`.
 * - Unfinished numbers such as `0.` or `-` stay.
 * - With `digits` 0, decimals stay, too. `normalizeNumber` cuts them when the input loses the focus.
 */
export function limitTypedNumber(text: string, { digits = 2, max = Infinity }: NumberLimits = {}) {
  const halfWidth = toHalfWidth(text)
  const sign = /^[^\d.]*[-−–—]/.test(halfWidth) ? '-' : ''
  const [integer = '', ...decimals] = halfWidth.replace(/[^\d.]/g, '').split('.')
  // Inputs without decimals cut them when they lose focus. Otherwise 2.7 would become 27 here.
  const maxDecimals = digits || undefined
  const fraction = decimals.length ? '.' + decimals.join('').slice(0, maxDecimals) : ''
  const typed = sign + integer + fraction
  return Number(typed) > max ? maxNumberText({ digits, max }) : typed
}
