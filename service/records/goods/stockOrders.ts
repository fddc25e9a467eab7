import { calculateDocumentTotals, calculateLineTotals } from '../../../src/shared/documentTotals'
import { calculateStockTake } from '../../../src/shared/stockTake'
import { stockFlows } from '../../../src/shared/stock'
import {
  type Book,
  type StoredRecord,
  type Values,
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  rowsWithIds,
  money,
  serverOnly,
  price,
  quantity,
  rate,
  refuse,
  round,
  text,
} from '../../core'
import { findLastMovement, latestMovement, sumCorrectionsSince, unknownMovement } from './countedStock'
import { goodsLineFields, stockMovementQuantity, resolveLineUnits } from './goodsLines'
import { type StockStepType, listStockSteps } from './stockSteps'

// Records that move goods outside sales and purchases: other inbound and outbound orders, stocktakes and transfers.

const employeeFields = { employee_id: idOf('employee'), employee_name: text }
const warehouseFields = { warehouse_id: idOf('warehouse'), warehouse_name: text }
const sum = (numbers: number[]) =>
  round(
    numbers.reduce((total, value) => total + value, 0),
    6,
  )

/** Refuses negative quantities, which would move goods in the opposite direction. */
const requireNonNegativeQuantities = (rows: { product_name: string; quantity: number }[]) => {
  const invalid = rows.find(({ quantity }) => quantity < 0)
  if (invalid) refuse(`[${invalid.product_name}]数量不能小于0`)
}

const toPricedLine = (line: { purchase_price: number; tax_rate: number; quantity: number }) => ({
  price: line.purchase_price,
  rate: line.tax_rate,
  quantity: line.quantity,
})

const otherOrderFields = {
  /** Assigned at the first save, and never changed. */
  order_no: serverOnly(text),
  date,
  payee_id: idOf('counterparty'),
  payee_name: text,
  ...warehouseFields,
  ...employeeFields,
  project_id: idOf('project'),
  project_name: text,
  department_id: idOf('department'),
  department_name: text,
  remark: text,
  product_list: rowsWithIds({
    ...goodsLineFields,
    allow_decimal: int,
    purchase_price: price,
    tax_rate: rate,
    tax: money,
    amount: money,
  }),
  amount: money,
  quantity,
  /** 1: the goods move later, by stock steps. The company's setting at the time of the save decides. */
  waits: serverOnly(int),
  attach_list: attachments,
  answers: customFieldValues,
}

const defineOtherOrder = (name: 'inbound' | 'outbound', title: string, prefix: string) =>
  defineKind(name, otherOrderFields, {
    title,
    dataset: 'stock',
    module: `stock_${name}_list`,
    required: {
      warehouse_id: '请选择仓库',
      payee_id: '请选择来往单位',
      date: '请选择时间',
      product_list: '请添加产品',
    },
    nameField: 'order_no',
    isBill: false, // stock steps move the goods
    hasPeriodLocks: true,
    searchFields: ['order_no', 'payee_name', 'remark', 'employee_name', 'project_name'],
    lockReason: (order, book) =>
      listStockSteps(book, order).length
        ? `该${title}已${name === 'inbound' ? '入库' : '出库'},请先更改状态`
        : undefined,
    deriveFields({ id, order_no, date, product_list }, book) {
      requireNonNegativeQuantities(product_list)
      const rows = resolveLineUnits(book, product_list).map((line) => ({
        ...line,
        ...calculateLineTotals('sales', toPricedLine(line)), // rounds the amount to cents, as in sales
      }))
      return {
        order_no: order_no || `${prefix}${date.slice(0, 10).replaceAll('-', '')}${id}`,
        product_list: rows,
        amount: money.parse(calculateDocumentTotals(rows.map(toPricedLine)).total, '订单总额'),
        quantity: sum(rows.map(({ quantity }) => quantity)),
      }
    },
    effects: ({ warehouse_id, product_list }) =>
      name === 'outbound'
        ? product_list.map((line) => ({
            ledger: 'reserved',
            item: line.product_id,
            party: warehouse_id,
            quantity: stockMovementQuantity(line),
          }))
        : [],
  })
