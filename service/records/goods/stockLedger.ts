import { productTypes } from '../../../src/shared/comeTypes'
import { isSettingOn } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import { kinds, defineLedger, round } from '../../core'

/** Returns whether products of this type are kept in stock. Services and packages aren't. */
export const isKeptInStock = (product_type: number) =>
  product_type !== productTypes.service && product_type !== productTypes.package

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
  if (isSettingOn(book.settings, 'sales_minus')) return
  const nameOf = (kindName: 'product' | 'warehouse', id: number) => {
    const kind = kinds.get(kindName)!
    const record: Record<string, unknown> | undefined = book.find(kind, id, { includeDeleted: true })
    return record?.[kind.nameField!] ?? ''
  }
  const available = round(Math.max(before.quantity, 0), 6)
  return `[${nameOf('product', item)}]在${nameOf('warehouse', party)}的库存不足,现有${available}`
})
