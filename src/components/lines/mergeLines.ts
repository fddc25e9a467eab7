import { numFilterSix, isSameValue } from '@/common/numbers'

/** A unit of a product that comes in several. */
export interface GoodsUnit {
  vice_unit: string
  sale_price: number | string
  purchase_price: number | string
  stock_count: number | string
  /** How many of the smallest unit it holds. */
  ratio?: number | string
  allow_decimal?: number
}

/** A product in a document: the fields that its picker gave, the unit chosen and how much of it. */
export interface GoodsLine {
  /** The product's. */
  id: number | string
  product_name: string
  spec?: string
  unit: string
  value_num: number | string
  sale_price?: number | string
  purchase_price?: number | string
  /** In the line's unit, in the document's warehouse. */
  stock_count?: number | string
  /** 1: also parts of a unit. */
  allow_decimal?: number | string
  /** Of a stock take: nobody has counted it, its quantity is what the books say. */
  is_filled?: 0 | 1
  product_type?: number | string
  product_img?: string
  remark?: string
  /** The line's own id in its document. */
  gid?: number | string
  /** The line of the purchase list that it takes. */
  bill_id?: number | string
  /** 1: it comes in several units. */
  is_multi_unit?: number | string
  /** How many of the smallest unit make one of the line's. */
  ratio?: number | string
  unit_list?: GoodsUnit[]
  /** In percent. A document has one rate for each line, a product one for sales and one for purchases. */
  tax_rate?: number | string
  sale_tax_rate?: number | string
  purchase_tax_rate?: number | string
  /** The price after a discount, with its tax, and what the whole line comes to. */
  actual_sale_price?: number | string
  tax_rate_price?: number | string
  sale_tax_rate_all_price?: number | string
  /** How much of it a return has taken back by now, and how much there was before a change. */
  refund_quantity?: number | string
  old_value_num?: number | string
  /** The name that production gives its quantity. */
  quantity?: number | string
  /** Of a package: its item, what it is called, and its last day. */
  sub_product_id?: number | string
  package_name?: string
  expired_time?: string
  /** Whom a line of the purchase list is for. */
  payee_id?: number | string
  payee_name?: string
  payee_project_id?: number | string
  payee_project_name?: string
}

export interface MergeRules<Line extends GoodsLine = GoodsLine> {
  /** What the document calls a quantity, such as 出货数: refusals name it. */
  quantityName: string
  /** Takes lines without a quantity, as a stock take does. */
  zero?: boolean
  /** A product may stand in several lines. */
  repeats?: boolean
  /** Whether the stock limits a line that is there already. */
  guarded?: (stored: Line) => boolean
  /** Which lines are one; without it those of one product in one unit. */
  isSame?: (stored: Line, picked: Line) => boolean
  /** What becomes of a line that is new to the document. */
  added?: (picked: Line) => Line
}

/** What changes with the stock of a line: a count that nobody has typed follows it. */
export const atStock = ({ is_filled }: Pick<GoodsLine, 'is_filled'>, stock_count: number | string) => ({
  stock_count,
  ...(is_filled && { value_num: Number(stock_count) || 0 }),
})

const isOne = (stored: GoodsLine, picked: GoodsLine) =>
  isSameValue(stored.id, picked.id) && stored.unit === picked.unit

/** Refuses a line of nothing. */
export const refuseNone = ({ product_name, value_num }: GoodsLine, quantityName: string) =>
  !(Number(value_num) > 0) && `[${product_name}]${quantityName}不能为0`

/**
 * Puts picked lines into those of a document: the list that comes of it, or the text that refuses it. What it is given
 * stays as it was.
 */
export function mergeLines<Line extends GoodsLine>(
  stored: Line[],
  picked: Line[],
  { quantityName, zero, repeats, guarded, isSame = isOne, added = (line) => line }: MergeRules<Line>,
): Line[] | string {
  const lines = stored.map((line) => ({ ...line }))
  for (const line of picked) {
    const none = !zero && refuseNone(line, quantityName)
    if (none) return none
    const known = lines.slice(0, stored.length).filter((each) => isSame(each, line))
    // What was filled in has been counted with the line that is there.
    const more = line.is_filled ? 0 : Number(line.value_num)
    const sum = (to: Line) => numFilterSix(Number(to.value_num) + more)
    // Of several lines of one product the first takes what is added.
    for (const each of repeats ? known : known.slice(0, 1))
      if (guarded?.(each) && Number(each.stock_count) < sum(each))
        return `[${each.product_name}]${quantityName}不能大于库存`
    if (known[0] && !repeats) {
      known[0].value_num = sum(known[0])
      if (more) delete known[0].is_filled
    } else lines.push(added({ ...line }))
  }
  return lines
}
