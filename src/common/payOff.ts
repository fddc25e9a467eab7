import { numFilter } from './numbers'

/**
 * What a payment does to what is open. The amount counts first; what covers the rest, such as an advance, takes over as
 * much of it as it holds. An amount above the total leaves less than nothing open.
 */
export function payOff(total: unknown, amount: unknown, cover: unknown = 0) {
  const rest = numFilter((Number(total) || 0) - (Number(amount) || 0))
  const covered = numFilter(Math.max(0, Math.min(rest, Number(cover) || 0)))
  return { covered, open: numFilter(rest - covered) }
}
