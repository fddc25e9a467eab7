import { type ComeType, productTypes } from '@/common/comeTypes'
import { companyOptions } from '@/common/companyRecords'
import { numFilter, numFilterSix } from '@/common/numbers'
import { getPms } from '@/common/session'
import { type GoodsLine, mergeLines, type MergeRules } from '@/components/lines/mergeLines'
import { storedLines, storeLines } from '@/components/lines/useLines'
import { toast } from '@/shell/messages'
import { closePage } from '@/shell/pages'

// What the goods picker and the two barcode pages have in common.

/** The price that a document shows, for those who may see it. */
export const priceOf = ({ price }: ComeType) =>
  price && getPms('stock_product_list', price.right) ? price : undefined

/** Packages and services lie in no warehouse. */
export const hasStock = ({ product_type }: Pick<GoodsLine, 'product_type'>) =>
  product_type !== productTypes.package && product_type !== productTypes.service

/** The company sells what isn't there. */
export const sellsWithout = () => companyOptions().sales_minus === 1
export const repeats = () => companyOptions().select_product_repeat === 1

/** A member's price: the discount is told in tenths, 10 being the full price. */
export function atDiscount(line: GoodsLine, discount_rate: string | undefined): GoodsLine {
  const tax_rate = numFilterSix(10 * (10 - Number(discount_rate || 10)))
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
