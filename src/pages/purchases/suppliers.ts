import { emptyCounterparty } from '@/components/moneyForm/moneyForm'

/** Returns only the supplier's fields of a line or form, such as `payee_id` and `payee_name`. Missing fields are empty. */
export const supplierFields = (source: Record<string, any>) => {
  const names = Object.keys(emptyCounterparty) as (keyof typeof emptyCounterparty)[]
  return Object.fromEntries(
    names.map((name) => [name, source[name] || emptyCounterparty[name]]),
  ) as typeof emptyCounterparty
}

/**
 * Returns a row `{ payee_id, quantity, amount }` for each supplier of a batch purchase, with the totals of the supplier's
 * lines.
 */
export function sumBySupplier(lines: { payee_id?: unknown; quantity: number; amount: number }[]) {
  const sums = new Map<string, { payee_id: unknown; quantity: number; amount: number }>()
  for (const { payee_id, quantity, amount } of lines) {
    const sum = sums.get(String(payee_id)) ?? { payee_id, quantity: 0, amount: 0 }
    sums.set(String(payee_id), { payee_id, quantity: sum.quantity + quantity, amount: sum.amount + amount })
  }
  return [...sums.values()]
}
