import { calculateDocumentTotals } from '@/shared/documentTotals'
import { numFilter, numFilterEight } from '@/common/numbers'
import { tidyNumber } from '../rows/typed'
import type { GoodsLine } from '../lines/mergeLines'

// The prices of a sales line while it is edited. They hang together: the unit price before tax and discount
// (`actual_sale_price`), the discount of one unit (`tax_rate_price`) and its rate (`tax_rate`), the tax rate
// (`sale_tax_rate`), and what one unit costs in the end (`sale_tax_rate_all_price`).

const number = (value: unknown) => Number(value) || 0
/** What a box holds: nothing for 0. A box answers a number with its text, as if that had been typed. */
const boxed = (value: unknown) => (number(value) ? tidyNumber(number(value), { digits: 8 }) : '')

export type PriceField =
  'actual_sale_price' | 'tax_rate_price' | 'tax_rate' | 'sale_tax_rate' | 'sale_tax_rate_all_price'

/** Whether what a unit costs in the end is told in cents, where it follows from a box, or as the line opens. */
export type InCents = (typed?: PriceField) => boolean
/** The older form of sales does so for whatever isn't money itself. */
export const olderCents: InCents = (typed) => typed !== 'actual_sale_price' && typed !== 'tax_rate_price'
const never: InCents = () => false

const net = (line: GoodsLine) => number(line.actual_sale_price) - number(line.tax_rate_price)
const withTax = (line: GoodsLine) => net(line) + (net(line) * number(line.sale_tax_rate)) / 100

/** What the line comes to, with tax. */
export const salesTotal = (line: GoodsLine) =>
  calculateDocumentTotals([{ price: net(line), rate: line.sale_tax_rate, quantity: line.value_num }]).total

/** The line as its panel edits it. */
export function openPrices<Line extends GoodsLine>(line: Line, inCents = never): Line {
  const opened = {
    ...line,
    actual_sale_price: boxed(numFilterEight(number(line.sale_price) + number(line.tax_rate_price))),
    tax_rate_price: boxed(line.tax_rate_price),
    tax_rate: boxed(line.tax_rate),
    sale_tax_rate: boxed(line.sale_tax_rate),
  }
  return {
    ...opened,
    sale_tax_rate_all_price: boxed((inCents() ? numFilter : numFilterEight)(withTax(opened))),
  }
}

/** What follows from a field that was typed; that one itself stays as typed. */
export function followPrice(line: GoodsLine, typed: PriceField, inCents = never) {
  const rateOf = (discount: number) => {
    const price = number(line.actual_sale_price)
    return boxed(price && numFilter((discount / price) * 100))
  }
  if (typed === 'sale_tax_rate_all_price') {
    const before = number(line.sale_tax_rate_all_price) / (1 + number(line.sale_tax_rate) / 100)
    line.actual_sale_price = boxed(numFilter(before + number(line.tax_rate_price)))
    line.tax_rate = rateOf(number(line.tax_rate_price))
    return
  }
  if (typed === 'tax_rate_price') line.tax_rate = rateOf(number(line.tax_rate_price))
  else if (typed !== 'sale_tax_rate')
    line.tax_rate_price = boxed(numFilter((number(line.actual_sale_price) * number(line.tax_rate)) / 100))
  const round = inCents(typed) ? numFilter : numFilterEight
  line.sale_tax_rate_all_price = boxed(round(withTax(line)))
}

/** The line as its document holds it again: its price is what is left after the discount. */
export function keepPrices<Line extends GoodsLine>(line: Line): Line {
  const { actual_sale_price, sale_tax_rate_all_price, ...kept } = line
  return {
    ...kept,
    sale_price: numFilterEight(net(line)),
    sale_tax_rate: numFilter(number(line.sale_tax_rate)),
    tax_rate: numFilter(number(line.tax_rate)),
    tax_rate_price: numFilter(number(line.tax_rate_price)),
  } as unknown as Line
}
