import { emptyCounterparty } from '@/components/moneyForm/moneyForm'

/**
 * Returns the fields of the supplier in a line or form, with empty values for missing ones. While a line of a batch purchase
 * is edited, the form contains the line's supplier.
 */
export const supplierFields = (from: Record<string, any>) => {
  const names = Object.keys(emptyCounterparty) as (keyof typeof emptyCounterparty)[]
  return Object.fromEntries(
    names.map((name) => [name, from[name] || emptyCounterparty[name]]),
  ) as typeof emptyCounterparty
}

/** Returns quantity and amount of a batch purchase per supplier, in the order of the first lines. */
export function sumBySupplier(lines: { payee_id?: unknown; quantity: number; amount: number }[]) {
  const sums = new Map<string, { payee_id: unknown; quantity: number; amount: number }>()
  for (const { payee_id, quantity, amount } of lines) {
    const sum = sums.get(String(payee_id)) ?? { payee_id, quantity: 0, amount: 0 }
    sums.set(String(payee_id), { payee_id, quantity: sum.quantity + quantity, amount: sum.amount + amount })
  }
  return [...sums.values()]
}
