import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, type Right, kinds, logOperation, moduleOf, refuse } from '../../core'
import { dealt, stockModes } from '../../records/deals/documents'
import { unnamed } from '../../records/goods/serials'
import { type Move, type Order, directions, takeStep, toMove, waiting } from '../../records/goods/steps'

interface Stepped {
  /** What the log calls it. */
  title: string
  /** The kind of the order, and which of its sorts where it has several. */
  kind: string
  op_type?: number
  move: Move
}
const sale = { kind: 'sales' }
const purchase = { kind: 'purchase' }

/** What a stock step moves, by the code that the app asks for it with. */
const stepped: Record<string, Stepped> = {
  1: { title: '销售出库', ...sale, op_type: 1, move: 'sale' },
  2: { title: '销售退货入库', ...sale, op_type: 2, move: 'saleReturn' },
  3: { title: '采购入库', ...purchase, op_type: 1, move: 'purchase' },
  4: { title: '采购退货出库', ...purchase, op_type: 2, move: 'purchaseReturn' },
  5: { title: '其它入库', kind: 'inbound', move: 'inbound' },
  6: { title: '其它出库', kind: 'outbound', move: 'outbound' },
}
const of = ({ op_type = '' }: RequestFields) => stepped[op_type] ?? refuse('没有这种出入库')

interface Found extends Order {
  order_no: string
  /** Sales and purchases alone have these. */
  op_type?: number
  order_status?: number
  stock_mode?: number
}

const kindOf = ({ op_type = '' }: RequestFields) => kinds.get((stepped[op_type] ?? stepped[1]!).kind)!

const moving = (fields: RequestFields, context: Context): Right | Right[] => {
  const kind = kindOf(fields)
  const order = context.book.find(kind, fields.data_id)
  return order ? toMove(context, kind, order, of(fields).move) : `${moduleOf(kind)}.edit`
}

/** The order whose goods are to move: a sale or a purchase has to be closed, and to be one that moves stock. */
function orderOf(fields: RequestFields, { book }: Context): Found {
  const { op_type } = of(fields)
  const order = book.get(kindOf(fields), fields.data_id) as unknown as Found
  if (op_type && order.op_type !== op_type) refuse('数据不存在或已被删除')
  if (order.audit_status !== 3) refuse('该订单尚未审核通过')
  if (op_type && order.order_status !== dealt.closed) refuse('该订单尚未成交')
  if (order.stock_mode === stockModes.none) refuse('该订单不增减库存')
  return order
}

export const StockService = {
  /** The serial numbers of a line come as `stock_inout_sn_` with its id and that of its product. */
  StockInOut: actionWithRight(moving, (fields, context) => {
    const { book } = context
    const order = orderOf(fields, context)
    const serials = Object.fromEntries(
      order.product_list.map(({ id, product_id }) => [
        id,
        (fields[`stock_inout_sn_${id}_${product_id}`] ?? '').split(','),
      ]),
    )
    const step = takeStep(book, of(fields).move, order, serials)
    if (step) return logOperation(book, stepped[fields.op_type!]!.title, order.order_no)
    const left = waiting(book, order, of(fields).move)
    const rest = order.product_list.filter(({ id }) => left.get(id)! > 0)
    if (!rest.length) refuse('该订单已全部出入库')
    // Of goods that lay there before they had serial numbers there is none to choose.
    const bare = rest.find(({ product_id }) => unnamed(book, product_id, order.warehouse_id).none)
    if (bare && directions[of(fields).move] < 0)
      refuse(`[${bare.product_name}]的库存还没有序列号,请先在产品详情的“序列号管理”中添加`)
    refuse('请选择序列号')
  }),
} satisfies Actions
