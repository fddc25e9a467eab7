import { prorate } from '@/shared/documentTotals'
import { roundToCents, roundTo4Digits, roundTo6Digits, roundTo8Digits, isSameValue } from '@/common/numbers'
import { type GoodsLine, mergeLines, unitRatio } from '../lines/mergeLines'

type Row = Record<string, any>

/**
 * Returns a copy of an order with only what can still be returned. A form for a return starts with this copy.
 * - Quantities, carriage and discount are reduced by what was returned before.
 * - What was written off counts as a discount, since the customer hasn't paid it.
 * - Lines that were returned completely are omitted.
 */
export function toReturnableOrder(order: Row): Row {
  const toReturnableLine = (line: Row) => {
    const orderedQuantity = Number(line.quantity)
    const returnedBefore = Number(line.refund_quantity || 0)
    const quantity = roundTo6Digits(orderedQuantity - returnedBefore)
    const amount = (Number(line.amount) * quantity) / orderedQuantity
    return { ...line, quantity, amount, refund_product_id: line.id }
  }
  const lines: Row[] = order.product_list.map(toReturnableLine)
  const sumAmounts = (rows: Row[]) => rows.reduce((sum, { amount }) => sum + (Number(amount) || 0), 0)
  const remainingGoods = sumAmounts(lines)
  const returnedGoods = sumAmounts(order.product_list) - remainingGoods
  const remainingAmount = (charged: number, returnedBefore: unknown) => {
    // Only the local service sends what earlier returns have refunded. Otherwise their goods tell.
    if (returnedBefore === undefined) return prorate(charged, [remainingGoods, returnedGoods])[0]!
    return Math.max(0, roundToCents(charged - Number(returnedBefore)))
  }
  return {
    ...order,
    carriage: remainingAmount(Number(order.carriage || 0), order.refund_carriage),
    discount_amount: remainingAmount(
      Number(order.discount_amount || 0) + Math.abs(order.written_off || 0),
      order.refund_discount_amount,
    ),
    product_list: lines.filter(({ quantity }) => quantity > 0),
  }
}

/** Returns how many base units of an order's line some lines of a return form contain. */
const returnedUnits = (lines: GoodsLine[], orderLine: Row) =>
  lines
    .filter(({ gid: orderLineId }) => isSameValue(orderLineId, orderLine.id))
    .reduce((sum, line) => sum + (Number(line.value_num) || 0) * unitRatio(line), 0)

/**
 * Returns the `carriage` and `discount_amount` to refund for returned goods, in proportion to their price.
 * - First parameter: the result of `toReturnableOrder`, or a stored return. Lines without `refund_product_id` don't count.
 * - `returnedLines`: the lines of the return form. Their `gid` is the id of a line in the first parameter.
 */
export function calculateReturnedCharges(
  { product_list = [], carriage, discount_amount }: Row,
  returnedLines: GoodsLine[],
) {
  let amount = 0
  let returnedAmount = 0
  for (const line of product_list as Row[]) {
    if (!Number(line.refund_product_id)) continue
    amount += Number(line.amount)
    returnedAmount += line.amount * (returnedUnits(returnedLines, line) / (line.quantity * unitRatio(line)))
  }
  const returnedShare = (charge: unknown) =>
    amount ? roundToCents((Number(charge) * returnedAmount) / amount) : Number(charge)
  return { carriage: returnedShare(carriage), discount_amount: returnedShare(discount_amount) }
}

/** Converts a line of the order to the unit of a returned line: of a box that was sold, single bottles may come back. */
function inUnitOf(line: GoodsLine, orderLine: Row): Row {
  if (line.unit === orderLine.unit) return orderLine
  const orderedUnits = unitRatio(line) / unitRatio(orderLine)
  const { unit, stock_count, allow_decimal } = line
  return {
    ...orderLine,
    unit,
    stock_count,
    allow_decimal,
    ratio: unitRatio(line),
    quantity: roundTo6Digits(orderLine.quantity / orderedUnits),
    sale_price: roundTo8Digits(orderLine.sale_price * orderedUnits),
    purchase_price: roundTo8Digits(orderLine.purchase_price * orderedUnits),
  }
}

/**
 * Returns how much of a line can still be returned, in its unit. Infinity for goods that aren't from the order. `formLines` may
 * contain the same goods in another unit.
 */
export function maxReturnQuantity({ product_list }: Row, line: GoodsLine, formLines: GoodsLine[]): number {
  const orderLine = (product_list as Row[]).find(({ id }) => isSameValue(id, line.gid))
  if (!orderLine) return Infinity
  const inOtherUnits = formLines.filter(({ unit }) => unit !== line.unit)
  const returnedQuantity = returnedUnits(inOtherUnits, orderLine) / unitRatio(orderLine)
  const openQuantity = Math.max(0, orderLine.quantity - returnedQuantity)
  if (line.unit === orderLine.unit) return roundTo6Digits(openQuantity)
  // Of a box of 24, 0.958333 are left after one bottle has come back. These are 23 bottles, not 22.999992.
  return roundTo6Digits(roundTo4Digits(openQuantity * unitRatio(orderLine)) / unitRatio(line))
}

/**
 * Links the lines of a return form to the lines of the original order. Returns all lines of the form. Call it after the user
 * has added goods.
 * - A line is linked to the order's line with the same product, if there is one. Lines with the same unit come first.
 * - If a line returns more than the order's line allows, the excess becomes a separate line.
 * - `order`: the result of `toReturnableOrder`.
 * - `toFormLine` converts a line of the order to a line of the form. Newly linked lines get their price this way.
 */
export function linkReturnLines(
  order: Row,
  lines: GoodsLine[],
  toFormLine: (stored: Row) => GoodsLine,
): GoodsLine[] {
  const formLines = [...lines]
  /** Returns the line linked to a line of the order, or undefined if the order has none left for it. */
  const linkToOrder = (line: GoodsLine) => {
    const hasSameUnit = ({ unit }: Row) => unit === line.unit
    const isLinked = ({ id }: Row) => formLines.some((each) => isSameValue(each.gid, id) && hasSameUnit(each))
    const orderLine = (order.product_list as Row[])
      .filter((each) => isSameValue(each.product_id, line.id) && !isLinked(each))
      .sort((a, b) => Number(hasSameUnit(b)) - Number(hasSameUnit(a)))
      .find(({ id }) => maxReturnQuantity(order, { ...line, gid: id }, formLines) > 0)
    return orderLine && toFormLine(inUnitOf(line, orderLine))
  }
  // This loop also reaches the lines that it adds, since the order may have the same product in a further line.
  for (const [index, line] of formLines.entries()) {
    const linkedLine = line.gid ? line : linkToOrder(line)
    if (!linkedLine) continue
    const value_num = Math.min(Number(line.value_num), maxReturnQuantity(order, linkedLine, formLines))
    const excess = roundTo6Digits(Number(line.value_num) - value_num)
    const { gid, refund_quantity, ...goods } = linkedLine
    formLines[index] = { ...linkedLine, value_num }
    if (excess) formLines.push({ ...goods, value_num: excess })
  }
  const isSameOtherLine = (formLine: GoodsLine, { gid, id, unit }: GoodsLine) =>
    !gid && !formLine.gid && isSameValue(formLine.id, id) && formLine.unit === unit
  return mergeLines(formLines.slice(0, lines.length), formLines.slice(lines.length), {
    quantityLabel: '退货数',
    isSameLine: isSameOtherLine,
  }) as GoodsLine[]
}
