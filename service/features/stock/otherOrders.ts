import { isSettingOn } from '../../../src/shared/settings'
import { sortOrderCodes } from '../../../src/shared/reports'
import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  balance,
  isReservedForCreator,
  logOperation,
  refuse,
  requireCreator,
  round,
  toReply,
  formatAmount,
  positiveId,
} from '../../core'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { type Product, product } from '../../records/goods/products'
import { priceVisibility } from '../../records/goods/productReply'
import { availableStock } from '../../records/goods/stockLedger'
import { type OtherOrder, inbound, otherOrderSides, outbound } from '../../records/goods/stockOrders'
import {
  listMovedSerials,
  listStockSteps,
  moveRemainingGoods,
  stockStepRights,
  removeStockSteps,
  remainingQuantities,
} from '../../records/goods/stockSteps'

type Side = (typeof otherOrderSides)[keyof typeof otherOrderSides]

/** Returns a function that gives the stock of a line's product in a warehouse (`party`), in the line's unit. */
export const lineStockLookup =
  (book: Book, party: number) =>
  ({ product_id: item, ratio }: { product_id: number; ratio: number }) =>
    round(balance(book.withHiddenRecords, 'stock', { item, party }).quantity / (ratio || 1), 6)

const hasRemainingGoods = (book: Book, order: OtherOrder) =>
  [...remainingQuantities(book, order).values()].some((rest) => rest > 0)

function getStatusText(book: Book, { stepType }: Side, order: OtherOrder): string {
  if (!hasRemainingGoods(book, order)) return '已成交'
  const directionLabel = stepType === 'inbound' ? '入库' : '出库'
  return listStockSteps(book, order).length ? `部分${directionLabel}` : `待${directionLabel}`
}

const hiddenPrices = { amount: '', purchase_price: '', tax: '' }

function toOrderReply(side: Side, order: OtherOrder, context: Context) {
  const { book, hasRight } = context
  const { kind, stepType, step } = side
  const canSeePrices = priceVisibility(context).purchase
  const remaining = remainingQuantities(book, order)
  const hasSteps = listStockSteps(book, order).length > 0
  // The form for an outbound order that isn't shipped yet shows how much it can ship.
  const stockOf =
    stepType === 'outbound' && !hasSteps
      ? ({ product_id: item, ratio }: OtherOrder['product_list'][number]) =>
          round(
            availableStock(book, { item, party: order.warehouse_id, without: order.id }) / (ratio || 1),
            6,
          )
      : lineStockLookup(book, order.warehouse_id)
  const canMoveGoods =
    !order.is_recyclebin &&
    hasRemainingGoods(book, order) &&
    stockStepRights(context, kind, order, stepType).some(hasRight)
  const canUndoSteps =
    !order.is_recyclebin &&
    hasRight(`${kind.module!}.edit`) &&
    !isReservedForCreator(book, kind, order) &&
    hasSteps
  const { product_list, ...fields } = toReply(kind, order)
  return {
    ...fields,
    ...(!canSeePrices && { amount: '' }),
    ...createCustomFieldFormatter(book)(order),
    order_status_cn: getStatusText(book, side, order),
    product_list: (product_list as OtherOrder['product_list']).map((line) => ({
      ...line,
      ...(!canSeePrices && hiddenPrices),
      stock_count: stockOf(line),
      balance: remaining.get(line.id),
      is_serial_number: (
        book.withHiddenRecords.find(product, line.product_id, { includeDeleted: true }) as Product
      ).is_serial_number,
    })),
    product_sn_flow: listMovedSerials(book, order),
    action_list: {
      ...allowedActions(book, kind, order, hasRight),
      stock_in: '0',
      stock_out: '0',
      [step]: canMoveGoods ? '1' : '0',
      revoke: canUndoSteps ? '1' : '0',
    },
  }
}

