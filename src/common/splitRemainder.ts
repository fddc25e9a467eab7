import { numFilter } from './numbers'

/**
 * Splits what a payment leaves of a total: into `covered`, which an advance or petty cash with this balance pays, and `open`,
 * which is still owed. If more is paid than the total, `open` is negative.
 */
export function splitRemainder(total: unknown, paid: unknown, balance: unknown = 0) {
  const remainder = numFilter((Number(total) || 0) - (Number(paid) || 0))
  const covered = numFilter(Math.max(0, Math.min(remainder, Number(balance) || 0)))
  return { covered, open: numFilter(remainder - covered) }
}
