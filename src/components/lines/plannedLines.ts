import { roundTo8Digits, roundTo6Digits, isSameValue } from '@/common/numbers'

/** A material or product in a form of production, or an item that a member uses from a package. */
export interface PlannedLine {
  /** Id of the line, 0 for a new one. For a package: id of the member's package. */
  id: number | string
  product_id: number | string
  /** Id of the item in the package. */
  sub_product_id?: number | string
  product_name: string
  spec: string
  unit: string
  purchase_price: number | string
  quantity: number | string
  amount: number | string
  remark: string
  product_img: string
  /** Of a product in quick production: the quantity for which the plan contains its materials. 0 or absent if unknown. */
  bomQuantity?: number
  [field: string]: any
}

const number = (value: unknown) => Number(value) || 0
/** Calculates the amount of a line in yuan: price times quantity, with up to eight decimals. */
export const plannedLineAmount = ({
  purchase_price,
  quantity,
}: Pick<PlannedLine, 'purchase_price' | 'quantity'>) =>
  roundTo8Digits(number(purchase_price) * number(quantity))
/** Adds up the amounts of lines, in yuan. */
export const plannedLinesTotal = (lines: Pick<PlannedLine, 'amount'>[]) =>
  roundTo8Digits(lines.reduce((sum, { amount }) => sum + number(amount), 0))

type PlannableProduct = { [field in 'product_name' | 'unit']: string } & Record<string, any>

/**
 * Builds a new line for a production form from a product and its quantity. The id of the product is `product_id`, or `id`
 * for products from a picker.
 */
export function toPlannedLine(product: PlannableProduct, quantity: number | string): PlannedLine {
  const { product_name, spec = '', unit, product_img = '' } = product
  const purchase_price = product.purchase_price || 0 // some products have none
  return {
    id: 0,
    product_id: product.product_id ?? product.id,
    product_name,
    spec,
    unit,
    purchase_price,
    quantity,
    amount: plannedLineAmount({ purchase_price, quantity }),
    remark: '',
    product_img,
  }
}

const isSameProductAndUnit = (line: PlannedLine, other: PlannedLine) =>
  isSameValue(line.product_id, other.product_id) && line.unit === other.unit

/**
 * Returns the lines of a production form together with the `added` lines. An added line with the product and unit of an
 * existing line increases its quantity. `isSame` can replace this comparison.
 */
export function addPlannedLines(
  formLines: PlannedLine[],
  added: PlannedLine[],
  isSame = isSameProductAndUnit,
): PlannedLine[] {
  const lines = formLines.map((line) => ({ ...line }))
  for (const line of added) {
    const existing = lines.find((each) => isSame(each, line))
    if (!existing) lines.push({ ...line })
    else {
      existing.quantity = roundTo6Digits(number(existing.quantity) + number(line.quantity))
      existing.amount = plannedLineAmount(existing)
      if (line.bomQuantity)
        existing.bomQuantity = roundTo6Digits(number(existing.bomQuantity) + line.bomQuantity)
    }
  }
  return lines
}
