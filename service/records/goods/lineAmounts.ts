import { type DocumentSide, prorate } from '../../../src/shared/documentTotals'
import { round } from '../../core'

/**
 * Line of a document. Sales use `sale_price`, all other documents `purchase_price`: without tax, for one of the line's unit.
 */
interface PricedGoodsLine {
  sale_price?: number
  purchase_price?: number
  quantity: number
  amount?: number
}
/** Returns the price of one unit in a document line, in yuan without tax. Returns 0 if the line has no price. */
export const linePrice = (side: DocumentSide, { sale_price = 0, purchase_price = 0 }: PricedGoodsLine) =>
  side === 'sales' ? sale_price : purchase_price

/**
 * Returns the amount of each line of a document, excluding tax, in yuan. Each line's share of the document's discount is
 * subtracted.
 */
export function netLineAmounts(
  side: DocumentSide,
  { product_list, discount_amount = 0 }: { product_list: PricedGoodsLine[]; discount_amount?: number },
): number[] {
  const amountsWithTax = product_list.map(({ amount = 0 }) => amount)
  const goodsTotal = amountsWithTax.reduce((sum, amount) => sum + amount, 0)
  // A discount beyond the price of the goods reduces the carriage.
  const discounts = prorate(Math.min(discount_amount, goodsTotal), amountsWithTax)
  return product_list.map((line, index) => {
    const paidShare = line.amount ? 1 - discounts[index]! / line.amount : 1
    return round(linePrice(side, line) * line.quantity * paidShare)
  })
}
