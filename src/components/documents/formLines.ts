import { calculateDocumentTotals, calculateLineTotals } from '@/shared/documentTotals'
import { numFilter } from '@/common/numbers'
import type { GoodsLine } from '../lines/mergeLines'
import type { Beginning, FormSide } from './formSides'

/** How the lines of a form are priced. */
export type Named = Pick<FormSide, 'side' | 'price' | 'rate'>

/**
 * A stored line as a form holds it. There `tax_rate` and `tax_rate_price` are a discount on the line, which stored lines
 * have already taken off their price.
 */
export function formLine({ price, rate }: Named, line: Record<string, any>): GoodsLine {
  const { id, product_id, product_name, spec, unit, stock_count, allow_decimal, product_type, remark } = line
  return {
    gid: id,
    id: product_id,
    product_name,
    spec,
    unit,
    stock_count,
    allow_decimal,
    product_type,
    remark,
    [price]: line[price],
    [rate]: numFilter(line.tax_rate || 0),
    value_num: Number(line.quantity),
    refund_quantity: line.refund_quantity || 0,
  }
}

const priced =
  ({ price, rate }: Named) =>
  (line: GoodsLine) => ({
    price: line[price],
    rate: line[rate],
    quantity: line.value_num,
  })

/** What the lines of a form come to, with its carriage and discount. */
export const sumsOf = (
  side: Named,
  lines: GoodsLine[],
  { carriage, discount_amount: discount }: { carriage?: unknown; discount_amount?: unknown } = {},
) => calculateDocumentTotals(lines.map(priced(side)), { carriage, discount })

/** A line of a form as services take it. */
export function sentLine(side: Named, line: GoodsLine) {
  const { id, product_name, unit, spec, allow_decimal, remark } = line
  return {
    product_id: id,
    product_name,
    unit,
    spec,
    allow_decimal,
    [side.price]: line[side.price],
    quantity: Number(line.value_num) || 0,
    discount_rate: 0,
    discount_amount: 0,
    tax_rate: numFilter(line[side.rate] || 0),
    ...calculateLineTotals(side.side, priced(side)(line)),
    remark: remark ?? '',
  }
}

/** A line of a sale or purchase. Only those of a stored document keep their ids. */
export const documentLine = (side: Named, { way }: Pick<Beginning, 'way'>, line: GoodsLine) => ({
  id: (way === 'stored' && line.gid) || 0,
  ...(side.side === 'purchase' && { bill_id: line.bill_id || 0 }),
  ...sentLine(side, line),
  carriage: 0,
  ...(way === 'refund' && { refund_product_id: line.gid, refund_quantity: line.refund_quantity }),
})
