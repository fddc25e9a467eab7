import {
  type ComeType,
  type GoodsPickerSettings,
  type LinesMemoryKey,
  productTypes,
} from '@/shared/comeTypes'
import { isSettingOn } from '@/shared/settings'
import { companyOptions } from '@/common/companyCache'
import { roundToCents, roundTo6Digits } from '@/common/numbers'
import { getPms } from '@/common/session'
import { toast } from '@/shell/messages'
import { closePage } from '@/shell/pages'
import { type GoodsLine, mergeLines, type MergeRules, missingQuantityError } from '../lines/mergeLines'
import { addPlannedLines, type PlannedLine, toPlannedLine } from '../lines/plannedLines'
import { getFormLines, setFormLines } from '../lines/useFormLines'

// Shared by the goods pickers and the barcode pages.

/** Returns which price a picker shows, with its label, or undefined if there is none or the user has no right to see it. */
export const visiblePrice = ({ price }: GoodsPickerSettings) =>
  price && (!price.right || getPms('stock_product_list', price.right)) ? price : undefined

/** Returns whether a product is kept in stock. Packages and services aren't. */
export const isKeptInStock = ({ product_type }: Pick<GoodsLine, 'product_type'>) =>
  product_type !== productTypes.package && product_type !== productTypes.service

/**
 * Returns a function that tells whether a product in this type of document can't exceed its stock. Nothing is limited if the
 * company allows negative stock.
 */
export const stockLimitOf = (type: ComeType) => (line: GoodsLine) =>
  type.isLimitedByStock && !isSettingOn(companyOptions(), 'sales_minus') && isKeptInStock(line)
/** Returns whether the company allows several lines for one product. */
export const canRepeatProducts = () => isSettingOn(companyOptions(), 'select_product_repeat')

/**
 * Returns a line with its price reduced by a member's discount.
 * - `discount_rate`: tenths of the price that the member pays. '9' is 10% off, undefined is the full price.
 * - In the result, `tax_rate` is the discount in percent, and `tax_rate_price` the discount per unit in yuan.
 */
export function applyMemberDiscount(line: GoodsLine, discount_rate: string | undefined): GoodsLine {
  const tenthsToPay = Number(discount_rate || 10)
  const discountPercent = roundTo6Digits(10 * (10 - tenthsToPay))
  // A list price with more than two decimals isn't rounded.
  if (!discountPercent) return { ...line, tax_rate: discountPercent, tax_rate_price: 0 }
  const fullPrice = Number(line.sale_price)
  const discount = roundToCents((fullPrice * discountPercent) / 100)
  return {
    ...line,
    tax_rate: discountPercent,
    tax_rate_price: discount,
    sale_price: roundToCents(fullPrice - discount),
  }
}

/**
 * Adds selected goods to the form that has opened the picker, and closes the picker. If a quantity is missing or exceeds the
 * stock, shows a message instead. `rules` are those of `mergeLines`.
 */
export function addGoodsToForm(
  { target, quantityLabel }: ComeType,
  goods: GoodsLine[],
  rules: Partial<MergeRules>,
) {
  const merged = mergeLines(getFormLines(target), goods, { quantityLabel, ...rules })
  if (typeof merged === 'string') return toast(merged)
  setFormLines(target, merged)
  closePage()
}

/** Returns whether one of the selected goods has no quantity, and shows a message if so. */
export function warnIfQuantityMissing({ quantityLabel }: GoodsPickerSettings, goods: GoodsLine[]) {
  const error = goods.map((line) => missingQuantityError(line, quantityLabel)).find(Boolean)
  if (error) toast(error)
  return !!error
}

/**
 * Adds selected goods to the production or package form that has opened the picker. Returns true, and leaves the picker
 * open. If a quantity is missing, shows a message and returns false.
 * - `toLine`: converts selected goods to a line of the form.
 * - `isSame(formLine, newLine)`: returns whether the new quantity is added to `formLine`, instead of adding a new line. By
 *   default, true for the same product and unit.
 */
export function addPlannedGoods(
  type: GoodsPickerSettings & { target: LinesMemoryKey },
  goods: GoodsLine[],
  toLine: (picked: GoodsLine) => PlannedLine = (picked) => toPlannedLine(picked, picked.value_num),
  isSame?: Parameters<typeof addPlannedLines>[2],
) {
  if (warnIfQuantityMissing(type, goods)) return false
  setFormLines(
    type.target,
    addPlannedLines(getFormLines<PlannedLine>(type.target), goods.map(toLine), isSame),
  )
  return true
}
