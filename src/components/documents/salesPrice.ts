import { calculateDocumentTotals } from '@/shared/documentTotals'
import { roundToCents, roundTo6Digits, roundTo8Digits } from '@/common/numbers'
import { normalizeNumber } from '../rows/numberText'
import type { GoodsLine } from '../lines/mergeLines'

// Prices of a sales line while it is edited. They depend on each other: the unit price before discount and tax
// (`actual_sale_price`), the discount per unit (`tax_rate_price`) and in percent (`tax_rate`), the tax rate
// (`sale_tax_rate`), and the unit price with discount and tax (`sale_tax_rate_all_price`).

const number = (value: unknown) => Number(value) || 0
/** Returns the text for an input: '' for 0. Inputs emit text, so a number would look like a change by the user. */
const toInputText = (value: unknown) => (number(value) ? normalizeNumber(number(value), { digits: 8 }) : '')

export type PriceField =
  'actual_sale_price' | 'tax_rate_price' | 'tax_rate' | 'sale_tax_rate' | 'sale_tax_rate_all_price'

/**
 * Returns whether the unit price with tax is rounded to cents, after this field was edited, or without a field when the line
 * is opened.
 */
export type RoundsToCents = (typed?: PriceField) => boolean
/** The older sales form rounds to cents unless an amount was edited. */
export const roundsInOlderForm: RoundsToCents = (editedField) =>
  editedField !== 'actual_sale_price' && editedField !== 'tax_rate_price'
const neverRounds: RoundsToCents = () => false

const priceAfterDiscount = (line: GoodsLine) => number(line.actual_sale_price) - number(line.tax_rate_price)
const priceWithTax = (line: GoodsLine) =>
  priceAfterDiscount(line) + (priceAfterDiscount(line) * number(line.sale_tax_rate)) / 100

/**
 * Rounds a unit price with tax to 8 decimals. A typed 99.95 may come back as 99.95000001, since the price without tax is
 * rounded, too. So a price that differs from 6 decimals only in the eighth one is rounded to 6.
 */
function roundPriceWithTax(price: number) {
  const shortened = roundTo6Digits(price)
  return shortened && Math.abs(price - shortened) < 1e-8 ? shortened : roundTo8Digits(price)
}

/** Returns the total of an edited line with tax, in yuan. */
export const calculateSalesLineTotal = (line: GoodsLine) =>
  calculateDocumentTotals([
    { price: priceAfterDiscount(line), rate: line.sale_tax_rate, quantity: line.value_num },
  ]).total

/**
 * Converts a line of a sales form for the price panel, in which the user edits its prices.
 * - Prices and rates become texts for the inputs. Only `sale_price` stays as it is, until `toStoredPrices` recalculates it.
 * - `actual_sale_price` is added: the unit price before discount and tax.
 * - `sale_tax_rate_all_price` is added: the unit price with discount and tax. It is rounded to cents if `roundsToCents()`
 *   returns true.
 */
export function toEditedPrices<Line extends GoodsLine>(
  line: Line,
  roundsToCents: RoundsToCents = neverRounds,
): Line {
  const {
    sale_price: discountedPrice,
    tax_rate_price: discount,
    tax_rate: discountPercent,
    sale_tax_rate,
  } = line
  const opened = {
    ...line,
    actual_sale_price: toInputText(roundTo8Digits(number(discountedPrice) + number(discount))),
    tax_rate_price: toInputText(discount),
    tax_rate: toInputText(discountPercent),
    sale_tax_rate: toInputText(sale_tax_rate),
  }
  const round = roundsToCents() ? roundToCents : roundPriceWithTax
  return { ...opened, sale_tax_rate_all_price: toInputText(round(priceWithTax(opened))) }
}

/**
 * Recalculates the other prices of `line` after the user has edited one price in the price panel.
 * - `line`: the line from `toEditedPrices`. It is changed in place.
 * - `editedField`: the field that the user has edited.
 * - `roundsToCents`: returns true if the unit price with tax has to be rounded to cents.
 */
export function updateDependentPrices(
  line: GoodsLine,
  editedField: PriceField,
  roundsToCents: RoundsToCents = neverRounds,
) {
  const discount = number(line.tax_rate_price)
  const updateDiscountPercent = () => {
    const fullPrice = number(line.actual_sale_price)
    line.tax_rate = toInputText(fullPrice && roundToCents((discount / fullPrice) * 100))
  }
  if (editedField === 'sale_tax_rate_all_price') {
    const discountedPrice = number(line.sale_tax_rate_all_price) / (1 + number(line.sale_tax_rate) / 100)
    // Rounded to cents, 1,000 pieces at 1.00 with tax would cost 994.40.
    line.actual_sale_price = toInputText(roundTo8Digits(discountedPrice + discount))
    updateDiscountPercent()
    return
  }
  if (editedField === 'tax_rate_price') updateDiscountPercent()
  else if (editedField !== 'sale_tax_rate') {
    const [fullPrice, discountPercent] = [number(line.actual_sale_price), number(line.tax_rate)]
    line.tax_rate_price = toInputText(roundToCents((fullPrice * discountPercent) / 100))
  }
  const round = roundsToCents(editedField) ? roundToCents : roundPriceWithTax
  line.sale_tax_rate_all_price = toInputText(round(priceWithTax(line)))
}

/** Returns an edited line that is marked if the user has changed its price, its discount or its tax rate. */
export function markEnteredPrice<Line extends GoodsLine>(edited: Line, original: Line): Line {
  const fields = ['sale_price', 'tax_rate_price', 'tax_rate', 'sale_tax_rate'] as const
  const isChanged = fields.some((field) => number(edited[field]) !== number(original[field]))
  return isChanged ? { ...edited, has_entered_price: 1, replaced_price: undefined } : edited
}

/**
 * Converts a line from the price panel back to a line of the form. `sale_price` becomes the unit price after the discount,
 * without tax.
 */
export function toStoredPrices<Line extends GoodsLine>(line: Line): Line {
  const { actual_sale_price, sale_tax_rate_all_price, ...kept } = line
  return {
    ...kept,
    sale_price: roundTo8Digits(priceAfterDiscount(line)),
    sale_tax_rate: roundToCents(number(line.sale_tax_rate)),
    tax_rate: roundToCents(number(line.tax_rate)),
    tax_rate_price: roundToCents(number(line.tax_rate_price)),
  } as unknown as Line
}
