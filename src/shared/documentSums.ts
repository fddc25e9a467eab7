import { numFilter, numFilterEight } from './rounding'

// What a document costs. The forms show it and the service books it by these same functions: what a user saw is what
// counts.

export type DocumentSide = 'sales' | 'purchase'

/** One line: its unit price before tax, its tax rate in percent, and how much of it. Empty ones count as 0. */
export interface Priced {
  price: unknown
  rate: unknown
  quantity: unknown
}

const number = (value: unknown) => Number(value) || 0

const exact = ({ price, rate, quantity }: Priced) => {
  const net = number(price) * number(quantity)
  return { net, tax: ((numFilter(number(rate)) * number(price)) / 100) * number(quantity) }
}

/** The tax of a line and its amount with tax, as the line keeps them. Purchases keep eight decimals of the amount. */
export function lineSums(side: DocumentSide, line: Priced) {
  const { net, tax: unrounded } = exact(line)
  const tax = numFilter(unrounded)
  return { tax, amount: side === 'sales' ? numFilter(net + tax) : numFilterEight(net + tax) }
}

/**
 * The sums of a whole document. They are rounded after each line, so they may differ by a cent from the sum of the lines.
 * A discount never takes off more than there is: `discount` is what counts of it.
 */
export function documentSums(lines: Priced[], { carriage = 0 as unknown, discount = 0 as unknown } = {}) {
  let tax = 0
  let goods = 0
  for (const line of lines) {
    const of = exact(line)
    tax = numFilter(tax + of.tax)
    goods = numFilter(goods + of.net + of.tax)
  }
  const most = numFilter(goods + Math.max(0, number(carriage)))
  const taken = Math.min(Math.max(0, number(discount)), most)
  return {
    /** The tax of all lines. */
    tax,
    /** All lines with tax, before carriage and discount. */
    goods,
    discount: taken,
    total: numFilter(most - taken),
  }
}

/**
 * Shares a sum out by weight, to the cent: whoever comes last takes what the others have left. A discount falls so to the
 * lines of a document, and to the goods that come back and those that stay.
 */
export function shares(sum: number, weights: number[]): number[] {
  let left = sum
  let rest = weights.reduce((all, weight) => all + weight, 0)
  return weights.map((weight, place) => {
    const isLast = place === weights.length - 1 || weight >= rest
    const share = isLast ? left : numFilter((left * weight) / rest)
    left = numFilter(left - share)
    rest -= weight
    return share
  })
}
