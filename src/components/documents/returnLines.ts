import { prorate } from '@/shared/documentTotals'
import { roundToCents, roundTo6Digits, isSameValue } from '@/common/numbers'
import { type GoodsLine, mergeLines } from '../lines/mergeLines'

type Row = Record<string, any>

/**
 * Returns a copy of an order with only what can still be returned. A form for a return starts with this copy.
 * - Quantities, carriage and discount are reduced by what was returned before.
 * - Lines that were returned completely are omitted.
 */
export function toReturnableOrder(order: Row): Row {
  const toReturnableLine = (line: Row) => {
    const orderedQuantity = Number(line.quantity)
    const returnedBefore = Number(line.refund_quantity || 0)
    const quantity = roundTo6Digits(orderedQuantity - returnedBefore)
    return { ...line, quantity, amount: (Number(line.amount) * quantity) / orderedQuantity }
  }
  const lines: Row[] = order.product_list.map(toReturnableLine)
  const sumAmounts = (rows: Row[]) => rows.reduce((sum, { amount }) => sum + (Number(amount) || 0), 0)
  const remainingGoods = sumAmounts(lines)
  const returnedGoods = sumAmounts(order.product_list) - remainingGoods
  const remainingAmount = (name: 'carriage' | 'discount_amount') => {
    const orderAmount = Number(order[name] || 0)
    const returnedBefore = order[`refund_${name}`]
    // Only the local service sends what earlier returns have refunded. Otherwise their goods tell.
    if (returnedBefore === undefined) return prorate(orderAmount, [remainingGoods, returnedGoods])[0]!
    return Math.max(0, roundToCents(orderAmount - Number(returnedBefore)))
  }
  return {
    ...order,
    carriage: remainingAmount('carriage'),
    discount_amount: remainingAmount('discount_amount'),
    product_list: lines.filter(({ quantity }) => quantity > 0),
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
  const returnedQuantitiesByLine = new Map(
    returnedLines.map(({ gid: orderLineId, value_num: quantity }) => [
      Number(orderLineId),
      Number(quantity) || 0,
    ]),
  )
  let returnedAmount = 0
  let keptAmount = 0
  for (const { id, quantity, amount } of product_list as Row[]) {
    const returnedQuantity = Math.min(returnedQuantitiesByLine.get(Number(id)) ?? 0, quantity)
    const returnedLineAmount = (amount * returnedQuantity) / quantity
    returnedAmount += returnedLineAmount
    keptAmount += amount - returnedLineAmount
  }
  const returnedShare = (charge: number) => prorate(charge, [returnedAmount, keptAmount])[0]!
  return { carriage: returnedShare(carriage), discount_amount: returnedShare(discount_amount) }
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
  /** Ids of the order's lines to which a line of the form is linked. */
  const linkedIds = new Set(lines.map(({ gid }) => Number(gid)))
  /** Returns the line linked to a line of the order, or undefined if it is linked already or the order has none for it. */
  const linkToOrder = (line: GoodsLine) => {
    if (line.gid) return undefined
    const orderLine = (order.product_list as Row[]).find(
      ({ id, product_id, unit }) =>
        !linkedIds.has(Number(id)) && isSameValue(product_id, line.id) && unit === line.unit,
    )
    if (!orderLine) return undefined
    linkedIds.add(Number(orderLine.id))
    return { ...toFormLine(orderLine), value_num: line.value_num }
  }

  const excessLines: GoodsLine[] = []
  /** Limits a line to what can still be returned, and adds the rest to `excessLines`. */
  const splitOffExcess = (line: GoodsLine) => {
    const maxQuantity = maxReturnQuantity(order, line)
    const excess = roundTo6Digits(Number(line.value_num) - maxQuantity)
    if (!(excess > 0)) return line
    const { gid, refund_quantity, ...goods } = line
    excessLines.push({ ...goods, value_num: excess })
    return { ...line, value_num: maxQuantity }
  }

  const formLines = lines.map((line) => splitOffExcess(linkToOrder(line) ?? line))
  const unlinkedLines: GoodsLine[] = []
  // The order may have the same product in a further line. This loop also runs for excess that is split off meanwhile.
  for (const line of excessLines) {
    const linkedLine = linkToOrder(line)
    if (linkedLine) formLines.push(splitOffExcess(linkedLine))
    else unlinkedLines.push(line)
  }
  const isSameUnlinkedLine = (formLine: GoodsLine, { id, unit }: GoodsLine) =>
    !formLine.gid && isSameValue(formLine.id, id) && formLine.unit === unit
  return mergeLines(formLines, unlinkedLines, {
    quantityLabel: '退货数',
    isSameLine: isSameUnlinkedLine,
  }) as GoodsLine[]
}
