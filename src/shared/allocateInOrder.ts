const roundToCents = (value: number) => Math.round(value * 100) / 100

/**
 * Allocates `total` to open balances in their order: each is covered in full until nothing is left. Balances of 0 or below
 * get nothing. Returns the amount for each balance, in the same order.
 */
export function allocateInOrder(balances: number[], total: number): number[] {
  let rest = total
  return balances.map((balance) => {
    const amount = roundToCents(Math.max(0, Math.min(balance, rest)))
    rest = roundToCents(rest - amount)
    return amount
  })
}
