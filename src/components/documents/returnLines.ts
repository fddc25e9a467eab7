import { prorate } from '@/shared/documentTotals'
import { numFilter, numFilterSix, isSameValue } from '@/common/numbers'
import { type GoodsLine, mergeLines } from '../lines/mergeLines'

type Row = Record<string, any>

/**
 * Returns a copy of an order with only what can still be returned. A form for a return starts with this copy.
 * - Quantities, carriage and discount are reduced by what was returned before.
 * - Lines that were returned completely are omitted.
 */
export function toReturnableOrder(order: Row): Row {
  const remainingAmount = (name: string) =>
    Math.max(0, numFilter(Number(order[name] || 0) - Number(order[`refund_${name}`] || 0)))
  return {
    ...order,
    carriage: remainingAmount('carriage'),
    discount_amount: remainingAmount('discount_amount'),
    product_list: order.product_list
      .map((line: Row) => {
        const quantity = numFilterSix(Number(line.quantity) - Number(line.refund_quantity || 0))
        return { ...line, quantity, amount: (Number(line.amount) * quantity) / Number(line.quantity) }
      })
      .filter(({ quantity }: Row) => quantity > 0),
  }
}

/**
 * Returns the `carriage` and `discount_amount` to refund for returned goods, in proportion to their price.
 * - First parameter: the result of `toReturnableOrder`.
 * - `returnedLines`: the lines of the return form. Lines without `gid`, the id of the order's line, don't count.
 */
export function calculateReturnedCharges(
  { product_list, carriage, discount_amount }: Row,
  returnedLines: GoodsLine[],
) {
  const returnedQuantities = new Map(
    returnedLines.map(({ gid, value_num }) => [Number(gid), Number(value_num) || 0]),
  )
  let [returned, kept] = [0, 0]
  for (const { id, quantity, amount } of product_list as Row[]) {
    const returnedAmount = (amount * Math.min(returnedQuantities.get(Number(id)) ?? 0, quantity)) / quantity
    returned += returnedAmount
    kept += amount - returnedAmount
  }
  const share = (sum: number) => prorate(sum, [returned, kept])[0]!
  return { carriage: share(carriage), discount_amount: share(discount_amount) }
}

/** Returns how much of a line can still be returned, in its unit. Infinity for goods that aren't from the order. */
export const maxReturnQuantity = ({ product_list }: Row, { gid }: GoodsLine): number =>
  (product_list as Row[]).find(({ id }) => isSameValue(id, gid))?.quantity ?? Infinity

/**
 * Links the lines of a return form to the lines of the original order. Returns all lines of the form. Call it after the user
 * has added goods.
 * - A line is linked to the order's line with the same product and unit, if there is one.
 * - If a line returns more than the order's line allows, the excess becomes a separate line.
 * - `order`: the result of `toReturnableOrder`.
 * - `toFormLine` converts a line of the order to a line of the form. Newly linked lines get their price this way.
 */
export function linkReturnLines(
  order: Row,
  lines: GoodsLine[],
  toFormLine: (stored: Row) => GoodsLine,
): GoodsLine[] {
  const excessLines: GoodsLine[] = []
  const linkedIds = new Set(lines.map(({ gid }) => Number(gid)))
  const linkToOrder = (line: GoodsLine) => {
    const stored = (order.product_list as Row[]).find(
      ({ id, product_id, unit }) =>
        !linkedIds.has(Number(id)) && isSameValue(product_id, line.id) && unit === line.unit,
    )
    if (line.gid || !stored) return
    linkedIds.add(Number(stored.id))
    return { ...toFormLine(stored), value_num: line.value_num }
  }
  const splitExcess = (line: GoodsLine) => {
    const left = maxReturnQuantity(order, line)
    const more = numFilterSix(Number(line.value_num) - left)
    if (!(more > 0)) return line
    const { gid, refund_quantity, ...goods } = line
    excessLines.push({ ...goods, value_num: more })
    return { ...line, value_num: left }
  }
  const orderLines = lines.map((line) => splitExcess(linkToOrder(line) ?? line))
  const otherLines: GoodsLine[] = []
  for (const line of excessLines) {
    const own = linkToOrder(line) // an order may have a product in two lines
    if (own) orderLines.push(splitExcess(own))
    else otherLines.push(line)
  }
  const isSameLine = (stored: GoodsLine, { id, unit }: GoodsLine) =>
    !stored.gid && isSameValue(stored.id, id) && stored.unit === unit
  return mergeLines(orderLines, otherLines, { quantityLabel: '退货数', isSameLine }) as GoodsLine[]
}
