import { numFilter } from './numbers'

/**
 * Splits the unpaid part of `total` into two amounts.
 * - `covered` can be paid from an advance or petty cash with this `balance`.
 * - `open` is still owed. It is negative if `paid` is more than `total`.
 */
export function splitRemainder(total: unknown, paid: unknown, balance: unknown = 0) {
  const remainder = numFilter((Number(total) || 0) - (Number(paid) || 0))
  const covered = numFilter(Math.max(0, Math.min(remainder, Number(balance) || 0)))
  return { covered, open: numFilter(remainder - covered) }
}
