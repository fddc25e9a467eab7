import { shares } from '@/shared/documentSums'
import { numFilter, numFilterSix, same } from '@/common/numbers'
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
  const share = (sum: number) => shares(sum, [returned, kept])[0]!
  return { carriage: share(carriage), discount_amount: share(discount_amount) }
}

/** Goods that a picker has added beyond what is left of their order come back besides, in a line of their own. */
export function besides({ product_list }: Row, lines: GoodsLine[]): GoodsLine[] {
  const further: GoodsLine[] = []
  const kept = lines.map((line) => {
    const left = (product_list as Row[]).find(({ id }) => same(id, line.gid))?.quantity ?? Infinity
    const more = numFilterSix(Number(line.value_num) - left)
    if (!(more > 0)) return line
    const { gid, refund_quantity, ...goods } = line
    further.push({ ...goods, value_num: more })
    return { ...line, value_num: left }
  })
  const isSame = (stored: GoodsLine, { id, unit }: GoodsLine) =>
    !stored.gid && same(stored.id, id) && stored.unit === unit
  return mergeLines(kept, further, { quantityName: '退货数', isSame }) as GoodsLine[]
}
