import { type DocumentSide, prorate } from '../../../src/shared/documentTotals'
import { round } from '../../core'

/** A line of an order. Sales have the one price, all other orders the other: without tax, for one of its unit. */
interface Priced {
  sale_price?: number
  purchase_price?: number
  quantity: number
  amount?: number
}

export const priceOf = (side: DocumentSide, { sale_price = 0, purchase_price = 0 }: Priced) =>
  side === 'sales' ? sale_price : purchase_price

/** What each line comes to before tax: in a sale less its share of the discount on the whole. */
export function netAmounts(
  side: DocumentSide,
  { product_list, discount_amount = 0 }: { product_list: Priced[]; discount_amount?: number },
): number[] {
  const amounts = product_list.map(({ amount = 0 }) => amount)
  const goods = amounts.reduce((sum, amount) => sum + amount, 0)
  // What is taken off beyond the goods is carriage.
  const off = prorate(side === 'sales' ? Math.min(discount_amount, goods) : 0, amounts)
  return product_list.map((line, place) => {
    const paid = line.amount ? 1 - off[place]! / line.amount : 1
    return round(priceOf(side, line) * line.quantity * paid)
  })
}
