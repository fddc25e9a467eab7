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
import { type GoodsLine, mergeLines, type MergeRules, refuseNone } from '../lines/mergeLines'
import { addPlanned, type PlannedLine, plannedLine } from '../lines/plannedLines'
import { storedLines, storeLines } from '../lines/useLines'

// What pickers of goods and the pages that read their barcodes have in common.

/** The price that a picker shows, for those who may see it. */
export const priceOf = ({ price }: GoodsPickerSettings) =>
  price && (!price.right || getPms('stock_product_list', price.right)) ? price : undefined

/** Packages and services lie in no warehouse. */
export const hasStock = ({ product_type }: Pick<GoodsLine, 'product_type'>) =>
  product_type !== productTypes.package && product_type !== productTypes.service

/** Whether the stock limits how much of a product a document can take: not where the company sells what isn't there. */
export const limitedBy = (type: ComeType) => (line: GoodsLine) =>
  type.isLimitedByStock && companyOptions().sales_minus !== 1 && hasStock(line)
export const repeats = () => companyOptions().select_product_repeat === 1

/** A member's price: the discount is told in tenths, 10 being the full price. */
export function atDiscount(line: GoodsLine, discount_rate: string | undefined): GoodsLine {
  const tax_rate = numFilterSix(10 * (10 - Number(discount_rate || 10)))
  // The list price may be finer than a cent, and stays so.
  if (!tax_rate) return { ...line, tax_rate, tax_rate_price: 0 }
  const tax_rate_price = numFilter((Number(line.sale_price) * tax_rate) / 100)
  return {
    ...line,
    tax_rate,
    tax_rate_price,
    sale_price: numFilter(Number(line.sale_price) - tax_rate_price),
  }
}

/** Puts the goods into the document below and goes back to it, unless something refuses them. */
export function handOver({ target, quantityName }: ComeType, goods: GoodsLine[], rules: Partial<MergeRules>) {
  const merged = mergeLines(storedLines(target), goods, { quantityName, ...rules })
  if (typeof merged === 'string') return toast(merged)
  storeLines(target, merged)
  closePage()
}

/** Whether one of the goods has no quantity, which the user is then told. */
export function lacksQuantity({ quantityName }: GoodsPickerSettings, goods: GoodsLine[]) {
  const none = goods.map((line) => refuseNone(line, quantityName)).find(Boolean)
  if (none) toast(none)
  return !!none
}

/**
 * Puts the goods into the list that production, or the use of a package, keeps in memory. False when something refuses
 * them; the page goes back by itself.
 */
export function planGoods(
  type: GoodsPickerSettings & { target: LinesMemoryKey },
  goods: GoodsLine[],
  line: (picked: GoodsLine) => PlannedLine = (picked) => plannedLine(picked, picked.value_num),
  isSame?: Parameters<typeof addPlanned>[2],
) {
  if (lacksQuantity(type, goods)) return false
  storeLines(type.target, addPlanned(storedLines<PlannedLine>(type.target), goods.map(line), isSame))
  return true
}
