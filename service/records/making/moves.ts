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
import { goods, inStock } from '../goods/goodsLines'
import { priceMode, saying } from '../goods/prices'
import { warehouse } from '../goods/products'
import { flowNames, hasStock, stockFlows } from '../goods/stock'
import {
  type Task,
  type TaskKind,
  type TaskMaterial,
  findTask,
  materialFlows,
  ofTask,
  productFlows,
  refuseUnlessRunning,
  taskMaterial,
  taskPart,
} from './tasks'

// Goods go from warehouses to a task, what it makes goes into them, and either may come back.

/** What moves, by the kind of the task: first the usual way, then back. */
const moves: Record<Moved, Record<string, [number, number?]>> = {
  material: {
    task: [stockFlows.taskIssue, stockFlows.taskReturn],
    outTask: [stockFlows.outIssue, stockFlows.outReturn],
    quickTask: [stockFlows.quickIssue],
  },
  product: {
    task: [stockFlows.taskProduct, stockFlows.taskProductReturn],
    outTask: [stockFlows.outProduct, stockFlows.outProductReturn],
    quickTask: [stockFlows.quickProduct],
  },
  /** What comes out of a task beside its product. */
  byproduct: { task: [stockFlows.byproduct] },
}
export type Moved = 'material' | 'product' | 'byproduct'
export type Way = 1 | 2

/** The flows of some goods one way or back: of one kind of task, or of all. */
export const flowsOf = (moved: Moved, way: Way, kind?: string): number[] =>
  Object.entries(moves[moved])
    .filter(([name]) => !kind || name === kind)
    .flatMap(([, flows]) => flows[way - 1] ?? [])

interface Meaning {
  moved: Moved
  way: Way
  /** 1 into the warehouse, -1 out of it. */
  sign: 1 | -1
}
const meanings = new Map<number, Meaning>(
  (Object.keys(moves) as Moved[]).flatMap((moved) =>
    ([1, 2] as const).flatMap((way) =>
      flowsOf(moved, way).map((flow): [number, Meaning] => [
        flow,
        { moved, way, sign: (moved === 'material') === (way === 1) ? -1 : 1 },
      ]),
    ),
  ),
)
export const meaningOf = ({ flow }: Pick<TaskMove, 'flow'>) => meanings.get(flow)!

const movedLine = {
  /** The line of the task; 0 for what it didn't plan. */
  line_id: int,
  ...goods,
  price,
  /** What one of a product has cost in all: more than its price, where a supplier works on goods of one's own. */
  cost: price,
}
type MovedLine = Values<typeof movedLine>

const moveShape = {
  ...ofTask(),
  /** The way in which it moved them, as `stockFlows` has it. */
  flow: int,
  date,
  warehouse_id: idOf('warehouse'),
  warehouse_name: text,
  employee_id: idOf('employee'),
  employee_name: text,
  remark: text,
  lines: rows(movedLine),
  /** 2 where the company didn't want its products to show what they were made for. */
  price_mode: int,
}

export const taskMove = defineKind('taskMove', moveShape, {
  ...taskPart,
  title: '生产出入库',
  variantField: 'flow',
  variantTitles: Object.fromEntries(flowNames),
  type: 'flow',
  searchFields: ['task_name', 'warehouse_name', 'employee_name', 'remark'],
  effects: ({ flow, warehouse_id, lines }) => lines.flatMap((line) => effectsOf(line, flow, warehouse_id)),
  deriveFields: ({ price_mode }, book) => ({ price_mode: price_mode || priceMode(book) }),
  // Older ones don't know what the company wanted: that is taken to be what it wants now.
  migrateFields: ({ price_mode }, book) => ({ price_mode: price_mode || priceMode(book) }),
  costPrices: madeFor,
})
export type TaskMove = StoredRecord<typeof moveShape>

/** What products have come into stock for. Older receipts from a supplier don't know what that was in all. */
function madeFor(receipt: TaskMove): Price[] {
  const { moved, way } = meaningOf(receipt)
  if (moved !== 'product' || way !== 1) return []
  const ofSupplier = receipt.flow === stockFlows.outProduct
  return saying(
    receipt,
    receipt.lines.map(({ product_id, quantity, ratio, price, cost }) => ({
      product_id,
      quantity,
      ratio: 1,
      price: (cost || (ofSupplier ? 0 : price)) / (ratio || 1),
    })),
  )
}

function effectsOf(line: MovedLine, flow: number, party: number): Effect[] {
  const { moved, way, sign } = meanings.get(flow)!
  const { line_id: item, quantity } = line
  const inTask = {
    material: [
      {
        ledger: 'material',
        item,
        quantity: -sign * quantity,
        flow: way === 1 ? materialFlows.issued : materialFlows.returned,
      },
    ],
    product: [
      { ledger: 'accepted', item, quantity: -sign * quantity, flow: productFlows.stockedIn },
      { ledger: 'stockedIn', item, quantity: sign * quantity },
    ],
    byproduct: [],
  }
  return [
    {
      ledger: 'stock',
      item: line.product_id,
      party,
      quantity: sign * inStock(line),
      amount: sign * round(line.price * quantity),
      flow,
    },
    ...inTask[moved],
  ]
}

