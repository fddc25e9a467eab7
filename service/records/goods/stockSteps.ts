import { auditStatuses, isApproved } from '../../../src/shared/approvals'
import { orderStatuses } from '../../../src/shared/documents'
import { isSettingOn } from '../../../src/shared/settings'
import { stockFlows } from '../../../src/shared/stock'
import { type Context, canOpen } from '../../actions'
import {
  type Book,
  type Kind,
  type Right,
  type StoredRecord,
  type Values,
  balance,
  int,
  date,
  idOf,
  defineKind,
  findPeriodLock,
  moduleOf,
  money,
  quantity,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { netLineAmounts } from './lineAmounts'
import { stockMovementQuantity } from './goodsLines'
import { priceModes, toPriceEntries } from './priceHistory'
import { product } from './products'
import { isKeptInStock } from './stockLedger'
import {
  addSerialNumber,
  findSerialNumber,
  canLeaveWarehouse,
  parseSerialNumbers,
  canReturnWithoutSerials,
} from './serialNumbers'

/** Types of stock step, by the names of their flows in `stockFlows`. 1: goods come in. -1: goods go out. */
export const stockStepSigns = {
  sale: -1,
  saleReturn: 1,
  purchase: 1,
  purchaseReturn: -1,
  inbound: 1,
  outbound: -1,
} as const
export type StockStepType = keyof typeof stockStepSigns
const flowSign = (flow: number) =>
  Object.entries(stockStepSigns).find(([stepType]) => stockFlows[stepType as StockStepType] === flow)?.[1] ??
  0

/** Price of one base unit in each line, without tax, by the id of the line. */
function baseUnitPrices(flow: number, order: Pick<GoodsOrder, 'product_list'>): Map<number, number> {
  const isSale = flow === stockFlows.sale || flow === stockFlows.saleReturn
  const netAmounts = netLineAmounts(isSale ? 'sales' : 'purchase', order)
  return new Map(
    order.product_list.map((line, index) => [line.id, netAmounts[index]! / stockMovementQuantity(line)]),
  )
}

/** A stock step is one partial or complete receipt or shipment of an order. It is owned by the order. */
export const stockStep = defineKind(
  'stockStep',
  {
    date,
    /** Code of its type in `stockFlows`. */
    flow: int,
    warehouse_id: idOf('warehouse'),
    warehouse_name: text,
    /** 1: the order was reopened, and isn't closed and approved again yet. Its goods stay where they are. */
    is_order_open: int,
    lines: rows({
      /** Id of the line in the order. */
      line_id: int,
      product_id: idOf('product', { hasFixedName: true }),
      product_name: text,
      /** Quantity in base units. */
      count: quantity,
      /** Amount without tax, by the prices of the order. */
      amount: money,
      serials: rows({
        serial_id: idOf('serialNumber'),
        serial_name: text,
        /**
         * Warehouse from which it was taken in the ledger. It may differ from that of the step if a transfer moved it
         * unrecorded.
         */
        warehouse_id: idOf('warehouse'),
      }),
    }),
  },
  {
    title: '出入库',
    dataset: 'stock',
    staysInEffect: ({ is_order_open }) => is_order_open === 1,
    // Once the order is closed and approved again, its goods count as reserved and shipped. Either can come last.
    deriveFields: ({ is_order_open, owner_id }, book) =>
      is_order_open && isClosedAndApproved(book, owner_id) ? { is_order_open: 0 } : {},
    // Purchases state their own prices, and returned goods cost what they did. The form for other inbound orders fills in a price,
    // which nobody may have paid. So it counts only for goods without another one.
    costPrices: ({ id, date, flow, lines }) =>
      flow === stockFlows.inbound
        ? toPriceEntries(
            { id, date, price_mode: priceModes.onlyRecord },
            lines.map(({ count, ...line }) => ({
              ...line,
              quantity: count,
              ratio: 1,
              price: line.amount / count,
            })),
          ).map((entry) => ({ ...entry, price: entry.each!, each: null }))
        : [],
    effects: ({ flow, warehouse_id, is_order_open, lines }) =>
      lines.flatMap(({ product_id, count, amount, serials }) => [
        {
          ledger: 'stock',
          item: product_id,
          party: warehouse_id,
          quantity: flowSign(flow) * count,
          amount: flowSign(flow) * amount,
          flow,
        },
        // An open order has reserved nothing.
        ...(flowSign(flow) < 0 && !is_order_open
          ? [{ ledger: 'reserved', item: product_id, party: warehouse_id, quantity: -count }]
          : []),
        ...serials.map(({ serial_id, warehouse_id }) => ({
          ledger: 'serial',
          item: serial_id,
          party: warehouse_id,
          quantity: flowSign(flow),
          flow,
        })),
      ]),
  },
)
export type StockStep = StoredRecord<(typeof stockStep)['shape']>
type StepLine = StockStep['lines'][number]

const isClosedAndApproved = (book: Book, orderId: number) =>
  book.withHiddenRecords.query(
    'select 1 from records where id = @orderId and status = @closed and audit_status = @approved',
    {
      orderId,
      closed: orderStatuses.closed,
      approved: auditStatuses.approved,
    },
  ).length > 0

/** A line of an order, with the fields of `goodsLineFields`. */
interface OrderLine {
  id: number
  product_id: number
  product_name: string
  product_type: number
  quantity: number
  ratio: number
  sale_price?: number
  purchase_price?: number
  amount?: number
  /** Line of the original order whose goods are returned. */
  refund_product_id?: number
}
/** A record of any kind. */
type AnyRecord = StoredRecord<{}>
/** A record whose goods are moved by stock steps: a sales or purchase document, or another inbound or outbound order. */
export interface GoodsOrder extends AnyRecord {
  warehouse_id: number
  product_list: OrderLine[]
  discount_amount?: number
  /** Id of the order whose goods are returned. */
  relation_id?: number
  /** Only returns have these. */
  cancelled_goods?: CancelledGoods
}

/** Returns the rights that allow a user to receive or ship goods of an order. One of these rights is enough. */
export function stockStepRights(
  context: Context,
  kind: Kind,
  order: AnyRecord,
  stepType: StockStepType,
): Right[] {
  const editRight: Right = `${moduleOf(kind, order)}.edit`
  // A user who can open the order only needs the right to receive or ship goods.
  if (!canOpen(context, kind, order)) return [editRight]
  const isReceipt = stockStepSigns[stepType] > 0
  return [editRight, isReceipt ? 'stock_inbound_list.edit' : 'stock_outbound_list.edit']
}

/** Returns the stock steps of an order. */
export const listStockSteps = (book: Book, order: Pick<AnyRecord, 'id'>): StockStep[] =>
  book.getOwned(order, stockStep)

/**
 * Returns whether the user has to enter a serial number for each piece when the goods of a line are received or shipped.
 * Returned goods need no serial numbers if they were sold without. For a returned sale, pass the `stepType` 'saleReturn'.
 */
export function movesBySerialNumber(
  book: Book,
  order: Pick<GoodsOrder, 'relation_id'>,
  line: OrderLine,
  stepType?: StockStepType,
): boolean {
  if (!isKeptInStock(line.product_type)) return false
  const goods = book.withHiddenRecords.find(product, line.product_id, { includeDeleted: true })
  if (goods?.is_serial_number !== 1) return false
  const { refund_product_id: returnedLineId } = line
  if (returnedLineId) return !wasShippedWithoutSerials(book, order, returnedLineId)
  return !(stepType === 'saleReturn' && canReturnWithoutSerials(book, line.product_id))
}

/** Returns whether the original order of a return has shipped pieces of a line without serial numbers. */
const wasShippedWithoutSerials = (
  book: Book,
  { relation_id: originalOrderId = 0 }: Pick<GoodsOrder, 'relation_id'>,
  originalLineId: number,
) =>
  listStockSteps(book, { id: originalOrderId }).some(
    ({ flow, lines }) =>
      flowSign(flow) < 0 &&
      lines.some(({ line_id, count, serials }) => line_id === originalLineId && count > serials.length),
  )

/**
 * Returns how much of each line in an order was already received or shipped. Both results are maps from line ids to
 * quantities in base units. Lines of which nothing has moved are missing in the maps.
 * - `total`: all pieces
 * - `withoutSerial`: only the pieces without a serial number
 */
export function movedQuantities(book: Book, order: Pick<AnyRecord, 'id'>) {
  const total = new Map<number, number>()
  const withoutSerial = new Map<number, number>()
  for (const { line_id, count, serials } of listStockSteps(book, order).flatMap(({ lines }) => lines)) {
    total.set(line_id, (total.get(line_id) ?? 0) + count)
    withoutSerial.set(line_id, (withoutSerial.get(line_id) ?? 0) + count - serials.length)
  }
  return { total, withoutSerial }
}

/** Returns how much of each line in an order still has to move, in base units, by line id. */
function remainingInBaseUnit(
  book: Book,
  order: Pick<GoodsOrder, 'id' | 'product_list'>,
): Map<number, number> {
  const { total: moved } = movedQuantities(book, order)
  return new Map(
    order.product_list.map((line) => {
      const { quantity: cancelled } = balance(book.withHiddenRecords, 'cancelled', { item: line.id })
      return [line.id, round(stockMovementQuantity(line) - (moved.get(line.id) ?? 0) - cancelled, 6)]
    }),
  )
}

/** Goods that were returned before they had moved, see `findCancelledGoods`. */
export const cancelledGoodsRows = rows({
  /** Line of the return. */
  line_id: int,
  /** Line of the original document. */
  original_line_id: int,
  product_id: idOf('product', { hasFixedName: true }),
  /** Warehouse that would have shipped them: that of the sale, or of the returned purchase. */
  warehouse_id: idOf('warehouse'),
  /** In base units. */
  quantity,
  /** Pieces the original document had moved by then, less those exchanged since. */
  moved: quantity,
})
type CancelledGoods = Values<{ cancelled_goods: typeof cancelledGoodsRows }>['cancelled_goods']

/**
 * Returns the goods of a return that the original document hasn't moved yet. They stay where they are: the original document no
 * longer ships or receives them, and the return has nothing to take back. Call it when the return is closed, and store the
 * result with it.
 */
export function findCancelledGoods(
  book: Book,
  stepType: StockStepType,
  returned: GoodsOrder,
  original: GoodsOrder,
): CancelledGoods {
  const unmoved = remainingInBaseUnit(book, original)
  const { total: moved } = movedQuantities(book, original)
  const notReturnedYet = remainingInBaseUnit(book, returned)
  const { warehouse_id } = stockStepSigns[stepType] > 0 ? original : returned
  return returned.product_list.flatMap(
    ({ id: line_id, refund_product_id: original_line_id = 0, product_id }) => {
      const unmovedQuantity = unmoved.get(original_line_id) ?? 0
      const quantity = Math.min(unmovedQuantity, notReturnedYet.get(line_id)!)
      if (quantity <= 0) return []
      unmoved.set(original_line_id, unmovedQuantity - quantity)
      return [
        {
          line_id,
          original_line_id,
          product_id,
          warehouse_id,
          quantity,
          moved: moved.get(original_line_id) ?? 0,
        },
      ]
    },
  )
}

/**
 * Returns how many cancelled pieces of a return can be sent back nevertheless, by line id. If a customer has got a part of his
 * order, he can send back such a piece, and gets one of those that were cancelled instead.
 */
export function exchangeableQuantities({ cancelled_goods = [] }: Pick<GoodsOrder, 'cancelled_goods'>) {
  return new Map(cancelled_goods.map(({ line_id, quantity, moved }) => [line_id, Math.min(quantity, moved)]))
}

/**
 * Prepares a return for the serial numbers that are to be sent back, by line id. If they are more than it waits for, the original
 * document ships or receives other pieces instead, as far as `exchangeableQuantities` allows.
 */
export function exchangeCancelledGoods(
  book: Book,
  kind: Kind,
  returned: GoodsOrder,
  serials: Record<number, string[]>,
): void {
  const remaining = remainingInBaseUnit(book, returned)
  const exchangeable = exchangeableQuantities(returned)
  const exchangedQuantity = (lineId: number) => {
    const excess = parseSerialNumbers(serials[lineId]).length - remaining.get(lineId)!
    return Math.max(0, Math.min(excess, exchangeable.get(lineId)!))
  }
  const cancelled_goods = (returned.cancelled_goods ?? []).map((row) => {
    const exchanged = exchangedQuantity(row.line_id)
    return { ...row, quantity: row.quantity - exchanged, moved: row.moved - exchanged }
  })
  // This changes no amounts.
  if (cancelled_goods.some(({ line_id }) => exchangedQuantity(line_id)))
    book.patch(kind, returned.id, { cancelled_goods }, { ignorePeriodLocks: true })
}

/**
 * Returns how much of each line in an order still has to be received or shipped, by line id.
 * - Goods that need serial numbers: quantity in base units.
 * - Other goods: quantity in the unit of the line.
 * - Services: 0.
 * `stepType` only matters for a returned sale: pass 'saleReturn'.
 */
export function remainingQuantities(
  book: Book,
  order: Pick<GoodsOrder, 'id' | 'product_list' | 'relation_id'>,
  stepType?: StockStepType,
): Map<number, number> {
  const remaining = remainingInBaseUnit(book, order)
  for (const line of order.product_list)
    if (!movesBySerialNumber(book, order, line, stepType))
      remaining.set(line.id, round(remaining.get(line.id)! / (line.ratio || 1), 6))
  return remaining
}

/** Returns the serial numbers that were received or shipped for an order, as objects `{ product_name, serial_number }`. */
export const listMovedSerials = (book: Book, order: Pick<AnyRecord, 'id'>) =>
  listStockSteps(book, order).flatMap(({ lines }) =>
    lines.flatMap(({ product_name, serials }) =>
      serials.map(({ serial_name }) => ({ product_name, serial_number: serial_name })),
    ),
  )

/**
 * Receives or ships all remaining goods of an order. Returns the saved stock step, or undefined if nothing moved.
 * - `orderDate`: the date of an order whose goods move without a stock step of the user. They move on this day, but not later
 *   than today. Without it, they move today.
 *
 * Goods that need serial numbers only move if you pass one of these:
 * - `serials`: the serial numbers to move, by line id. Throws a refusal if one of them can't be received or shipped.
 * - `withoutSerial`: how many pieces to move without a serial number, by product id. The moved pieces are subtracted.
 */
export function moveRemainingGoods(
  book: Book,
  stepType: StockStepType,
  order: GoodsOrder,
  {
    orderDate,
    serials = {},
    withoutSerial = new Map(),
  }: { orderDate?: string; serials?: Record<number, string[]>; withoutSerial?: Map<number, number> } = {},
): StockStep | undefined {
  const remaining = remainingInBaseUnit(book, order)
  const linesToMove = order.product_list.flatMap((line) => {
    const lineRemaining = remaining.get(line.id)!
    const movableWithoutSerial = withoutSerial.get(line.product_id) ?? 0
    withoutSerial.set(line.product_id, Math.max(0, movableWithoutSerial - lineRemaining))
    if (!movesBySerialNumber(book, order, line, stepType))
      return lineRemaining > 0 ? [{ line, lineSerials: [], count: lineRemaining }] : []

    const lineSerials = parseSerialNumbers(serials[line.id])
    const count = lineSerials.length + Math.min(lineRemaining, movableWithoutSerial)
    if (count > lineRemaining)
      refuse(`[${line.product_name}]最多可以选择${Math.max(lineRemaining, 0)}个序列号`)
    return count > 0 ? [{ line, lineSerials, count }] : []
  })
  if (!linesToMove.length) return undefined
  const { warehouse_id } = order
  if (!warehouse_id) refuse('请选择仓库')

  const prices = baseUnitPrices(stockFlows[stepType], order)
  const usedSerials = new Set<string>()
  const lines = linesToMove.map(({ line, lineSerials, count }) => ({
    line_id: line.id,
    product_id: line.product_id,
    product_name: line.product_name,
    count,
    amount: round(prices.get(line.id)! * count),
    serials: lineSerials.map((serial) => {
      // Several lines can contain the same product.
      const productAndSerial = `${line.product_id} ${serial}`
      if (usedSerials.has(productAndSerial)) refuse(`序列号${serial}重复`)
      usedSerials.add(productAndSerial)
      return stockStepSigns[stepType] < 0
        ? shippedSerial(book, line, serial, warehouse_id)
        : receiveSerial(book, line, serial, warehouse_id, stepType)
    }),
  }))
  const today = book.actor.now.slice(0, 10)
  const date = orderDate ? earlierDay(orderDate, today) : today
  return book.addOwned(order, stockStep, { date, flow: stockFlows[stepType], warehouse_id, lines })
}

const earlierDay = (...dates: [string, string]) => dates.map((date) => date.slice(0, 10)).toSorted()[0]!

/** Returns the row of a stock step for a serial number that is shipped. Refuses one that isn't in the warehouse. */
function shippedSerial(
  book: Book,
  { product_id, product_name }: OrderLine,
  serial_name: string,
  warehouse_id: number,
) {
  const existing = findSerialNumber(book, product_id, serial_name)
  if (!existing || !canLeaveWarehouse(book, existing, warehouse_id))
    refuse(`[${product_name}]的序列号${serial_name}不在该仓库的库存中`)
  return { serial_id: existing.id, serial_name, warehouse_id: existing.currentWarehouseId }
}

/**
 * Stores a received serial number if it is new, and returns its row for the stock step. Refuses one that is already in stock.
 * Customers can only return known ones.
 */
function receiveSerial(
  book: Book,
  { product_id, product_name }: OrderLine,
  serial_name: string,
  warehouse_id: number,
  stepType: StockStepType,
) {
  const existing = findSerialNumber(book, product_id, serial_name)
  if (existing?.currentWarehouseId) refuse(`[${product_name}]的序列号${serial_name}已在库存中`)
  if (!existing && stepType === 'saleReturn') refuse(`[${product_name}]没有序列号${serial_name}`)
  const { id: serial_id } =
    existing ?? addSerialNumber(book, { serial_number: serial_name, product_id, warehouse_id })
  return { serial_id, serial_name, warehouse_id }
}

/** Deletes all stock steps of an order, which undoes their effects on the stock. */
export function removeStockSteps(book: Book, order: AnyRecord): void {
  book.replaceOwned(order, stockStep, [])
}

/**
 * Puts the goods of an order back that moved when it was closed, because the company uses no stock steps. They move again when the
 * order is closed again. Goods stay if a user has selected their serial numbers, or if the stock would become too low because
 * some were sold meanwhile: then the order can still be corrected.
 */
export function putBackGoods(book: Book, order: AnyRecord): void {
  const steps = listStockSteps(book, order)
  const movedAtClosing = steps.filter(({ lines }) => lines.every(({ serials }) => !serials.length))
  if (!canPutBack(book, movedAtClosing)) return
  const remainingSteps = steps.filter((step) => !movedAtClosing.includes(step))
  book.replaceOwned(
    order,
    stockStep,
    remainingSteps.map(({ id }) => ({ id })),
  )
}

/** Returns whether the stock is high enough to delete stock steps, or the company allows a negative stock. */
function canPutBack({ withHiddenRecords: book }: Book, steps: StockStep[]): boolean {
  if (isSettingOn(book.settings, 'sales_minus')) return true
  const received = steps
    .filter(({ flow }) => flowSign(flow) > 0)
    .flatMap(({ warehouse_id, lines }) => lines.map((line) => ({ ...line, warehouse_id })))
  return received.every(({ product_id: item, warehouse_id: party }) => {
    const sameGoods = received.filter((line) => line.product_id === item && line.warehouse_id === party)
    const receivedQuantity = sameGoods.reduce((sum, { count }) => sum + count, 0)
    return round(balance(book, 'stock', { item, party }).quantity - receivedQuantity, 6) >= 0
  })
}

/**
 * Leaves the goods of an order where they are while it is open again to be corrected. Call it when the order is reopened. Removes
 * stock steps that have waited for the approval of the order: their goods haven't moved yet.
 */
export function keepGoodsOfOpenOrder(book: Book, order: AnyRecord): void {
  const moved = listStockSteps(book, order).filter(isApproved)
  book.replaceOwned(
    order,
    stockStep,
    moved.map(({ id }) => ({ id })),
  )
  for (const { id } of moved)
    // The stock stays the same, only the reserved goods change.
    book.patch(stockStep, id, { is_order_open: 1 }, { ignorePeriodLocks: true })
}

/**
 * Makes the stock steps of an order match its changed lines. Goods that have moved stay moved as far as the order still contains
 * them, with the same warehouse. The others are put back, and can move again when the order is closed.
 */
export function updateStockSteps(book: Book, order: GoodsOrder): void {
  const steps = listStockSteps(book, order)
  if (!steps.length) return
  const linesByStep = assignMovedGoods(order, steps)
  const updatedSteps = steps.flatMap(({ id, date, flow, lines: formerLines }) => {
    const lines = linesByStep.get(id) ?? []
    const quantities = (of: StepLine[]) => of.map(({ line_id, count }) => `${line_id} ${count}`).join()
    const hasSameGoods = quantities(lines) === quantities(formerLines)
    // A corrected price doesn't change the figures of a locked period.
    if (hasSameGoods && findPeriodLock(book, stockStep, { date })) return [{ id }]
    const prices = baseUnitPrices(flow, order)
    const valuedLines = lines.map((line) => ({
      ...line,
      amount: round(prices.get(line.line_id)! * line.count),
    }))
    return lines.length ? [{ id, lines: valuedLines }] : []
  })
  book.replaceOwned(order, stockStep, updatedSteps)
}

/**
 * Moves the goods of an order to its new date, if they moved on its former date because the company uses no stock steps.
 * Movements in a locked period stay there.
 */
export function redateStockSteps(
  book: Book,
  order: Pick<AnyRecord, 'id'>,
  { from, to }: { from: string; to: string },
): void {
  if (from === to) return
  for (const step of listStockSteps(book, order)) {
    const { id, date, add_time, lines } = step
    const hasFormerDate = date === earlierDay(from, add_time)
    // Users have selected serial numbers on the day on which these goods moved.
    const hasSerials = lines.some(({ serials }) => serials.length)
    if (hasFormerDate && !hasSerials && !findPeriodLock(book, stockStep, step))
      book.patch(stockStep, id, { date: earlierDay(to, add_time) })
  }
}

/**
 * Assigns goods that have moved to the changed lines of their order. Returns the new lines of the stock steps, by the ids of the
 * steps. Goods that no line needs any more are left out.
 */
function assignMovedGoods(
  { warehouse_id, product_list }: GoodsOrder,
  steps: StockStep[],
): Map<number, StepLine[]> {
  const needed = new Map(product_list.map((line) => [line.id, stockMovementQuantity(line)]))
  const linesByStep = new Map<number, StepLine[]>()
  const assign = (stepId: number, moved: StepLine, lineId: number) => {
    const count = Math.min(moved.count, needed.get(lineId)!)
    // If fewer pieces are needed, users have to select again which ones, by their serial numbers.
    if (!count || count < moved.serials.length) return
    needed.set(lineId, round(needed.get(lineId)! - count, 6))
    linesByStep.set(stepId, [...(linesByStep.get(stepId) ?? []), { ...moved, line_id: lineId, count }])
  }

  const movedGoods = steps
    .filter((step) => step.warehouse_id === warehouse_id)
    .flatMap(({ id: stepId, lines }) => lines.map((moved) => ({ stepId, moved })))
  const withoutLine = movedGoods.filter(({ stepId, moved }) => {
    const line = product_list.find(({ id }) => id === moved.line_id)
    if (line?.product_id !== moved.product_id) return true
    assign(stepId, moved, line.id)
    return false
  })
  // A line may have been deleted and entered again.
  for (const { stepId, moved } of withoutLine) {
    const line = product_list.find(
      ({ id, product_id }) => product_id === moved.product_id && needed.get(id)! > 0,
    )
    if (line) assign(stepId, moved, line.id)
  }
  return linesByStep
}
