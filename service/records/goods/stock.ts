import { productTypes } from '../../../src/shared/comeTypes'
import { kinds, defineLedger, round } from '../../core'

/** Services and packages lie in no warehouse. */
export const hasStock = (product_type: number) =>
  product_type !== productTypes.service && product_type !== productTypes.package

/** What moves goods: the journal of the stock names it and leads to its record by these codes. */
export const stockFlows = {
  opening: 1,
  purchase: 2,
  purchaseReturn: 3,
  sale: 4,
  saleReturn: 5,
  assembled: 6,
  split: 7,
  transferIn: 8,
  transferOut: 9,
  takeGain: 10,
  takeLoss: 11,
  inbound: 12,
  outbound: 13,
  taskIssue: 14,
  taskReturn: 15,
  taskProduct: 16,
  taskProductReturn: 17,
  byproduct: 18,
  outIssue: 19,
  outReturn: 20,
  outProduct: 21,
  outProductReturn: 22,
  quickIssue: 23,
  quickProduct: 24,
} as const

const names: Record<keyof typeof stockFlows, string> = {
  opening: '初始库存',
  purchase: '采购进货',
  purchaseReturn: '采购退货',
  sale: '销售出货',
  saleReturn: '销售退货',
  assembled: '产品组装',
  split: '产品拆分',
  transferIn: '调拨入库',
  transferOut: '调拨出库',
  takeGain: '盘点盘盈',
  takeLoss: '盘点盘亏',
  inbound: '其它入库',
  outbound: '其它出库',
  taskIssue: '生产领料',
  taskReturn: '生产退料',
  taskProduct: '成品入库',
  taskProductReturn: '成品退库',
  byproduct: '副产品入库',
  outIssue: '委外领料',
  outReturn: '委外退料',
  outProduct: '委外入库',
  outProductReturn: '委外退库',
  quickIssue: '快速生产出库',
  quickProduct: '快速生产入库',
}
/** What people call the ways in which goods move, by their codes. */
export const flowNames = new Map<number, string>(
  (Object.keys(names) as (keyof typeof names)[]).map((name) => [stockFlows[name], names[name]]),
)

// What lies where: the item is the product, the party its warehouse, the quantity in the product's smallest unit. Goods
// go below 0 only where the company sells without any; what brings some back always passes.
defineLedger('stock', ({ now, before, item, party, book }) => {
  if (now.quantity >= 0 || now.quantity >= before.quantity) return
  if (book.settings.sales_minus === 1) return
  const called = (kind: string, id: number) => {
    const { nameField: called } = kinds.get(kind)!
    return (book.find(kinds.get(kind)!, id, true) as Record<string, unknown> | undefined)?.[called!] ?? ''
  }
  const left = round(Math.max(before.quantity, 0), 6)
  return `[${called('product', item)}]在${called('warehouse', party)}的库存不足,现有${left}`
})
