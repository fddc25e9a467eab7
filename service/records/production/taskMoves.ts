import { moveDirections, type MoveDirection } from '../../../src/shared/production'
import { stockFlows, warehouseStatuses } from '../../../src/shared/stock'
import {
  type Book,
  type Effect,
  type Price,
  type StoredRecord,
  type Values,
  balance,
  int,
  date,
  idOf,
  defineKind,
  price,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { goodsLineFields, stockMovementQuantity } from '../goods/goodsLines'
import { priceMode, toPriceEntries } from '../goods/priceHistory'
import { warehouse } from '../goods/products'
import { stockFlowNames, isKeptInStock } from '../goods/stockLedger'
import {
  type Task,
  type TaskKind,
  type TaskMaterial,
  getTask,
  materialFlows,
  taskReferenceFields,
  productFlows,
  requireRunningTask,
  taskMaterial,
  taskPartOptions,
} from './tasks'

// Stock movements of a task: materials go from a warehouse to the task, products from the task to a warehouse. Both can be
// returned.

/** Codes in `stockFlows`, by goods and by kind of task. `back` is missing if the goods can't be returned. */
const flowCodes: Record<GoodsRole, Record<string, { forward: number; back?: number }>> = {
  material: {
    task: { forward: stockFlows.taskIssue, back: stockFlows.taskReturn },
    outTask: { forward: stockFlows.outIssue, back: stockFlows.outReturn },
    quickTask: { forward: stockFlows.quickIssue },
  },
  product: {
    task: { forward: stockFlows.taskProduct, back: stockFlows.taskProductReturn },
    outTask: { forward: stockFlows.outProduct, back: stockFlows.outProductReturn },
    quickTask: { forward: stockFlows.quickProduct },
  },
  /** Produced in addition to the product. */
  byproduct: { task: { forward: stockFlows.byproduct } },
}
export type GoodsRole = 'material' | 'product' | 'byproduct'

/** Returns the direction for the `op_type` of a request. */
export const parseDirection = (op_type: string | undefined): MoveDirection =>
  op_type === String(moveDirections.back) ? moveDirections.back : moveDirections.forward

/** Returns the codes in `stockFlows` for goods that move in one direction. Without `taskKind`, for all kinds of task. */
export const flowCodesFor = (role: GoodsRole, direction: MoveDirection, taskKind?: string): number[] =>
  Object.entries(flowCodes[role])
    .filter(([name]) => !taskKind || name === taskKind)
    .flatMap(([, { forward, back }]) => (direction === moveDirections.forward ? forward : (back ?? [])))

interface FlowDetails {
  role: GoodsRole
  direction: MoveDirection
  /** 1: into the warehouse, -1: out of it. */
  sign: 1 | -1
}
const flowDetailsByCode = new Map<number, FlowDetails>(
  (Object.keys(flowCodes) as GoodsRole[]).flatMap((role) =>
    Object.values(moveDirections).flatMap((direction) => {
      const isForward = direction === moveDirections.forward
      const leavesWarehouse = role === 'material' ? isForward : !isForward
      const details: FlowDetails = { role, direction, sign: leavesWarehouse ? -1 : 1 }
      return flowCodesFor(role, direction).map((flow): [number, FlowDetails] => [flow, details])
    }),
  ),
)
/** Returns what the flow code of a movement means. */
export const flowDetails = ({ flow }: Pick<TaskMove, 'flow'>) => flowDetailsByCode.get(flow)!

const moveLineFields = {
  /** Id of the line in the task; 0 for goods that weren't planned. */
  line_id: int,
  ...goodsLineFields,
  /** Value of one unit, in yuan. For a product from a supplier, what he charges. See `updateTaskCosts`. */
  price,
  /** Cost of one unit for the price history. It is higher than `price` if a supplier has processed the company's own material. */
  cost: price,
  /** 1 if a user has entered the price. */
  has_entered_price: int,
}
type MoveLine = Values<typeof moveLineFields>

const moveFields = {
  ...taskReferenceFields(),
  /** A code in `stockFlows`. */
  flow: int,
  date,
  warehouse_id: idOf('warehouse'),
  warehouse_name: text,
  employee_id: idOf('employee'),
  employee_name: text,
  remark: text,
  lines: rows(moveLineFields),
  /** 2: the cost doesn't become the purchase price that the product shows, see `priceMode`. */
  price_mode: int,
}

export const taskMove = defineKind('taskMove', moveFields, {
  ...taskPartOptions,
  title: '生产出入库',
  variantField: 'flow',
  variantTitles: Object.fromEntries(stockFlowNames),
  type: 'flow',
  searchFields: ['task_name', 'warehouse_name', 'employee_name', 'remark'],
  effects: ({ flow, warehouse_id, lines }) => lines.flatMap((line) => lineEffects(line, flow, warehouse_id)),
  deriveFields: ({ price_mode }, book) => ({ price_mode: price_mode || priceMode(book) }),
  migrateFields: ({ flow, lines }, _, stored) => ({ lines: migrateEnteredPrices(flow, lines, stored) }),
  costPrices: productionCostPrices,
})
export type TaskMove = StoredRecord<typeof moveFields>

/** Returns lines with `has_entered_price`. In older versions they contained `has_calculated_price` instead. */
function migrateEnteredPrices(flow: number, lines: MoveLine[], stored: object): MoveLine[] {
  const storedLines = (stored as { lines: Partial<MoveLine & { has_calculated_price: number }>[] }).lines
  const isOutsourced = flowCodesFor('product', moveDirections.forward, 'outTask')
    .concat(flowCodesFor('product', moveDirections.back, 'outTask'))
    .includes(flow)
  return lines.map((line, index) => {
    const { has_entered_price, has_calculated_price } = storedLines[index]!
    // For outsourced products, only the material was calculated, and added to the price that was entered.
    const wasEntered = flowDetails({ flow }).role !== 'material' && !!has_calculated_price === isOutsourced
    return { ...line, has_entered_price: has_entered_price ?? (wasEntered ? 1 : 0) }
  })
}

/** Returns the cost prices that a receipt of products or by-products adds to the price history. */
function productionCostPrices(receipt: TaskMove): Price[] {
  const { role, direction } = flowDetails(receipt)
  if (role === 'material' || direction !== moveDirections.forward) return []
  return toPriceEntries(
    receipt,
    // The price history gets the cost of one base unit, whatever the unit of the line.
    receipt.lines.map(({ product_id, quantity, ratio, cost }) => ({
      product_id,
      quantity: quantity * (ratio || 1),
      ratio: 1,
      price: cost / (ratio || 1),
    })),
  )
}

/** Returns the effects of one line on the stock and on the task's own ledgers. `party`: id of the warehouse. */
function lineEffects(line: MoveLine, flow: number, party: number): Effect[] {
  const { role, direction, sign } = flowDetailsByCode.get(flow)!
  const { line_id: item, quantity } = line
  // What leaves the warehouse arrives at the task, and the other way round.
  const intoWarehouse = sign * quantity
  const intoTask = -sign * quantity
  const taskEffects = {
    material: [
      {
        ledger: 'material',
        item,
        quantity: intoTask,
        flow: direction === moveDirections.forward ? materialFlows.issued : materialFlows.returned,
      },
    ],
    product: [
      { ledger: 'accepted', item, quantity: intoTask, flow: productFlows.stockedIn },
      { ledger: 'stockedIn', item, quantity: intoWarehouse },
    ],
    byproduct: [],
  }
  return [
    {
      ledger: 'stock',
      item: line.product_id,
      party,
      quantity: sign * stockMovementQuantity(line),
      amount: sign * round(line.price * quantity),
      flow,
    },
    ...taskEffects[role],
  ]
}

/**
 * Returns the quantity of a material that is still at the task: issued, and not returned, used or scrapped. In the line's
 * unit.
 */
export const unusedQuantity = ({ issued, returned, used, scrapped }: TaskMaterial) =>
  round(issued + returned + used - scrapped, 6)

/** Quantity that still has to be issued, in the line's unit. Scrapped material is issued again. */
const quantityToIssue = ({ quantity, issued, returned, scrapped }: TaskMaterial) =>
  round(quantity - issued - returned + scrapped, 6)

/**
 * Returns the stock of a line's product in the unit of the line, rounded down to 6 digits. Without `warehouseId`, returns
 * the stock of all warehouses together.
 */
export function stockInLineUnit(
  book: Book,
  { product_id: item, ratio }: Pick<Values<typeof goodsLineFields>, 'product_id' | 'ratio'>,
  warehouseId?: number,
): number {
  const { quantity } = balance(
    book.withHiddenRecords,
    'stock',
    warehouseId === undefined ? { item } : { item, party: warehouseId },
  )
  const millionths = Math.round(quantity * 1e6) / (ratio || 1)
  // Without the small addition, a rounding error could make an exact result smaller.
  return Math.floor(millionths + 1e-6) / 1e6
}

interface ProductLine extends Values<typeof goodsLineFields> {
  qualified_quantity: number
  stock_in_quantity: number
}

/**
 * Returns how much of a material can be moved, in the unit of its line.
 * - `moveDirections.forward`, from the warehouse to the task: what the task still needs. For goods that are kept in stock, no
 *   more than the warehouse `warehouseId` has.
 * - `moveDirections.back`, from the task to a warehouse: what the task has received and not used.
 */
export function maxMaterialQuantity(
  book: Book,
  line: TaskMaterial,
  direction: MoveDirection,
  warehouseId = 0,
): number {
  if (direction === moveDirections.back) return Math.max(0, unusedQuantity(line))
  const inStock = isKeptInStock(line.product_type) ? stockInLineUnit(book, line, warehouseId) : Infinity
  return Math.max(0, Math.min(quantityToIssue(line), inStock))
}

/**
 * Returns how much of a task's product can be moved, in the unit of its line.
 * - `moveDirections.forward`, from the task into stock: the quantity that passed inspection and isn't in stock yet.
 * - `moveDirections.back`, from stock to the task: the quantity that was moved into stock.
 */
export function maxProductQuantity(line: ProductLine, direction: MoveDirection): number {
  const { qualified_quantity, stock_in_quantity } = line
  const movable =
    direction === moveDirections.back ? stock_in_quantity : round(qualified_quantity - stock_in_quantity, 6)
  return Math.max(0, movable)
}

/** A line of a task with the quantity to move. */
export interface LineToMove {
  line: Values<typeof goodsLineFields> & { id: number }
  quantity: number
  maxQuantity?: number
  /** Price of one unit if a user has entered it, or else 0. */
  price?: number
  has_entered_price?: 0 | 1
}

interface MoveRequest {
  role: GoodsRole
  direction: MoveDirection
  warehouse_id: number | string | undefined
  employee_id?: number | string
  remark?: string
}

/** Messages for a maximum of 0. By-products have no maximum. */
const nothingToMoveErrors: Partial<Record<GoodsRole, Record<MoveDirection, string>>> = {
  material: {
    [moveDirections.forward]: '已领足,或仓库中没有库存',
    [moveDirections.back]: '没有可退的物料',
  },
  product: {
    [moveDirections.forward]: '没有待入库的合格品,请先验收',
    [moveDirections.back]: '没有可退库的成品',
  },
}

/**
 * Moves goods between a running task and a warehouse.
 * - `role`: 'material', 'product' or 'byproduct'.
 * - `direction`: forward moves materials to the task, and products or by-products into the warehouse.
 * - `linesToMove`: lines of the task, each with the `quantity` to move. Lines with the quantity 0 are left out.
 *
 * Refuses if:
 * - the task isn't running
 * - `warehouse_id` is missing, or the warehouse is disabled
 * - a quantity is below 0, above the line's `maxQuantity` or above the stock
 * - all quantities are 0
 */
export function moveTaskGoods(
  book: Book,
  { kind, task }: { kind: TaskKind; task: Task },
  { role, direction, warehouse_id, ...fields }: MoveRequest,
  linesToMove: LineToMove[],
): void {
  requireRunningTask(task)
  const usedWarehouse = Number(warehouse_id) ? book.find(warehouse, warehouse_id) : undefined
  if (!usedWarehouse) refuse('请选择仓库')
  if (usedWarehouse.status === warehouseStatuses.stopped)
    refuse(`${usedWarehouse.warehouse_name}已停用,请选择其他仓库`)
  const [flow = refuse('该任务不支持该操作')] = flowCodesFor(role, direction, kind.name)
  const lines = linesToMove.flatMap((each) => {
    const { line, quantity, maxQuantity = Infinity, price = 0, has_entered_price = price ? 1 : 0 } = each
    if (quantity < 0) refuse(`[${line.product_name}]数量不能小于0`)
    if (quantity > maxQuantity) {
      const reason = maxQuantity ? `数量不能大于${maxQuantity}` : nothingToMoveErrors[role]?.[direction]
      refuse(`[${line.product_name}]${reason}`)
    }
    return quantity ? [{ ...line, line_id: line.id, quantity, price, cost: price, has_entered_price }] : []
  })
  if (!lines.length) refuse('数量不能为0')

  const date = book.actor.now.slice(0, 10)
  const saved = book.create(
    taskMove,
    { task_id: task.id, flow, date, warehouse_id: usedWarehouse.id, ...fields },
    { serverOnly: { lines } },
  )
  const leavesWarehouse = flowDetails(saved).sign < 0
  if (leavesWarehouse) requireStock(book, saved)
}

/**
 * Refuses a movement after which the stock is negative. Several lines can contain the same product, so their maximums don't
 * ensure that. The setting that allows sales without stock doesn't apply here.
 */
function requireStock(book: Book, { warehouse_id, lines }: TaskMove): void {
  const missing = lines.find(
    (line) => isKeptInStock(line.product_type) && stockInLineUnit(book, line, warehouse_id) < 0,
  )
  if (missing) refuse(`[${missing.product_name}]的库存不足`)
}

/**
 * Deletes a stock movement of a task and reverses its effect on the stock. Refuses if:
 * - the task is neither running nor void
 * - the movement issued material that was already used or returned
 */
export function deleteTaskMove(book: Book, id: number | string | undefined): void {
  const record = book.get(taskMove, id)
  requireRunningTask(getTask(book, record.task_id).task, { allowVoid: true })
  const { role, direction } = flowDetails(record)
  const isMaterialIssue = role === 'material' && direction === moveDirections.forward
  if (isMaterialIssue)
    for (const { line_id, quantity, product_name } of record.lines)
      if (quantity > unusedQuantity(book.get(taskMaterial, line_id)))
        refuse(`[${product_name}]已使用或退回,请先删除用料或退料记录`)
  book.remove(taskMove, record.id)
}
