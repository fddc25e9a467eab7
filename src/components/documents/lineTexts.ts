import { numFilter, formatPrice } from '@/common/numbers'
import type { GoodsLine } from '../lines/mergeLines'
import type { PlannedLine } from '../lines/plannedLines'

/** What a line of a document shows below the name of its product. */
export interface LineTexts {
  /** The path of its picture, where lines have one. */
  picture?: string
  about?: string[]
  /** Price and quantity. */
  left?: string
  /** What it comes to. */
  right?: string
  notes?: string[]
  /** In place of price and quantity, each over what it tells. */
  figures?: [value: unknown, label: string][]
}

const number = (value: unknown) => Number(value) || 0

interface Priced {
  price: 'sale_price' | 'purchase_price'
  rate: 'sale_tax_rate' | 'purchase_tax_rate'
  /** Whether the user may see money. */
  sees: boolean
  /** Stands between a quantity and its unit. */
  gap?: '' | ' '
}

/** A line with a price. Its amount is before tax. */
export function pricedTexts(line: GoodsLine, { price, rate, sees, gap = ' ' }: Priced): LineTexts {
  const [each, tax] = [number(line[price]), number(line[rate])]
  const how = `${line.value_num}${gap}${line.unit}`
  const plain = price === 'sale_price' && !line.spec && !tax
  return {
    about: [
      plain ? '' : `规格: ${line.spec || '无'}`,
      tax ? `税率:${tax}%` : '',
      tax && sees ? `含税单价:${numFilter(each + (each * tax) / 100)}` : '',
    ],
    left: sees ? `${formatPrice(line[price])} * ${how}` : how,
    right: sees ? `合: ${numFilter(each * number(line.value_num))} 元` : '',
    notes: [line.remark ? `备注: ${line.remark}` : ''],
  }
}

/** A line of what production needs or makes, with the names of its quantity and of what it comes to. */
export const plannedTexts = (
  { product_img, spec, unit, quantity, purchase_price, amount }: PlannedLine,
  quantityName = '所需数量',
  amountName = '所需费用',
): LineTexts => ({
  picture: product_img,
  about: [`规格 : ${spec || '未设置'}`, `单位 : ${unit || '未设置'}`],
  figures: [
    [quantity, quantityName],
    [purchase_price, '采购价'],
    [amount, amountName],
  ],
})
