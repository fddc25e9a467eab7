import { roundToCents } from './rounding'

/**
 * Allocates `total` to open balances, the first balance first, until nothing is left. Returns the amount for each balance.
 * Balances of 0 or below get 0.
 */
export function allocateInOrder(balances: number[], total: number): number[] {
  let rest = total
  return balances.map((balance) => {
    const amount = roundToCents(Math.max(0, Math.min(balance, rest)))
    rest = roundToCents(rest - amount)
    return amount
  })
}
