import { numFilterEight, numFilterSix, isSameValue } from '@/common/numbers'

/** A product in a list of production, or a use of a member's package: how much of it, and what that costs. */
export interface PlannedLine {
  /** The line's own, 0 for a new one; of a package, which one is used. */
  id: number | string
  product_id: number | string
  /** Which item of the package. */
  sub_product_id?: number | string
  product_name: string
  spec: string
  unit: string
  purchase_price: number | string
  quantity: number | string
  amount: number | string
  remark: string
  product_img: string
  [field: string]: any
}

const number = (value: unknown) => Number(value) || 0
export const amountOf = ({ purchase_price, quantity }: Pick<PlannedLine, 'purchase_price' | 'quantity'>) =>
  numFilterEight(number(purchase_price) * number(quantity))
/** What a list of them comes to. */
export const totalOf = (lines: Pick<PlannedLine, 'amount'>[]) =>
  numFilterEight(lines.reduce((sum, { amount }) => sum + number(amount), 0))

type Product = { [field in 'product_name' | 'unit']: string } & Record<string, any>

/** A new line, of a product that was picked (its `id` is the product's) or that a bill of materials names. */
export function plannedLine(
  { product_name, spec = '', unit, purchase_price: price, product_img = '', ...of }: Product,
  quantity: number | string,
): PlannedLine {
  const purchase_price = price || 0 // some products have none
  return {
    id: 0,
    product_id: of.product_id ?? of.id,
    product_name,
    spec,
    unit,
    purchase_price,
    quantity,
    amount: amountOf({ purchase_price, quantity }),
    remark: '',
    product_img,
  }
}

const isOne = (line: PlannedLine, other: PlannedLine) =>
  isSameValue(line.product_id, other.product_id) && line.unit === other.unit

/** Adds lines to those of a list, which stays as it was: one that is there already becomes more, at its own price. */
export function addPlanned(stored: PlannedLine[], added: PlannedLine[], isSame = isOne): PlannedLine[] {
  const lines = stored.map((line) => ({ ...line }))
  for (const line of added) {
    const known = lines.find((each) => isSame(each, line))
    if (!known) lines.push({ ...line })
    else {
      known.quantity = numFilterSix(number(known.quantity) + number(line.quantity))
      known.amount = amountOf(known)
    }
  }
  return lines
}
