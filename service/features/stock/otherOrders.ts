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
} from '../../core'
import { answered, checkAnswers } from '../../records/basics/answers'
import { type Product, product } from '../../records/goods/products'
import { priced } from '../../records/goods/shown'
import { type OtherOrder, inbound, orderSides, outbound } from '../../records/goods/stockOrders'
import { serialsMoved, stepsOf, takeStep, toMove, undoSteps, waiting } from '../../records/goods/steps'

type Side = (typeof orderSides)[keyof typeof orderSides]

/** What there is of the products of a document's lines in its warehouse, each in the line's unit. */
export const stockOfLines =
  (book: Book, party: number) =>
  ({ product_id: item, ratio }: { product_id: number; ratio: number }) =>
    round(balance(book.unrestricted, 'stock', { item, party }).quantity / (ratio || 1), 6)

const left = (book: Book, order: OtherOrder) => [...waiting(book, order).values()].some((rest) => rest > 0)

function stateOf(book: Book, { move }: Side, order: OtherOrder): string {
  if (!left(book, order)) return '已成交'
  const way = move === 'inbound' ? '入库' : '出库'
  return stepsOf(book, order).length ? `部分${way}` : `待${way}`
}

const masks = { amount: '', purchase_price: '', tax: '' }

function detail(side: Side, order: OtherOrder, context: Context) {
  const { book, hasRight } = context
  const { kind, move, step } = side
  const sees = priced(context).purchase
  const [rest, stock] = [waiting(book, order), stockOfLines(book, order.warehouse_id)]
  const mayEdit = hasRight(`${kind.module!}.edit`) && !order.is_recyclebin
  const flag = (open: boolean) => (open ? '1' : '0')
  const { product_list, ...fields } = toReply(kind, order)
  return {
    ...fields,
    ...(!sees && { amount: '' }),
    ...answered(book)(order),
    order_status_cn: stateOf(book, side, order),
    product_list: (product_list as OtherOrder['product_list']).map((line) => ({
      ...line,
      ...(!sees && masks),
      stock_count: stock(line),
      balance: rest.get(line.id),
      is_serial_number: (book.unrestricted.find(product, line.product_id, true) as Product).is_serial_number,
    })),
    product_sn_flow: serialsMoved(book, order),
    action_list: {
      ...allowedActions(book, kind, order, hasRight),
      stock_in: '0',
      stock_out: '0',
      [step]: flag(
        !order.is_recyclebin && left(book, order) && toMove(context, kind, order, move).some(hasRight),
      ),
      revoke: flag(mayEdit && !isReservedForCreator(book, kind, order) && stepsOf(book, order).length > 0),
    },
  }
}

function list({ kind, ...side }: Side, fields: RequestFields, context: Context) {
  const { book } = context
  const sees = priced(context).purchase
  const { rows, count, amount, quantity } = book.list(kind, {
    where: {
      warehouse_id: Number(fields.warehouse_id) > 0 ? fields.warehouse_id : undefined,
      project_id: Number(fields.project_id) > 0 ? fields.project_id : undefined,
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword: fields.keyword,
    order: fields.sort_order === '2' ? '-date' : '-id',
    page: fields,
    sum: ['amount', 'quantity'],
  })
  const answersOf = answered(book)
  return {
    rows: rows.map((order) => ({
      id: order.id,
      payee_name: order.payee_name,
      amount: sees ? formatAmount(order.amount) : '',
      order_no: order.order_no,
      date: order.date,
      attribute: answersOf(order).attribute,
      remark: order.remark,
      add_time: order.add_time,
      order_status_cn: stateOf(book, { kind, ...side } as Side, order),
    })),
    RecordCount: count,
    total_amount: sees ? formatAmount(amount) : '',
    total_quantity: quantity,
  }
}

function save(
  { kind, id, move }: Side,
  { product_data, ...fields }: RequestFields,
  { book, settings }: Context,
) {
  const ours = settings.inventory_in_out === 1 ? { waits: 1 } : {}
  const saved = book.save(kind, { ...fields, product_list: product_data }, fields[id], { serverOnly: ours })
  checkAnswers(book, kind, saved)
  // Unless the company wants a step of its own for that, or did at an earlier save, goods move with the order.
  if (!saved.waits) takeStep(book, move, saved)
  return { id: saved.id }
}

/** The order can be changed again, and its goods are where they were. */
function revoke({ kind, id }: Side, fields: RequestFields, { book }: Context) {
  const order = book.get(kind, fields[id])
  requireCreator(book, kind, order)
  if (!stepsOf(book, order).length) refuse('该订单没有出入库记录')
  undoSteps(book, order)
  logOperation(book, `撤回${kind.title}`, order.order_no)
}

export const StockService = {
  GetInboundList: actionWithRight('stock_inbound_list.show', (fields, context) => {
    const { rows, ...totals } = list(orderSides.inbound, fields, context)
    return { InboundList: rows, ...totals }
  }),
  GetOutboundList: actionWithRight('stock_outbound_list.show', (fields, context) => {
    const { rows, ...totals } = list(orderSides.outbound, fields, context)
    return { OutboundList: rows, ...totals }
  }),
  GetInboundInfo: viewAction(inbound, 'inboundId', (order, context) => ({
    inboundInfo: detail(orderSides.inbound, order, context),
  })),
  GetOutboundInfo: viewAction(outbound, 'outboundId', (order, context) => ({
    outboundInfo: detail(orderSides.outbound, order, context),
  })),
  SaveInbound: actionWithRight(addOrEditRight('stock_inbound_list', 'inboundId'), (fields, context) =>
    save(orderSides.inbound, fields, context),
  ),
  SaveOutbound: actionWithRight(addOrEditRight('stock_outbound_list', 'outboundId'), (fields, context) =>
    save(orderSides.outbound, fields, context),
  ),
  DeleteInbound: actionWithRight('stock_inbound_list.delete', ({ inboundId }, { book }) =>
    book.remove(inbound, inboundId),
  ),
  DeleteOutbound: actionWithRight('stock_outbound_list.delete', ({ outboundId }, { book }) =>
    book.remove(outbound, outboundId),
  ),
  RevokeInbound: actionWithRight('stock_inbound_list.edit', (fields, context) =>
    revoke(orderSides.inbound, fields, context),
  ),
  RevokeOutbound: actionWithRight('stock_outbound_list.edit', (fields, context) =>
    revoke(orderSides.outbound, fields, context),
  ),
} satisfies Actions
