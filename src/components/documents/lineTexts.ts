import { roundToCents, formatPrice } from '@/common/numbers'
import type { GoodsLine } from '../lines/mergeLines'
import type { PlannedLine } from '../lines/plannedLines'

/** Texts that a line of a document shows below the name of its product. */
export interface LineTexts {
  /** Path of its picture, if these lines have pictures. */
  picture?: string
  about?: string[]
  /** Price and quantity. */
  left?: string
  /** Amount. */
  right?: string
  notes?: string[]
  /** Labelled values that replace price and quantity. */
  figures?: [value: unknown, label: string][]
}

const number = (value: unknown) => Number(value) || 0

/** Returns the text that shows the price of a line before the customer was changed. Empty if it is still the same. */
const replacedPriceText = ({ replaced_price, sale_price }: GoodsLine) =>
  replaced_price === undefined || number(replaced_price) === number(sale_price)
    ? ''
    : `原价: ${formatPrice(replaced_price)}`

interface LineTextOptions {
  priceField: 'sale_price' | 'purchase_price'
  taxRateField: 'sale_tax_rate' | 'purchase_tax_rate'
  canSeeAmounts: boolean
  /** Text between a quantity and its unit. */
  gap?: '' | ' '
}

/**
 * Returns the texts that a form shows for a line of goods:
 * - `about`: spec, tax rate and price including tax
 * - `left`: price and quantity
 * - `right`: amount
 * - `notes`: remark
 *
 * Without `canSeeAmounts`, prices and amounts are left out. `gap` is the text between quantity and unit.
 */
export function pricedLineTexts(
  line: GoodsLine,
  { priceField, taxRateField, canSeeAmounts, gap = ' ' }: LineTextOptions,
): LineTexts {
  const unitPrice = number(line[priceField])
  const taxPercent = number(line[taxRateField])
  const priceWithTax = unitPrice + (unitPrice * taxPercent) / 100
  const quantityText = `${line.value_num}${gap}${line.unit}`
  const hidesSpec = priceField === 'sale_price' && !line.spec && !taxPercent
  return {
    about: [
      hidesSpec ? '' : `规格: ${line.spec || '无'}`,
      taxPercent ? `税率:${taxPercent}%` : '',
      taxPercent && canSeeAmounts ? `含税单价:${roundToCents(priceWithTax)}` : '',
    ],
    left: canSeeAmounts ? `${formatPrice(line[priceField])} * ${quantityText}` : quantityText,
    right: canSeeAmounts ? `合: ${roundToCents(unitPrice * number(line.value_num))} 元` : '',
    notes: [canSeeAmounts ? replacedPriceText(line) : '', line.remark ? `备注: ${line.remark}` : ''],
  }
}

/**
 * Returns the texts that a form shows for a line of material or products in production:
 * - `picture`: path of the product's picture
 * - `about`: spec and unit
 * - `figures`: quantity, purchase price and amount, each with its label
 */
export const plannedLineTexts = (
  { product_img, spec, unit, quantity, purchase_price, amount }: PlannedLine,
  quantityLabel = '所需数量',
  amountLabel = '所需费用',
): LineTexts => ({
  picture: product_img,
  about: [`规格 : ${spec || '未设置'}`, `单位 : ${unit || '未设置'}`],
  figures: [
    [quantity, quantityLabel],
    [purchase_price, '采购价'],
    [amount, amountLabel],
  ],
})
