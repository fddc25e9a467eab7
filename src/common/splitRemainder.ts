import { roundToCents } from './numbers'

/**
 * Returns how the unpaid part of `total` can be paid.
 * - `covered`: the part that an advance or petty cash with this `balance` can pay.
 * - `open`: the part that is still owed after that. It is negative if `paid` is more than `total`.
 */
export function splitRemainder(total: unknown, paid: unknown, balance: unknown = 0) {
  const remainder = roundToCents((Number(total) || 0) - (Number(paid) || 0))
  const covered = roundToCents(Math.max(0, Math.min(remainder, Number(balance) || 0)))
  return { covered, open: roundToCents(remainder - covered) }
}
