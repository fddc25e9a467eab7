import { numFilter, numFilterEight } from './rounding'

// Totals of sales and purchase documents. Forms and the service use the same functions, so what is booked is what the user
// has seen.

export type DocumentSide = 'sales' | 'purchase'

/** A line of a document: unit price before tax, tax rate in percent, and quantity. Empty values count as 0. */
export interface PricedLine {
  price: unknown
  rate: unknown
  quantity: unknown
}

const number = (value: unknown) => Number(value) || 0

/** Returns the amount before tax and the tax of a line, not rounded. */
const exactAmounts = ({ price, rate, quantity }: PricedLine) => {
  const net = number(price) * number(quantity)
  return { net, tax: ((numFilter(number(rate)) * number(price)) / 100) * number(quantity) }
}

/**
 * Calculates the tax and the amount of a document line, in yuan.
 * - `tax`: rounded to cents
 * - `amount`: price times quantity plus tax. Rounded to cents for sales, to eight decimals for purchases.
 */
export function calculateLineTotals(side: DocumentSide, line: PricedLine) {
  const { net, tax: unrounded } = exactAmounts(line)
  const tax = numFilter(unrounded)
  return { tax, amount: side === 'sales' ? numFilter(net + tax) : numFilterEight(net + tax) }
}

/**
 * Calculates the totals of a sales or purchase document, in yuan.
 * - `tax`: tax of all lines
 * - `goods`: amount of all lines with tax
 * - `discount`: the given discount, but at most `goods` plus `carriage`
 * - `total`: `goods` plus `carriage` minus `discount`
 */
export function calculateDocumentTotals(
  lines: PricedLine[],
  { carriage = 0 as unknown, discount = 0 as unknown } = {},
) {
  let tax = 0
  let goods = 0
  for (const line of lines) {
    const amounts = exactAmounts(line)
    tax = numFilter(tax + amounts.tax)
    goods = numFilter(goods + amounts.net + amounts.tax)
  }
  const beforeDiscount = numFilter(goods + Math.max(0, number(carriage)))
  const validDiscount = Math.min(Math.max(0, number(discount)), beforeDiscount)
  return {
    /** Tax of all lines. */
    tax,
    /** Amount of all lines with tax, before carriage and discount. */
    goods,
    discount: validDiscount,
    total: numFilter(beforeDiscount - validDiscount),
  }
}

/**
 * Divides `amount` in proportion to `weights`, for example a discount among the lines of a document. The shares are rounded
 * to cents and add up to `amount`. If all weights are 0, the first share is the whole amount.
 */
export function prorate(amount: number, weights: number[]): number[] {
  let remaining = amount
  let remainingWeight = weights.reduce((total, weight) => total + weight, 0)
  return weights.map((weight, index) => {
    const isLast = index === weights.length - 1 || weight >= remainingWeight
    const share = isLast ? remaining : numFilter((remaining * weight) / remainingWeight)
    remaining = numFilter(remaining - share)
    remainingWeight -= weight
    return share
  })
}
