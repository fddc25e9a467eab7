import { numFilter } from './numbers'

/**
 * Splits the part of `total` that isn't paid yet: `covered` is paid from an advance or petty cash with this `balance`, and
 * `open` is still owed. If `paid` is more than `total`, `open` is negative.
 */
export function splitRemainder(total: unknown, paid: unknown, balance: unknown = 0) {
  const remainder = numFilter((Number(total) || 0) - (Number(paid) || 0))
  const covered = numFilter(Math.max(0, Math.min(remainder, Number(balance) || 0)))
  return { covered, open: numFilter(remainder - covered) }
}
