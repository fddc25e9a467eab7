import { productTypes } from '../../../src/shared/comeTypes'
import { costTypes, isSettingOn } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import { type Book, anyBalance, balance, defineLedger, kinds, round } from '../../core'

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
  packageUse: '套餐消费',
}
/** Names of the stock flows that users read, by their codes. */
export const stockFlowNames = new Map<number, string>(
  (Object.keys(flowNamesByKey) as (keyof typeof flowNamesByKey)[]).map((name) => [
    stockFlows[name],
    flowNamesByKey[name],
  ]),
)

/** Returns how messages call a product in a warehouse: "[花盆]在主仓". */
function describePlace(book: Book, { item, party }: StockPlace): string {
  const nameOf = (kindName: 'product' | 'warehouse', id: number) => {
    const kind = kinds.get(kindName)!
    const record: Record<string, unknown> | undefined = book.find(kind, id, { includeDeleted: true })
    return record?.[kind.nameField!] ?? ''
  }
  return `[${nameOf('product', item)}]在${nameOf('warehouse', party)}`
}

/** Returns whether goods cost the average of those in stock. Then costs also depend on the quantities that have moved. */
export const hasAverageCosts = ({ settings }: Pick<Book, 'settings'>) =>
  settings.sales_order_cost_type === costTypes.averagePurchase

/**
 * Returns whether a quantity in base units is below 0. It isn't exact if it was converted from another unit. For example, 100 square
 * metres are 277.77778 tiles. After some sales, -0.00002 tiles may be left, which is nothing.
 */
export const isBelow0 = (quantity: number) => round(quantity, 3) < 0

// Stock: the item is the product, the party its warehouse, the quantity is in base units. A negative stock is refused unless
// the company allows it. What increases a negative stock is always accepted.
defineLedger(
  'stock',
  ({ now, before, item, party, book }) => {
    if (!isBelow0(now.quantity) || now.quantity >= before.quantity) return
    if (isSettingOn(book.settings, 'sales_minus')) return
    const available = round(Math.max(before.quantity, 0), 6)
    return `${describePlace(book, { item, party })}的库存不足,现有${available}`
  },
  { determinesCosts: hasAverageCosts },
)

// Reserved goods: those of closed sales, returned purchases and other outbound orders, until they are shipped. Item, party and
// quantity are those of the ledger `stock`. Other documents can't promise the same goods again, unless the company allows to
// sell more than it has. Transfers and production only need the goods to be there.
defineLedger('reserved', ({ now, before, item, party, book }) =>
  findOverbooking(book, { item, party }, { now: now.quantity, before: before.quantity }),
)

// Goods that never move, because they were returned before they had been shipped or received. The item is a line: that of the
// original document, and also that of the return. The quantity is in base units.
defineLedger('cancelled', anyBalance)

/**
 * Returns whether reserved goods can't be sold again. Without stock steps, they aren't shipped any more: earlier orders
 * would reserve them for good.
 */
const keepsReservedGoods = ({ settings }: Book) =>
  isSettingOn(settings, 'inventory_in_out') && !isSettingOn(settings, 'sales_minus')

/** A product (`item`) in a warehouse (`party`). */
export interface StockPlace {
  item: number
  party: number
}

/**
 * Returns how much of a product a new document can ship, in base units: the stock without the reserved goods. If the company
 * allows to sell more than it has, that is the whole stock.
 * - `party`: the warehouse. By default, all warehouses together.
 * - `without`: id of the document that is being edited. What it has reserved is available, too.
 */
export function availableStock(
  { withHiddenRecords: book }: Book,
  { item, party, without }: { item: number; party?: number; without?: number },
): number {
  const place = { item, ...(party && { party }) }
  const { quantity: inStock } = balance(book, 'stock', place)
  if (!keepsReservedGoods(book)) return inStock
  const { quantity: reserved } = balance(book, 'reserved', { ...place, ...(without && { without }) })
  // If more is reserved than in stock, nothing is left. A negative stock stays visible.
  return Math.max(round(inStock - reserved, 6), Math.min(inStock, 0))
}

/**
 * Returns a message if a document has reserved more than was available, and the company doesn't allow that. `reserved` contains
 * the reserved quantity `before` the document, and `now`.
 */
function findOverbooking(
  book: Book,
  place: StockPlace,
  reserved: { now: number; before: number },
): string | undefined {
  if (reserved.now <= reserved.before || !keepsReservedGoods(book)) return
  const inStock = balance(book, 'stock', place).quantity
  if (!isBelow0(inStock - reserved.now)) return
  const reservedPart = reserved.before > 0 ? `,其中${round(reserved.before, 6)}待出库` : ''
  return `${describePlace(book, place)}的库存不足,现有${round(Math.max(inStock, 0), 6)}${reservedPart}`
}
