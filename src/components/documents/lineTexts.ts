import { numFilter } from '@/common/numbers'
import type { GoodsLine } from '../lines/mergeLines'

/** What a line of a document shows below the name of its product. */
export interface LineTexts {
  about?: string[]
  /** Price and quantity. */
  left: string
  /** What it comes to. */
  right?: string
  notes?: string[]
}

const number = (value: unknown) => Number(value) || 0

interface Priced {
  price: 'sale_price' | 'purchase_price'
  rate: 'sale_tax_rate' | 'purchase_tax_rate'
  /** Whether the user may see money. */
  sees: boolean
}

/** A line with a price. Its amount is before tax. */
export function pricedTexts(line: GoodsLine, { price, rate, sees }: Priced): LineTexts {
  const [each, tax] = [number(line[price]), number(line[rate])]
  const how = `${line.value_num} ${line.unit}`
  const plain = price === 'sale_price' && !line.spec && !tax
  return {
    about: [
      plain ? '' : `规格: ${line.spec || '无'}`,
      tax ? `税率:${tax}%` : '',
      tax && sees ? `含税单价:${numFilter(each + (each * tax) / 100)}` : '',
    ],
    left: sees ? `${line[price]} * ${how}` : how,
    right: sees ? `合: ${numFilter(each * number(line.value_num))} 元` : '',
    notes: [line.remark ? `备注: ${line.remark}` : ''],
  }
}
