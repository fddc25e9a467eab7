import { type PricedLine, calculateDocumentTotals, calculateLineTotals } from '@/shared/documentTotals'
import { roundToCents } from '@/common/numbers'
import type { GoodsLine } from '../lines/mergeLines'
import type { DocumentStart, FormSide } from './formSides'

/** Names of the fields in which the lines of a form have their price and tax rate. */
export type LinePricing = Pick<FormSide, 'name' | 'priceField' | 'taxRateField'>

/**
 * Converts a stored line of goods to a line of a form. The line's discount stays empty, because the stored price already
 * includes the discount.
 */
export function toFormLine({ priceField, taxRateField }: LinePricing, line: Record<string, any>): GoodsLine {
  const { id: lineId, product_id: productId } = line
  const { product_name, spec, unit, ratio, stock_count, allow_decimal, product_type, remark } = line
  return {
    gid: lineId,
    id: productId,
    product_name,
    spec,
    unit,
    ratio,
    stock_count,
    allow_decimal,
    product_type,
    remark,
    [priceField]: line[priceField],
    [taxRateField]: roundToCents(line.tax_rate || 0),
    value_num: Number(line.quantity),
    refund_quantity: line.refund_quantity || 0,
  }
}

/**
 * Converts a line to a line of a return, see `toFormLine`. It also contains the cents that the last return of a line adds. `line`
 * is a stored line of a return, or what is left of an ordered line.
 */
export function toReturnLine(pricing: LinePricing, line: Record<string, any>): GoodsLine {
  const formLine = toFormLine(pricing, line)
  // After single bottles have come back, a part of a box is left, also if the unit allows no decimals.
  if (!Number.isInteger(formLine.value_num)) formLine.allow_decimal = 1
  const [taxDifference, amountDifference] = [Number(line.tax_difference), Number(line.amount_difference)]
  if (!taxDifference && !amountDifference) return formLine
  const { price, rate, quantity } = toPricedLine(pricing)(formLine)
  return { ...formLine, rounding: { price, rate, quantity, taxDifference, amountDifference } }
}

const toPricedLine =
  ({ priceField, taxRateField }: LinePricing) =>
  ({ rounding, ...line }: GoodsLine): PricedLine => {
    const pricedLine = { price: line[priceField], rate: line[taxRateField], quantity: line.value_num }
    const isUnchanged = (['price', 'rate', 'quantity'] as const).every(
      (name) => Number(pricedLine[name]) === Number(rounding?.[name]),
    )
    return isUnchanged ? { ...rounding, ...pricedLine } : pricedLine
  }

/**
 * Calculates the totals of a form from its lines, carriage and discount, in yuan. The returned `discount` is limited to what
 * it can be deducted from.
 */
export const calculateFormTotals = (
  pricing: LinePricing,
  lines: GoodsLine[],
  { carriage, discount_amount: discount }: { carriage?: unknown; discount_amount?: unknown } = {},
) => calculateDocumentTotals(lines.map(toPricedLine(pricing)), { carriage, discount })

/**
 * Converts a line of a form to request fields, with its calculated tax and amount. `pricing` contains the names of the
 * line's fields for price and tax rate.
 */
export function lineRequestFields(pricing: LinePricing, line: GoodsLine) {
  const { id: productId, product_name, unit, spec, allow_decimal, remark } = line
  return {
    product_id: productId,
    product_name,
    unit,
    spec,
    allow_decimal,
    [pricing.priceField]: line[pricing.priceField],
    quantity: Number(line.value_num) || 0,
    // The price already includes the discount of the line.
    discount_rate: 0,
    discount_amount: 0,
    tax_rate: roundToCents(line[pricing.taxRateField] || 0),
    ...calculateLineTotals(pricing.name, toPricedLine(pricing)(line)),
    remark: remark ?? '',
  }
}

/**
 * Returns the request fields that connect a line to the purchase list: the line of the list whose goods it buys, and what was
 * left to buy of it when the user picked it. The service then notices what colleagues have bought since.
 */
export const purchaseListRequestFields = ({ bill_id, waiting_quantity }: GoodsLine) =>
  bill_id ? { bill_id, waiting_quantity } : { bill_id: 0 }

/**
 * Converts a line of a sales or purchase form to request fields. Its ids depend on the `mode` of the form:
 * - 'stored' (edits a document): `id` is the id of the stored line.
 * - 'refund' (returns goods): `id` is 0, and `refund_product_id` is the id of the line that is returned.
 * - 'new', 'copy' and 'convert': `id` is 0.
 */
export const documentLineRequestFields = (
  pricing: LinePricing,
  { mode }: Pick<DocumentStart, 'mode'>,
  line: GoodsLine,
) => ({
  id: (mode === 'stored' && line.gid) || 0,
  ...(pricing.name === 'purchase' && purchaseListRequestFields(line)),
  ...lineRequestFields(pricing, line),
  carriage: 0,
  ...(mode === 'refund' && { refund_product_id: line.gid, refund_quantity: line.refund_quantity }),
})
