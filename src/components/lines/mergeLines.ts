import type { PricedLine } from '@/shared/documentTotals'
import { roundTo4Digits, roundTo6Digits, isSameValue } from '@/common/numbers'

/** One of the units of a product that comes in several. */
export interface GoodsUnit {
  vice_unit: string
  sale_price: number | string
  purchase_price: number | string
  stock_count: number | string
  /** In percent. Only units with the last prices of a customer have it. */
  sale_tax_rate?: number | string
  /** How many base units it holds. */
  ratio?: number | string
  allow_decimal?: number
}

/** A product in a form: the fields that the picker returned, with the selected unit and quantity. */
export interface GoodsLine {
  /** Id of the product. */
  id: number | string
  product_name: string
  spec?: string
  unit: string
  value_num: number | string
  sale_price?: number | string
  purchase_price?: number | string
  /** Quantity in stock, in the line's unit and in the warehouse of the form. */
  stock_count?: number | string
  /** 1: the quantity may have decimals. */
  allow_decimal?: number | string
  /** 1: in a stocktake, the quantity is still that of the books, since the product wasn't counted yet. */
  is_filled?: 0 | 1
  product_type?: number | string
  product_img?: string
  remark?: string
  /** Id of the line in its stored document. */
  gid?: number | string
  /** Id of the line in the purchase list that this line fulfils. */
  bill_id?: number | string
  /** What was left to buy of that line when it was picked. */
  waiting_quantity?: number | string
  /** 1: the product comes in several units. */
  is_multi_unit?: number | string
  /** How many base units one of the line's unit holds. */
  ratio?: number | string
  unit_list?: GoodsUnit[]
  /** Tax rates in percent. */
  sale_tax_rate?: number | string
  purchase_tax_rate?: number | string
  /** Discount in a sales form: in percent, and in yuan per unit. */
  tax_rate?: number | string
  tax_rate_price?: number | string
  /** 1: the user has entered the price, the discount or the tax rate. They stay if the customer is changed. */
  has_entered_price?: 1
  /** 1: the continuous scanner has added the line with its usual price, not with the last one of the customer. */
  has_usual_price?: 1
  /** Price before the customer was changed. */
  replaced_price?: number | string
  /** In the price panel of a sales line: the unit price before discount and tax, and the one with both. */
  actual_sale_price?: number | string
  sale_tax_rate_all_price?: number | string
  /** In a return: what it adds to tax and amount (`PricedLine`) as long as price, tax rate and quantity are these. */
  rounding?: PricedLine
  /** Quantity that was already returned, and the quantity before a change. */
  refund_quantity?: number | string
  old_value_num?: number | string
  /** The quantity in production, which uses this name instead of `value_num`. */
  quantity?: number | string
  /** Of a package: id of its item, name of the package, and last day on which it can be used. */
  sub_product_id?: number | string
  package_name?: string
  expired_time?: string
  /** In the purchase list: the supplier. */
  payee_id?: number | string
  payee_name?: string
  payee_project_id?: number | string
  payee_project_name?: string
}

/**
 * Returns how many base units one of the line's unit holds. Stored lines contain it, picked ones have it in `unit_list`.
 * Undefined if the service hasn't sent it.
 */
export function findUnitRatio({ ratio, unit, unit_list }: Partial<GoodsLine>): number | undefined {
  const known = ratio ?? unit_list?.find(({ vice_unit }) => vice_unit === unit)?.ratio
  return known === undefined ? undefined : Number(known) || 1
}

/** Returns how many base units one of the line's unit holds, or 1 if that is unknown. */
export const unitRatio = (line: Partial<GoodsLine>) => findUnitRatio(line) ?? 1

/**
 * Returns whether a quantity exceeds the stock of a line. The stock isn't exact if goods were sold in other units: 39.99998 pieces are
 * 40.
 */
export const exceedsStock = ({ stock_count }: Partial<GoodsLine>, quantity: number) =>
  roundTo4Digits(quantity - Number(stock_count)) > 0

export interface MergeRules<Line extends GoodsLine = GoodsLine> {
  /** Label of the quantity, such as 出货数, for error messages. */
  quantityLabel: string
  /** Whether lines without a quantity are accepted, as in a stocktake. */
  allowsZero?: boolean
  /** Whether a product may have several lines. */
  allowsRepeats?: boolean
  /** Returns whether a line can't have more than there is in stock. */
  isLimitedByStock?: (stored: Line) => boolean
  /**
   * Returns whether a picked line is added to an existing one. By default these are lines with the same product and unit.
   */
  isSameLine?: (stored: Line, picked: Line) => boolean
  /** Changes a line that is new to the form, for example its price. */
  toNewLine?: (picked: Line) => Line
}

/**
 * Returns the fields of a line that change when its stock is loaded again: the new `stock_count`. If `is_filled` is 1, the
 * quantity (`value_num`) becomes the new stock, too.
 */
export const stockCountChanges = (
  { is_filled }: Pick<GoodsLine, 'is_filled'>,
  stock_count: number | string,
) => ({
  stock_count,
  ...(is_filled && { value_num: Number(stock_count) || 0 }),
})

const isSameProductAndUnit = (stored: GoodsLine, picked: GoodsLine) =>
  isSameValue(stored.id, picked.id) && stored.unit === picked.unit

/** Returns an error message if the line has no quantity, else false. */
export const missingQuantityError = ({ product_name, value_num }: GoodsLine, quantityLabel: string) =>
  !(Number(value_num) > 0) && `[${product_name}]${quantityLabel}不能为0`

/**
 * Adds picked goods to the lines of a form. Returns all lines, or an error message.
 * - Goods with the product and unit of an existing line increase the quantity of that line. Picked goods with
 *   `is_filled` 1 don't increase it.
 * - With `allowsRepeats`, all picked goods become new lines.
 *
 * Returns an error message in these cases:
 * - Picked goods have no quantity, and `allowsZero` isn't set.
 * - An existing line would exceed its stock, and `isLimitedByStock` returns true for this line.
 */
export function mergeLines<Line extends GoodsLine>(
  formLines: Line[],
  picked: Line[],
  {
    quantityLabel,
    allowsZero,
    allowsRepeats,
    isLimitedByStock,
    isSameLine = isSameProductAndUnit,
    toNewLine = (line) => line,
  }: MergeRules<Line>,
): Line[] | string {
  const lines = formLines.map((line) => ({ ...line }))
  for (const line of picked) {
    const error = !allowsZero && missingQuantityError(line, quantityLabel)
    if (error) return error
    // Lines that this call has added aren't compared.
    const sameLines = lines.slice(0, formLines.length).filter((formLine) => isSameLine(formLine, line))
    // A quantity that was only filled in from the books is already part of the existing line.
    const addedQuantity = line.is_filled ? 0 : Number(line.value_num)
    const increasedQuantity = (formLine: Line) => roundTo6Digits(Number(formLine.value_num) + addedQuantity)
    // If the product has several lines, the first gets the added quantity.
    const increasedLine = allowsRepeats ? undefined : sameLines[0]

    // A new line for the same product is checked against the stock together with each existing line.
    for (const formLine of increasedLine ? [increasedLine] : sameLines)
      if (isLimitedByStock?.(formLine) && exceedsStock(formLine, increasedQuantity(formLine)))
        return `[${formLine.product_name}]${quantityLabel}不能大于库存`

    if (increasedLine) {
      increasedLine.value_num = increasedQuantity(increasedLine)
      if (addedQuantity) delete increasedLine.is_filled
    } else lines.push(toNewLine({ ...line }))
  }
  return lines
}