function listOrders(side: Side, fields: RequestFields, context: Context) {
  const { kind } = side
  const { book } = context
  const canSeePrices = priceVisibility(context).purchase
  const isSortedByDate = fields.sort_order === String(sortOrderCodes.date) // otherwise by time of entry
  const { rows, count, amount, quantity } = book.list(kind, {
    where: {
      warehouse_id: positiveId(fields.warehouse_id),
      project_id: positiveId(fields.project_id),
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword: fields.keyword,
    order: isSortedByDate ? '-date' : '-id',
    page: fields,
    sum: ['amount', 'quantity'],
  })
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    rows: rows.map((order) => ({
      id: order.id,
      payee_name: order.payee_name,
      amount: canSeePrices ? formatAmount(order.amount) : '',
      order_no: order.order_no,
      date: order.date,
      attribute: formatCustomFields(order).attribute,
      remark: order.remark,
      add_time: order.add_time,
      order_status_cn: getStatusText(book, side, order),
    })),
    RecordCount: count,
    total_amount: canSeePrices ? formatAmount(amount) : '',
    total_quantity: quantity,
  }
}

function saveOrder(
  { kind, idField, stepType }: Side,
  { product_data, ...fields }: RequestFields,
  { book, settings }: Context,
) {
  // If the company uses stock steps, the goods move later. `waits` stores this for the order, and stays 1 when the company
  // switches stock steps off.
  const serverOnly = isSettingOn(settings, 'inventory_in_out') ? { waits: 1 } : {}
  const saved = book.save(kind, { ...fields, product_list: product_data }, fields[idField], { serverOnly })
  requireUniqueCustomFields(book, kind, saved)
  if (!saved.waits) moveRemainingGoods(book, stepType, saved, { orderDate: saved.date })
  return { id: saved.id }
}

/** Deletes the stock steps of an order, so that it can be edited again. */
function revokeSteps({ kind, idField }: Side, fields: RequestFields, { book }: Context) {
  const order = book.get(kind, fields[idField])
  requireCreator(book, kind, order)
  if (!listStockSteps(book, order).length) refuse('该订单没有出入库记录')
  removeStockSteps(book, order)
  logOperation(book, `撤回${kind.title}`, order.order_no)
}

export const StockService = {
  GetInboundList: actionWithRight('stock_inbound_list.show', (fields, context) => {
    const { rows, ...totals } = listOrders(otherOrderSides.inbound, fields, context)
    return { InboundList: rows, ...totals }
  }),
  GetOutboundList: actionWithRight('stock_outbound_list.show', (fields, context) => {
    const { rows, ...totals } = listOrders(otherOrderSides.outbound, fields, context)
    return { OutboundList: rows, ...totals }
  }),
  GetInboundInfo: viewAction(inbound, 'inboundId', (order, context) => ({
    inboundInfo: toOrderReply(otherOrderSides.inbound, order, context),
  })),
  GetOutboundInfo: viewAction(outbound, 'outboundId', (order, context) => ({
    outboundInfo: toOrderReply(otherOrderSides.outbound, order, context),
  })),
  SaveInbound: actionWithRight(addOrEditRight('stock_inbound_list', 'inboundId'), (fields, context) =>
    saveOrder(otherOrderSides.inbound, fields, context),
  ),
  SaveOutbound: actionWithRight(addOrEditRight('stock_outbound_list', 'outboundId'), (fields, context) =>
    saveOrder(otherOrderSides.outbound, fields, context),
  ),
  DeleteInbound: actionWithRight('stock_inbound_list.delete', ({ inboundId }, { book }) =>
    book.remove(inbound, inboundId),
  ),
  DeleteOutbound: actionWithRight('stock_outbound_list.delete', ({ outboundId }, { book }) =>
    book.remove(outbound, outboundId),
  ),
  RevokeInbound: actionWithRight('stock_inbound_list.edit', (fields, context) =>
    revokeSteps(otherOrderSides.inbound, fields, context),
  ),
  RevokeOutbound: actionWithRight('stock_outbound_list.edit', (fields, context) =>
    revokeSteps(otherOrderSides.outbound, fields, context),
  ),
} satisfies Actions