/** What a task has of a material: issued, and neither returned, used nor spoilt. */
export const lying = ({ issued, returned, used, scrapped }: TaskMaterial) =>
  round(issued + returned + used - scrapped, 6)

/** What its plan still lacks: spoilt material has to be issued again. */
const lacking = ({ quantity, issued, returned, scrapped }: TaskMaterial) =>
  round(quantity - issued - returned + scrapped, 6)

/** What there is of a line's product, in a warehouse or in all, in the line's unit: never a bit more than that. */
export function stockOf(
  book: Book,
  { product_id: item, ratio }: Pick<Values<typeof goods>, 'product_id' | 'ratio'>,
  party?: number,
): number {
  const { quantity } = balance(book.unrestricted, 'stock', party === undefined ? { item } : { item, party })
  return Math.floor(Math.round(quantity * 1e6) / (ratio || 1) + 1e-6) / 1e6
}

interface Made extends Values<typeof goods> {
  qualified_quantity: number
  stock_in_quantity: number
}

/** The most of a task's material that may move: issued from a warehouse as far as it has it, returned, or used. */
export function mostMaterial(book: Book, way: Way, warehouse_id = 0): (line: TaskMaterial) => number {
  if (way === 2) return (line) => Math.max(0, lying(line))
  return (line) => {
    const there = hasStock(line.product_type) ? stockOf(book, line, warehouse_id) : Infinity
    return Math.max(0, Math.min(lacking(line), there))
  }
}

/** The most of a product that may come into stock, or go back out. */
export const mostProduct = (way: Way) => (line: Made) =>
  way === 2
    ? Math.max(0, line.stock_in_quantity)
    : Math.max(0, round(line.qualified_quantity - line.stock_in_quantity, 6))

/** A line of a task, how much of it moves, and how much may at most. */
export interface Moving {
  line: Values<typeof goods> & { id: number }
  quantity: number
  most?: number
  price: number
  /** What one of a product has cost in all, where that is more than its price. */
  cost?: number
}

interface Move {
  moved: Moved
  way: Way
  warehouse_id: number | string | undefined
  employee_id?: number | string
  remark?: string
}

/** Why none of it may move, one way or back. */
const nothing: Partial<Record<Moved, [string, string]>> = {
  material: ['已领足,或仓库中没有库存', '没有可退的物料'],
  product: ['没有待入库的合格品,请先验收', '没有可退库的成品'],
}

/** Moves goods of a running task, today. What comes empty stays where it is. */
export function moveGoods(
  book: Book,
  { kind, task }: { kind: TaskKind; task: Task },
  { moved, way, warehouse_id, ...fields }: Move,
  moving: Moving[],
): TaskMove {
  refuseUnlessRunning(task)
  const place = Number(warehouse_id) ? book.find(warehouse, warehouse_id) : undefined
  if (!place) refuse('请选择仓库')
  if (place.status === 2) refuse(`${place.warehouse_name}已停用,请选择其他仓库`)
  const [flow = refuse('该任务不支持该操作')] = flowsOf(moved, way, kind.name)
  const lines = moving.flatMap(({ line, quantity, most = Infinity, price, cost = price }) => {
    const { product_name } = line
    if (quantity < 0) refuse(`[${product_name}]数量不能小于0`)
    if (quantity > most)
      refuse(`[${product_name}]${most ? `数量不能大于${most}` : nothing[moved]?.[way - 1]}`)
    return quantity ? [{ ...line, line_id: line.id, quantity, price, cost }] : []
  })
  if (!lines.length) refuse('数量不能为0')
  const record = { task_id: task.id, flow, date: book.actor.now.slice(0, 10), warehouse_id: place.id }
  const saved = book.save(taskMove, { ...record, ...fields }, 0, { serverOnly: { lines } })
  if (meaningOf(saved).sign < 0) refuseShort(book, saved)
  return saved
}

/** Several lines may want the same goods. Nobody makes things of what isn't there, whatever the company sells. */
function refuseShort(book: Book, { warehouse_id, lines }: TaskMove): void {
  const short = lines.find((line) => hasStock(line.product_type) && stockOf(book, line, warehouse_id) < 0)
  if (short) refuse(`[${short.product_name}]的库存不足`)
}

/** Takes a movement back: its goods are where they were. What was issued stays so as far as it was used or returned. */
export function undoMove(book: Book, id: number | string | undefined): void {
  const record = book.get(taskMove, id)
  refuseUnlessRunning(findTask(book, record.task_id).task, { removes: true })
  const { moved, way } = meaningOf(record)
  for (const { line_id, quantity, product_name } of moved === 'material' && way === 1 ? record.lines : [])
    if (quantity > lying(book.get(taskMaterial, line_id)))
      refuse(`[${product_name}]已使用或退回,请先删除用料或退料记录`)
  book.remove(taskMove, record.id)
}
