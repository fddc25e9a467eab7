import {
  type ComeType,
  type GoodsPickerSettings,
  type LinesMemoryKey,
  productTypes,
} from '@/shared/comeTypes'
import { companyOptions } from '@/common/companyCache'
import { numFilter, numFilterSix } from '@/common/numbers'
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
  type.isLimitedByStock && companyOptions().sales_minus !== 1 && isKeptInStock(line)
/** Returns whether the company allows several lines for one product. */
export const canRepeatProducts = () => companyOptions().select_product_repeat === 1

/**
 * Applies a member's discount to the price of a line. `discount_rate` is the share to pay in tenths: '9' is 10% off, '10' or
 * undefined the full price. The line's `tax_rate` then contains the discount in percent, and `tax_rate_price` its amount.
 */
export function applyMemberDiscount(line: GoodsLine, discount_rate: string | undefined): GoodsLine {
  const tax_rate = numFilterSix(10 * (10 - Number(discount_rate || 10)))
  // A list price with more than two decimals isn't rounded.
  if (!tax_rate) return { ...line, tax_rate, tax_rate_price: 0 }
  const tax_rate_price = numFilter((Number(line.sale_price) * tax_rate) / 100)
  return {
    ...line,
    tax_rate,
    tax_rate_price,
    sale_price: numFilter(Number(line.sale_price) - tax_rate_price),
  }
}

/**
 * Adds selected goods to the lines of the form below and closes the picker. If a quantity is missing or not in stock, it
 * shows a message instead.
 */
export function addGoodsToForm(
  { target, quantityName }: ComeType,
  goods: GoodsLine[],
  rules: Partial<MergeRules>,
) {
  const merged = mergeLines(getFormLines(target), goods, { quantityName, ...rules })
  if (typeof merged === 'string') return toast(merged)
  setFormLines(target, merged)
  closePage()
}

/** Returns whether one of the lines has no quantity, and shows a message in that case. */
export function warnIfQuantityMissing({ quantityName }: GoodsPickerSettings, goods: GoodsLine[]) {
  const error = goods.map((line) => missingQuantityError(line, quantityName)).find(Boolean)
  if (error) toast(error)
  return !!error
}

/**
 * Adds selected goods to the list that a form of production or of package use keeps in memory (`type.target`). Returns
 * false, after a message, if a quantity is missing. It doesn't close the picker. `toLine` converts a picked product,
 * `isSame` decides which lines are added up.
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