export const inbound = defineOtherOrder('inbound', '其它入库单', 'QR')
export const outbound = defineOtherOrder('outbound', '其它出库单', 'QC')
export type OtherOrder = StoredRecord<typeof otherOrderFields>

/** Names that differ between other inbound and outbound orders. */
export const otherOrderSides = {
  inbound: {
    kind: inbound,
    idField: 'inboundId',
    stepType: 'inbound' satisfies StockStepType,
    step: 'stock_in',
  },
  outbound: {
    kind: outbound,
    idField: 'outboundId',
    stepType: 'outbound' satisfies StockStepType,
    step: 'stock_out',
  },
} as const

const stockTakeLineFields = {
  /** `quantity` is the stock in the books. */
  ...goodsLineFields,
  allow_decimal: int,
  actual_quantity: quantity,
  profit_loss_quantity: quantity,
  remark: text,
  /** Id of the last stock movement that `quantity` contains. -1: unknown. */
  last_movement: serverOnly({ ...int, default: unknownMovement }),
  /** The warehouse, product and quantity for which `last_movement` was looked up. */
  read_for: serverOnly(text),
}
type StockTakeLine = Values<typeof stockTakeLineFields>

/**
 * Compares the counted quantities of a stocktake with those in the books. Returns its lines with their differences, and the
 * sums of the gains and losses.
 */
function compareWithBooks<Line extends StockTakeLine>(lines: Line[]) {
  const { rows, gain, loss } = calculateStockTake(
    lines.map((line) => ({ product: line.product_id, book: line.quantity, actual: line.actual_quantity })),
  )
  const product_list = lines.map((line, index) => {
    const { book: quantityInBooks, difference } = rows[index]!
    return { ...line, quantity: quantityInBooks, profit_loss_quantity: difference }
  })
  return { product_list, profit_quantity: gain, loss_quantity: loss }
}

/** A stocktake: quantities counted in a warehouse, next to those in the books. Posting it corrects the stock. */
export const stockTake = defineKind(
  'stockTake',
  {
    date,
    ...warehouseFields,
    ...employeeFields,
    remark: text,
    product_list: rowsWithIds(stockTakeLineFields),
    /** Sums of the counted quantities, of the gains, and of the losses as a negative number. */
    quantity,
    profit_quantity: quantity,
    loss_quantity: quantity,
    is_posted: serverOnly(int),
    /** Increases with each posting of a stocktake. */
    posting_number: serverOnly(int),
    attach_list: attachments,
  },
  {
    title: '库存盘点',
    dataset: 'stock',
    module: 'stock_check',
    required: {
      warehouse_id: '请选择仓库',
      date: '请选择时间',
      product_list: '请添加产品',
    },
    searchFields: ['warehouse_name', 'employee_name', 'remark'],
    lockReason: ({ is_posted }) => (is_posted ? '该盘点已过账,请先撤销过账' : undefined),
    isPlanned: ({ is_posted }) => !is_posted,
    deriveFields({ warehouse_id, product_list }, book) {
      const lines = resolveLineUnits(book, product_list)
      return {
        ...compareWithBooks(lines.map((line) => ({ ...line, ...findWhenRead(book, warehouse_id, line) }))),
        quantity: sum(lines.map((line) => line.actual_quantity)),
      }
    },
    effects: ({ is_posted, warehouse_id, product_list }) =>
      is_posted
        ? product_list.map((line) => {
            // The difference is calculated in base units, since in boxes it may have recurring decimals.
            const counted = stockMovementQuantity({ ...line, quantity: line.actual_quantity })
            const inBooks = stockMovementQuantity(line)
            return {
              ledger: 'stock',
              item: line.product_id,
              party: warehouse_id,
              quantity: round(counted - inBooks, 6),
              flow: line.profit_loss_quantity > 0 ? stockFlows.takeGain : stockFlows.takeLoss,
            }
          })
        : [],
  },
)
export type StockTake = StoredRecord<(typeof stockTake)['shape']>

/** Returns what `last_movement` of a stocktake's line depends on. */
const readKey = (warehouseId: number, line: StockTakeLine) =>
  `${warehouseId} ${line.product_id} ${stockMovementQuantity(line)}`

