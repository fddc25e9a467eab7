import { roundToCents, roundTo8Digits } from './rounding'

// Totals of sales and purchase documents. Forms and the service use the same functions, so what is booked is what the user
// has seen.

export type DocumentSide = 'sales' | 'purchase'

/** A line of a document: unit price before tax, tax rate in percent, and quantity. Empty values count as 0. */
export interface PricedLine {
  price: unknown
  rate: unknown
  quantity: unknown
  /**
   * Cents that earlier returns of the same goods have lost by rounding, in yuan. The last return adds them to its tax and its
   * amount with tax.
   */
  taxDifference?: number
  amountDifference?: number
}

const toNumber = (value: unknown) => Number(value) || 0

/** Returns the amount before tax and the tax of a line, not rounded. */
const exactAmounts = ({ price, rate: taxPercent, quantity }: PricedLine) => {
  const amountBeforeTax = toNumber(price) * toNumber(quantity)
  const taxPerUnit = (roundToCents(toNumber(taxPercent)) * toNumber(price)) / 100
  return { amountBeforeTax, tax: taxPerUnit * toNumber(quantity) }
}

/**
 * Calculates the tax and the amount of a document line, in yuan.
 * - `tax`: rounded to cents
 * - `amount`: price times quantity plus tax. Rounded to cents for sales, to eight decimals for purchases.
 */
export function calculateLineTotals(side: DocumentSide, line: PricedLine) {
  const { taxDifference = 0, amountDifference = 0 } = line
  const { amountBeforeTax, tax: exactTax } = exactAmounts(line)
  const tax = roundToCents(exactTax)
  const amount = amountBeforeTax + tax + amountDifference
  return {
    tax: roundToCents(tax + taxDifference),
    amount: side === 'sales' ? roundToCents(amount) : roundTo8Digits(amount),
  }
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
    const { taxDifference = 0, amountDifference = 0 } = line
    const { amountBeforeTax, tax: lineTax } = exactAmounts(line)
    tax = roundToCents(tax + lineTax + taxDifference)
    goods = roundToCents(goods + amountBeforeTax + lineTax + amountDifference)
  }
  const totalBeforeDiscount = roundToCents(goods + Math.max(0, toNumber(carriage)))
  const validDiscount = Math.min(Math.max(0, toNumber(discount)), totalBeforeDiscount)
  return {
    /** Tax of all lines. */
    tax,
    /** Amount of all lines with tax, before carriage and discount. */
    goods,
    discount: validDiscount,
    total: roundToCents(totalBeforeDiscount - validDiscount),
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
    const share = isLast ? remaining : roundToCents((remaining * weight) / remainingWeight)
    remaining = roundToCents(remaining - share)
    remainingWeight -= weight
    return share
  })
}
