import { prorate } from '@/shared/documentTotals'
import { numFilter, numFilterSix, isSameValue } from '@/common/numbers'
import { type GoodsLine, mergeLines } from '../lines/mergeLines'

type Row = Record<string, any>

/** What earlier returns have left of an order: the form of the next one starts with all of it. */
export function leftOf(order: Row): Row {
  const rest = (name: string) =>
    Math.max(0, numFilter(Number(order[name] || 0) - Number(order[`refund_${name}`] || 0)))
  return {
    ...order,
    carriage: rest('carriage'),
    discount_amount: rest('discount_amount'),
    product_list: order.product_list
      .map((line: Row) => {
        const quantity = numFilterSix(Number(line.quantity) - Number(line.refund_quantity || 0))
        return { ...line, quantity, amount: (Number(line.amount) * quantity) / Number(line.quantity) }
      })
      .filter(({ quantity }: Row) => quantity > 0),
  }
}

/** The carriage and discount that come back with these of its goods. */
export function refundOf({ product_list, carriage, discount_amount }: Row, lines: GoodsLine[]) {
  const back = new Map(lines.map(({ gid, value_num }) => [Number(gid), Number(value_num) || 0]))
  let [returned, kept] = [0, 0]
  for (const { id, quantity, amount } of product_list as Row[]) {
    const worth = (amount * Math.min(back.get(Number(id)) ?? 0, quantity)) / quantity
    returned += worth
    kept += amount - worth
  }
  const share = (sum: number) => prorate(sum, [returned, kept])[0]!
  return { carriage: share(carriage), discount_amount: share(discount_amount) }
}

/** How much of a line can come back: what is left of its order, and of further goods any. */
export const mostBack = ({ product_list }: Row, { gid }: GoodsLine): number =>
  (product_list as Row[]).find(({ id }) => isSameValue(id, gid))?.quantity ?? Infinity

/**
 * Goods that a picker has added beyond what is left of their order come back besides, in a line of their own. What stands in
 * no line of the return any more, and is picked anew, is the order's again: `lineOf` makes that line.
 */
export function besides(order: Row, lines: GoodsLine[], lineOf: (stored: Row) => GoodsLine): GoodsLine[] {
  const further: GoodsLine[] = []
  const there = new Set(lines.map(({ gid }) => Number(gid)))
  const ofOrder = (line: GoodsLine) => {
    const stored = (order.product_list as Row[]).find(
      ({ id, product_id, unit }) =>
        !there.has(Number(id)) && isSameValue(product_id, line.id) && unit === line.unit,
    )
    if (line.gid || !stored) return
    there.add(Number(stored.id))
    return { ...lineOf(stored), value_num: line.value_num }
  }
  const within = (line: GoodsLine) => {
    const left = mostBack(order, line)
    const more = numFilterSix(Number(line.value_num) - left)
    if (!(more > 0)) return line
    const { gid, refund_quantity, ...goods } = line
    further.push({ ...goods, value_num: more })
    return { ...line, value_num: left }
  }
  const kept = lines.map((line) => within(ofOrder(line) ?? line))
  const rest: GoodsLine[] = []
  for (const line of further) {
    const own = ofOrder(line) // an order may have a product in two lines
    if (own) kept.push(within(own))
    else rest.push(line)
  }
  const isSame = (stored: GoodsLine, { id, unit }: GoodsLine) =>
    !stored.gid && isSameValue(stored.id, id) && stored.unit === unit
  return mergeLines(kept, rest, { quantityName: '退货数', isSame }) as GoodsLine[]
}
