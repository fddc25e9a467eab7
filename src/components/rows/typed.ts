import { toHalfWidth } from '@/shell/keyboard'

/** What a number box takes: so many decimals, and nothing beyond its bounds. */
export interface Bounds {
  digits?: number
  min?: number
  max?: number
}

const cut = (text: string, digits: number) => {
  const [whole = '0', decimals = ''] = text.split('.')
  return Number(digits && decimals ? `${whole || 0}.${decimals.slice(0, digits)}` : whole || 0)
}

/** A typed number in order: cut to the decimals, inside the bounds. '' stays ''. */
export function tidyNumber(
  text: string | number,
  { digits = 2, min = -Infinity, max = Infinity }: Bounds = {},
): string {
  const typed = String(text ?? '').trim()
  const number = Number.parseFloat(typed)
  if (Number.isNaN(number)) return ''
  const fitting = cut(typed, digits)
  const most = max === Infinity ? max : Number(greatest({ digits, max }))
  const bounded = Math.min(most, Math.max(min, Number.isNaN(fitting) ? number : fitting))
  // A tiny price stays in figures: 0.00000012, not 1.2e-7.
  return bounded && Math.abs(bounded) < 1e-6 ? bounded.toFixed(digits).replace(/\.?0+$/, '') : String(bounded)
}

/** The greatest number that a box takes: its bound, with no more decimals than the box has. */
export const greatest = ({ digits, max = Infinity }: Bounds) => tidyNumber(max, { digits })

/**
 * What may stand in a number box while it is typed: `0.`, `12.` and a lone sign are on their way to a number. No further
 * figure brings back what is beyond the greatest number, so that one stands there at once.
 */
export function typing(text: string, { digits = 2, max = Infinity }: Bounds = {}) {
  const plain = toHalfWidth(text)
  const sign = /^[^\d.]*[-−–—]/.test(plain) ? '-' : ''
  const [whole = '', ...rest] = plain.replace(/[^\d.]/g, '').split('.')
  // Decimals that a whole number doesn't take are cut when its box is left: 2.7 is not 27.
  const typed = sign + whole + (rest.length ? '.' + rest.join('').slice(0, digits || undefined) : '')
  return Number(typed) > max ? greatest({ digits, max }) : typed
}
