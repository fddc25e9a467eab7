import { calculateDocumentTotals, calculateLineTotals } from '../../../src/shared/documentTotals'
import { calculateStockTake } from '../../../src/shared/stockTake'
import {
  type StoredRecord,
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
import { goods, inStock, measured } from './goodsLines'
import { stockFlows } from './stock'
import { type Move, stepsOf } from './steps'

// Goods that move outside sales and purchases: other orders, stock takes and transfers.

const who = { employee_id: idOf('employee'), employee_name: text }
const place = { warehouse_id: idOf('warehouse'), warehouse_name: text }
const sum = (numbers: number[]) =>
  round(
    numbers.reduce((total, each) => total + each, 0),
    6,
  )

/** Refuses lines that would move goods the wrong way round. */
const notBelow0 = (rows: { product_name: string; quantity: number }[]) => {
  const wrong = rows.find(({ quantity }) => quantity < 0)
  if (wrong) refuse(`[${wrong.product_name}]数量不能小于0`)
}

const priced = (line: { purchase_price: number; tax_rate: number; quantity: number }) => ({
  price: line.purchase_price,
  rate: line.tax_rate,
  quantity: line.quantity,
})

const orderShape = {
  /** Given once, and kept. */
  order_no: serverOnly(text),
  date,
  payee_id: idOf('counterparty'),
  payee_name: text,
  ...place,
  ...who,
  project_id: idOf('project'),
  project_name: text,
  department_id: idOf('department'),
  department_name: text,
  remark: text,
  product_list: rowsWithIds({
    ...goods,
    allow_decimal: int,
    purchase_price: price,
    tax_rate: rate,
    tax: money,
    amount: money,
  }),
  amount: money,
  quantity,
  /** 1: its goods wait for a step of their own, as the company wanted it when the order was saved. */
  waits: serverOnly(int),
  attach_list: attachments,
  answers: customFieldValues,
}

const declareOrder = (name: 'inbound' | 'outbound', title: string, prefix: string) =>
  defineKind(name, orderShape, {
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
    hasPeriodLocks: true,
    searchFields: ['order_no', 'payee_name', 'remark', 'employee_name', 'project_name'],
    migrateFields: (_, { settings }) => ({ waits: settings.inventory_in_out === 1 ? 1 : 0 }),
    lockReason: (order, book) =>
      stepsOf(book, order).length
        ? `该${title}已${name === 'inbound' ? '入库' : '出库'},请先更改状态`
        : undefined,
    deriveFields({ id, order_no, date, product_list }, book) {
      notBelow0(product_list)
      const rows = measured(book, product_list).map((line) => ({
        ...line,
        ...calculateLineTotals('sales', priced(line)),
      }))
      return {
        order_no: order_no || `${prefix}${date.slice(0, 10).replaceAll('-', '')}${id}`,
        product_list: rows,
        amount: money.parse(calculateDocumentTotals(rows.map(priced)).total, '订单总额'),
        quantity: sum(rows.map(({ quantity }) => quantity)),
      }
    },
  })
export const inbound = declareOrder('inbound', '其它入库单', 'QR')
export const outbound = declareOrder('outbound', '其它出库单', 'QC')
export type OtherOrder = StoredRecord<typeof orderShape>

/** What the two sides call the same things. */
export const orderSides = {
  inbound: { kind: inbound, id: 'inboundId', move: 'inbound' satisfies Move, step: 'stock_in' },
  outbound: { kind: outbound, id: 'outboundId', move: 'outbound' satisfies Move, step: 'stock_out' },
} as const

/** What was found in a warehouse beside what its books say. Posting it brings the books to what was found. */
export const stockTake = defineKind(
  'stockTake',
  {
    date,
    ...place,
    ...who,
    remark: text,
    /** In a line, `quantity` is what the books said. */
    product_list: rowsWithIds({
      ...goods,
      allow_decimal: int,
      actual_quantity: quantity,
      profit_loss_quantity: quantity,
      remark: text,
    }),
    /** How much was counted, how much more than the books say, and how much less: that is below 0. */
    quantity,
    profit_quantity: quantity,
    loss_quantity: quantity,
    is_posted: serverOnly(int),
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
    deriveFields({ product_list }, book) {
      const lines = measured(book, product_list)
      const sums = calculateStockTake(
        lines.map((line) => ({
          product: line.product_id,
          book: line.quantity,
          actual: line.actual_quantity,
        })),
      )
      return {
        product_list: lines.map((line, index) => {
          const { book, difference } = sums.rows[index]!
          return { ...line, quantity: book, profit_loss_quantity: difference }
        }),
        quantity: sum(lines.map((line) => line.actual_quantity)),
        profit_quantity: sums.gain,
        loss_quantity: sums.loss,
      }
    },
    effects: ({ is_posted, warehouse_id, product_list }) =>
      is_posted
        ? product_list.map((line) => ({
            ledger: 'stock',
            item: line.product_id,
            party: warehouse_id,
            // What it differs by in boxes may have no end in figures: pieces have.
            quantity: round(inStock({ ...line, quantity: line.actual_quantity }) - inStock(line), 6),
            flow: line.profit_loss_quantity > 0 ? stockFlows.takeGain : stockFlows.takeLoss,
          }))
        : [],
  },
)
export type StockTake = StoredRecord<(typeof stockTake)['shape']>

/** Goods that go from one warehouse to another. */
export const allocation = defineKind(
  'allocation',
  {
    date,
    ...place,
    to_warehouse_id: idOf('warehouse'),
    to_warehouse_name: text,
    ...who,
    remark: text,
    product_list: rowsWithIds({ ...goods, allow_decimal: int, remark: text }),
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
      notBelow0(product_list)
      const quantity = sum(product_list.map((line) => line.quantity))
      if (!quantity) refuse('调拨数量不能为0')
      return { product_list: measured(book, product_list), quantity }
    },
    effects: ({ warehouse_id, to_warehouse_id, product_list }) =>
      product_list.flatMap((line) => {
        const moved = { ledger: 'stock', item: line.product_id }
        const count = inStock(line)
        return [
          { ...moved, party: warehouse_id, quantity: -count, flow: stockFlows.transferOut },
          { ...moved, party: to_warehouse_id, quantity: count, flow: stockFlows.transferIn },
        ]
      }),
  },
)
