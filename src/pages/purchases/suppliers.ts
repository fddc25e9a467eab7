import { noPayee } from '@/components/moneyForm/moneyForm'

/** From whom a line of a batch is bought; while it is changed, that stands in the form. */
export const supplierOf = (from: Record<string, any>) => {
  const names = Object.keys(noPayee) as (keyof typeof noPayee)[]
  return Object.fromEntries(names.map((name) => [name, from[name] || noPayee[name]])) as typeof noPayee
}

/** How much of a batch falls to each supplier, in the order of their first lines. */
export function payeeSummary(lines: { payee_id?: unknown; quantity: number; amount: number }[]) {
  const sums = new Map<string, { payee_id: unknown; quantity: number; amount: number }>()
  for (const { payee_id, quantity, amount } of lines) {
    const sum = sums.get(String(payee_id)) ?? { payee_id, quantity: 0, amount: 0 }
    sums.set(String(payee_id), { payee_id, quantity: sum.quantity + quantity, amount: sum.amount + amount })
  }
  return [...sums.values()]
}