/** Returns the fields of a stocktake's line that say when its quantity in the books was read. */
function findWhenRead(book: Book, party: number, line: StockTakeLine) {
  const read_for = readKey(party, line)
  if (read_for === line.read_for) return { last_movement: line.last_movement, read_for }
  const place = { item: line.product_id, party }
  return { last_movement: findLastMovement(book, place, stockMovementQuantity(line)), read_for }
}

/**
 * Posts a stocktake, which corrects the stock. What other stocktakes have corrected since the count isn't corrected again: the
 * quantity in the books then contains it.
 */
export function postStockTake(book: Book, { id: take, warehouse_id: party, product_list }: StockTake): void {
  const seenProductIds = new Set<number>()
  const lines = product_list.map((line) => {
    const { product_id: item, quantity, ratio, last_movement: movement } = line
    // The first line of a product contains its whole quantity in the books.
    if (seenProductIds.has(item)) return line
    seenProductIds.add(item)
    const correction = sumCorrectionsSince(book, { item, party }, { movement, take })
    if (!correction) return line
    const corrected = { ...line, quantity: round(quantity + correction / ratio, 6) }
    return { ...corrected, last_movement: latestMovement(book), read_for: readKey(party, corrected) }
  })
  book.patchAsUser(stockTake, take, {
    is_posted: 1,
    posting_number: book.nextId(),
    ...compareWithBooks(lines),
  })
}

/**
 * Returns why the posting of a stocktake can't be revoked: some of its products were counted and posted again since, and that
 * stocktake relies on this one. Otherwise undefined.
 */
export function findLaterCount(book: Book, take: StockTake): string | undefined {
  const { warehouse_id, posting_number } = take
  const productIds = new Set(take.product_list.map(({ product_id }) => product_id))
  const laterTakes = book.withHiddenRecords.all(stockTake, {
    where: { warehouse_id, is_posted: 1, posting_number: { from: posting_number + 1 } },
  })
  for (const { date, product_list } of laterTakes) {
    const countedAgain = product_list.find(({ product_id }) => productIds.has(product_id))
    if (countedAgain) return `[${countedAgain.product_name}]之后又盘点过,请先撤销${date}盘点的过账`
  }
}

/** Undoes the posting of a stocktake. */
export function revokeStockTake(book: Book, take: StockTake): void {
  const laterCount = findLaterCount(book, take)
  if (laterCount) refuse(laterCount)
  book.patchAsUser(stockTake, take.id, { is_posted: 0 })
}

/** A transfer of goods from one warehouse to another. */
export const allocation = defineKind(
  'allocation',
  {
    date,
    ...warehouseFields,
    to_warehouse_id: idOf('warehouse'),
    to_warehouse_name: text,
    ...employeeFields,
    remark: text,
    product_list: rowsWithIds({ ...goodsLineFields, allow_decimal: int, remark: text }),
    quantity,
    attach_list: attachments,
  },
  {
    title: '库存调拨',
    dataset: 'stock',
    module: 'stock_allocation',
    required: {
      warehouse_id: '请选择调出仓库',
      to_warehouse_id: '请选择调入仓库',
      date: '请选择时间',
      product_list: '请添加产品',
    },
    searchFields: ['warehouse_name', 'to_warehouse_name', 'employee_name', 'remark'],
    deriveFields({ warehouse_id, to_warehouse_id, product_list }, book) {
      if (warehouse_id === to_warehouse_id) refuse('调出仓库和调入仓库不能相同')
      requireNonNegativeQuantities(product_list)
      const quantity = sum(product_list.map((line) => line.quantity))
      if (!quantity) refuse('调拨数量不能为0')
      return { product_list: resolveLineUnits(book, product_list), quantity }
    },
    effects: ({ warehouse_id, to_warehouse_id, product_list }) =>
      product_list.flatMap((line) => {
        const goods = { ledger: 'stock', item: line.product_id }
        const quantity = stockMovementQuantity(line)
        return [
          { ...goods, party: warehouse_id, quantity: -quantity, flow: stockFlows.transferOut },
          { ...goods, party: to_warehouse_id, quantity, flow: stockFlows.transferIn },
        ]
      }),
  },
)
