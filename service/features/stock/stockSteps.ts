import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, type Right, kinds, logOperation, moduleOf, refuse } from '../../core'
import { orderStatuses, stockModes } from '../../records/deals/documents'
import { warehouseStockWithoutSerial } from '../../records/goods/serialNumbers'
import {
  type StockStepType,
  type GoodsOrder,
  stockStepSigns,
  addStockStep,
  stockStepRights,
  remainingQuantities,
} from '../../records/goods/stockSteps'

interface StepConfig {
  /** Name in the operation log. */
  title: string
  /** Kind of the order, and its `op_type` if the kind has several. */
  kind: string
  op_type?: number
  move: StockStepType
}
const sale = { kind: 'sales' }
const purchase = { kind: 'purchase' }

/** Kinds of order and types of step by the `op_type` of the request. */
const stepConfigs: Record<string, StepConfig> = {
  1: { title: '销售出库', ...sale, op_type: 1, move: 'sale' },
  2: { title: '销售退货入库', ...sale, op_type: 2, move: 'saleReturn' },
  3: { title: '采购入库', ...purchase, op_type: 1, move: 'purchase' },
  4: { title: '采购退货出库', ...purchase, op_type: 2, move: 'purchaseReturn' },
  5: { title: '其它入库', kind: 'inbound', move: 'inbound' },
  6: { title: '其它出库', kind: 'outbound', move: 'outbound' },
}
const stepConfigOf = ({ op_type = '' }: RequestFields) => stepConfigs[op_type] ?? refuse('没有这种出入库')

interface DocumentWithGoods extends GoodsOrder {
  order_no: string
  /** Only sales and purchases have these three. */
  op_type?: number
  order_status?: number
  stock_mode?: number
}

const kindOf = ({ op_type = '' }: RequestFields) => kinds.get((stepConfigs[op_type] ?? stepConfigs[1]!).kind)!

const requiredRights = (fields: RequestFields, context: Context): Right | Right[] => {
  const kind = kindOf(fields)
  const order = context.book.find(kind, fields.data_id)
  return order ? stockStepRights(context, kind, order, stepConfigOf(fields).move) : `${moduleOf(kind)}.edit`
}

/**
 * Returns the order whose goods are to be moved. Refuses one that isn't approved, a sale or purchase that isn't closed, and
 * one that doesn't change the stock.
 */
function getMovableOrder(fields: RequestFields, { book }: Context): DocumentWithGoods {
  const { op_type } = stepConfigOf(fields)
  const order = book.get(kindOf(fields), fields.data_id) as unknown as DocumentWithGoods
  if (op_type && order.op_type !== op_type) refuse('数据不存在或已被删除')
  if (order.audit_status !== 3) refuse('该订单尚未审核通过')
  if (op_type && order.order_status !== orderStatuses.closed) refuse('该订单尚未成交')
  if (order.stock_mode === stockModes.none) refuse('该订单不增减库存')
  return order
}

export const StockService = {
  /** The serial numbers of a line are sent as `stock_inout_sn_<line id>_<product id>`, separated by commas. */
  StockInOut: actionWithRight(requiredRights, (fields, context) => {
    const { book } = context
    const order = getMovableOrder(fields, context)
    const serials = Object.fromEntries(
      order.product_list.map(({ id, product_id }) => [
        id,
        (fields[`stock_inout_sn_${id}_${product_id}`] ?? '').split(','),
      ]),
    )
    const step = addStockStep(book, stepConfigOf(fields).move, order, serials)
    if (step) return logOperation(book, stepConfigs[fields.op_type!]!.title, order.order_no)
    const remaining = remainingQuantities(book, order, stepConfigOf(fields).move)
    const remainingLines = order.product_list.filter(({ id }) => remaining.get(id)! > 0)
    if (!remainingLines.length) refuse('该订单已全部出入库')
    // Pieces that were in stock before the product used serial numbers have none yet.
    const lineWithoutSerials = remainingLines.find(
      ({ product_id }) =>
        warehouseStockWithoutSerial(book, product_id, order.warehouse_id).isWithoutAnySerial,
    )
    if (lineWithoutSerials && stockStepSigns[stepConfigOf(fields).move] < 0)
      refuse(`[${lineWithoutSerials.product_name}]的库存还没有序列号,请先在产品详情的“序列号管理”中添加`)
    refuse('请选择序列号')
  }),
} satisfies Actions
