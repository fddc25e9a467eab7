const cents = (value: number) => Math.round(value * 100) / 100

/** Spreads a total over balances in their order, each as far as it is open. What isn't above 0 gets nothing. */
export function spread(balances: number[], total: number): number[] {
  let rest = total
  return balances.map((balance) => {
    const amount = cents(Math.max(0, Math.min(balance, rest)))
    rest = cents(rest - amount)
    return amount
  })
}
