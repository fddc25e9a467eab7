import { type Context, canOpen } from '../../actions'
import {
  type Book,
  type Kind,
  type Right,
  type StoredRecord,
  int,
  date,
  idOf,
  defineKind,
  moduleOf,
  money,
  quantity,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { netAmounts } from './amounts'
import { inStock } from './goodsLines'
import { product } from './products'
import { hasStock, stockFlows } from './stock'
import { enterSerial, findSerial, liesIn, serialsIn, soldUnnamed } from './serials'

/** The ways in which a stock step moves the goods of an order, by their names in the journal of the stock. */
export const directions = {
  sale: -1,
  saleReturn: 1,
  purchase: 1,
  purchaseReturn: -1,
  inbound: 1,
  outbound: -1,
} as const
export type Move = keyof typeof directions
const signOf = (flow: number) =>
  Object.entries(directions).find(([move]) => stockFlows[move as Move] === flow)?.[1] ?? 0

/** What an order asks for one piece of each line, by the line's id. */
function pricesIn(flow: number, order: Pick<Order, 'product_list'>): Map<number, number> {
  const isSale = flow === stockFlows.sale || flow === stockFlows.saleReturn
  const amounts = netAmounts(isSale ? 'sales' : 'purchase', order)
  return new Map(order.product_list.map((line, place) => [line.id, amounts[place]! / inStock(line)]))
}

/** Goods of an order as they moved, all of them or some. It belongs to its order, and goes with it. */
export const stockStep = defineKind(
  'stockStep',
  {
    date,
    /** The way in which it moved them, as `stockFlows` has it. */
    flow: int,
    warehouse_id: idOf('warehouse'),
    warehouse_name: text,
    lines: rows({
      /** The order's line. */
      line_id: int,
      product_id: idOf('product', { hasFixedName: true }),
      product_name: text,
      /** How many of the product's smallest unit. */
      count: quantity,
      /** What its order asks for them, before tax. */
      amount: money,
      serials: rows({
        serial_id: idOf('serialNumber'),
        serial_name: text,
        /** Where it lay, for what left another warehouse unseen. */
        warehouse_id: idOf('warehouse'),
      }),
    }),
  },
  {
    title: '出入库',
    dataset: 'stock',
    // The steps of an older file have no amounts.
    migrateFields({ flow, lines, owner_id }, book) {
      const [order] = book.unrestricted.query<{ fields: string }>(
        'select fields from records where id = @order',
        {
          order: Math.abs(owner_id),
        },
      )
      const prices = order && pricesIn(flow, JSON.parse(order.fields))
      return {
        lines: lines.map((line) => ({
          ...line,
          amount: round((prices?.get(line.line_id) ?? 0) * line.count),
        })),
      }
    },
    effects: ({ flow, warehouse_id, lines }) =>
      lines.flatMap(({ product_id, count, amount, serials }) => [
        {
          ledger: 'stock',
          item: product_id,
          party: warehouse_id,
          quantity: signOf(flow) * count,
          amount: signOf(flow) * amount,
          flow,
        },
        ...serials.map(({ serial_id, warehouse_id }) => ({
          ledger: 'serial',
          item: serial_id,
          party: warehouse_id,
          quantity: signOf(flow),
          flow,
        })),
      ]),
  },
)
export type StockStep = StoredRecord<(typeof stockStep)['shape']>

/** A line of an order, as `goods` and `measured` of the products make it. */
interface Line {
  id: number
  product_id: number
  product_name: string
  product_type: number
  quantity: number
  ratio: number
  sale_price?: number
  purchase_price?: number
  amount?: number
  /** The line whose goods come back. */
  refund_product_id?: number
}
/** A record of whatever kind. */
type Owner = StoredRecord<{}>
export interface Order extends Owner {
  warehouse_id: number
  product_list: Line[]
  discount_amount?: number
  /** The order whose goods come back. */
  relation_id?: number
}

/**
 * One of these rights moves the goods of an order: whoever may change it moves them, and of those who may open it also
 * whoever takes other goods in, or out.
 */
export const toMove = (context: Context, kind: Kind, order: Owner, move: Move): Right[] => [
  `${moduleOf(kind, order)}.edit`,
  ...(canOpen(context, kind, order)
    ? [directions[move] > 0 ? ('stock_inbound_list.edit' as const) : ('stock_outbound_list.edit' as const)]
    : []),
]

/** The steps that an order has taken. */
export const stepsOf = (book: Book, order: Pick<Owner, 'id'>): StockStep[] => book.getOwned(order, stockStep)

/**
 * Whether the pieces of a line move by serial number. What was sold before its product had any comes back without: where no
 * line tells how it went, as long as none has gone with one.
 */
export const isSerialled = (book: Book, order: Pick<Order, 'relation_id'>, line: Line, move?: Move) =>
  hasStock(line.product_type) &&
  book.unrestricted.find(product, line.product_id, true)?.is_serial_number === 1 &&
  !(line.refund_product_id
    ? wentUnnamed(book, order, line.refund_product_id)
    : move === 'saleReturn' && soldUnnamed(book, line.product_id))

const wentUnnamed = (book: Book, { relation_id: id = 0 }: Pick<Order, 'relation_id'>, line: number) =>
  stepsOf(book, { id }).some(
    ({ flow, lines }) =>
      signOf(flow) < 0 &&
      lines.some(({ line_id, count, serials }) => line_id === line && count > serials.length),
  )

/** How many pieces of each line have moved, and how many of them without a serial number. */
export function movedOf(book: Book, order: Pick<Owner, 'id'>) {
  const [all, unnamed] = [new Map<number, number>(), new Map<number, number>()]
  for (const { line_id, count, serials } of stepsOf(book, order).flatMap(({ lines }) => lines)) {
    all.set(line_id, (all.get(line_id) ?? 0) + count)
    unnamed.set(line_id, (unnamed.get(line_id) ?? 0) + count - serials.length)
  }
  return { all, unnamed }
}

/** How many pieces of each line still have to move. */
function pieces(book: Book, order: Pick<Order, 'id' | 'product_list'>): Map<number, number> {
  const { all: moved } = movedOf(book, order)
  return new Map(
    order.product_list.map((line) => [line.id, round(inStock(line) - (moved.get(line.id) ?? 0), 6)]),
  )
}

/**
 * What still has to move of an order, by the id of its lines: in the line's unit, and piece by piece where each has a
 * serial number. Services wait for nothing.
 */
export function waiting(
  book: Book,
  order: Pick<Order, 'id' | 'product_list' | 'relation_id'>,
  move?: Move,
): Map<number, number> {
  const left = pieces(book, order)
  for (const line of order.product_list)
    if (!isSerialled(book, order, line, move))
      left.set(line.id, round(left.get(line.id)! / (line.ratio || 1), 6))
  return left
}

/** The serial numbers that an order has moved, for its detail. */
export const serialsMoved = (book: Book, order: Pick<Owner, 'id'>) =>
  stepsOf(book, order).flatMap(({ lines }) =>
    lines.flatMap(({ product_name, serials }) =>
      serials.map(({ serial_name }) => ({ product_name, serial_number: serial_name })),
    ),
  )

/**
 * Moves the goods of an order, today: the whole rest of each line, and of lines with serial numbers as many as come, besides
 * the pieces of each product that are known to have none. Gives the step that was taken, or nothing when there was nothing to
 * move.
 */
export function takeStep(
  book: Book,
  move: Move,
  order: Order,
  serials: Record<number, string[]> = {},
  unnamed = new Map<number, number>(),
): StockStep | undefined {
  const left = pieces(book, order)
  const sign = directions[move]
  const { warehouse_id } = order
  const moving = order.product_list.flatMap((line) => {
    const rest = left.get(line.id)!
    const named = isSerialled(book, order, line, move) ? serialsIn(serials[line.id]) : undefined
    const without = unnamed.get(line.product_id) ?? 0
    const count = named ? named.length + Math.min(rest, without) : rest
    unnamed.set(line.product_id, Math.max(0, without - rest))
    if (named && count > rest) refuse(`[${line.product_name}]最多可以选择${Math.max(rest, 0)}个序列号`)
    return count > 0 ? [{ line, named, count }] : []
  })
  if (!moving.length) return undefined
  if (!warehouse_id) refuse('请选择仓库')

  const seen = new Set<string>()
  const rowOf = ({ product_id, product_name }: Line, serial_number: string) => {
    const key = `${product_id} ${serial_number}`
    if (seen.has(key)) refuse(`序列号${serial_number}重复`)
    seen.add(key)
    const known = findSerial(book, product_id, serial_number)
    if (sign < 0) {
      if (!known || !liesIn(book, known, warehouse_id))
        refuse(`[${product_name}]的序列号${serial_number}不在该仓库的库存中`)
      return { serial_id: known.id, serial_name: serial_number, warehouse_id: known.place }
    }
    if (known?.place) refuse(`[${product_name}]的序列号${serial_number}已在库存中`)
    if (!known && move === 'saleReturn') refuse(`[${product_name}]没有序列号${serial_number}`)
    const { id: serial_id } = known ?? enterSerial(book, { serial_number, product_id, warehouse_id })
    return { serial_id, serial_name: serial_number, warehouse_id }
  }
  const prices = pricesIn(stockFlows[move], order)
  const lines = moving.map(({ line, named = [], count }) => ({
    line_id: line.id,
    product_id: line.product_id,
    product_name: line.product_name,
    count,
    amount: round(prices.get(line.id)! * count),
    serials: named.map((serial) => rowOf(line, serial)),
  }))
  const date = book.actor.now.slice(0, 10)
  return book.addOwned(order, stockStep, { date, flow: stockFlows[move], warehouse_id, lines })
}

/** Takes all steps of an order back. */
export function undoSteps(book: Book, order: Owner): void {
  book.setOwned(order, stockStep, [])
}
