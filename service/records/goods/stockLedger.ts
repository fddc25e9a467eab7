import { productTypes } from '../../../src/shared/comeTypes'
import { kinds, defineLedger, round } from '../../core'

/** Returns whether products of this type are kept in stock. Services and packages aren't. */
export const isKeptInStock = (product_type: number) =>
  product_type !== productTypes.service && product_type !== productTypes.package

/** Codes of everything that moves goods, as `flow` in the ledger `stock`. The app opens the source record by them. */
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

const flowNamesByKey: Record<keyof typeof stockFlows, string> = {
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
/** Names of the stock flows that users read, by their codes. */
export const stockFlowNames = new Map<number, string>(
  (Object.keys(flowNamesByKey) as (keyof typeof flowNamesByKey)[]).map((name) => [
    stockFlows[name],
    flowNamesByKey[name],
  ]),
)

// Stock: the item is the product, the party its warehouse, the quantity is in base units. A negative stock is refused unless
// the company allows it. What increases a negative stock is always accepted.
defineLedger('stock', ({ now, before, item, party, book }) => {
  if (now.quantity >= 0 || now.quantity >= before.quantity) return
  if (book.settings.sales_minus === 1) return
  const nameOf = (kind: string, id: number) => {
    const { nameField } = kinds.get(kind)!
    return (book.find(kinds.get(kind)!, id, true) as Record<string, unknown> | undefined)?.[nameField!] ?? ''
  }
  const available = round(Math.max(before.quantity, 0), 6)
  return `[${nameOf('product', item)}]在${nameOf('warehouse', party)}的库存不足,现有${available}`
})
