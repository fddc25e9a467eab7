import { isApproved } from '../../../src/shared/approvals'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import { stockStepTypes } from '../../../src/shared/stock'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, type Right, kinds, logOperation, moduleOf, refuse } from '../../core'
import { stockModes } from '../../records/deals/documents'
import { warehouseStockWithoutSerial } from '../../records/goods/serialNumbers'
import {
  type StockStepType,
  type GoodsOrder,
  stockStepSigns,
  exchangeableQuantities,
  exchangeCancelledGoods,
  moveRemainingGoods,
  stockStepRights,
  remainingQuantities,
} from '../../records/goods/stockSteps'

interface StepConfig {
  /** Name in the operation log. */
  title: string
  /** Kind of the order, and its `op_type` if the kind has several. */
  kind: string
  op_type?: number
  stepType: StockStepType
}
const sale = { kind: 'sales' }
const purchase = { kind: 'purchase' }

/** Kinds of order and types of step by the `op_type` of the request. */
const stepConfigs: Record<string, StepConfig> = {
  [stockStepTypes.sale]: { title: '销售出库', ...sale, op_type: documentTypes.order, stepType: 'sale' },
  [stockStepTypes.saleReturn]: {
    title: '销售退货入库',
    ...sale,
    op_type: documentTypes.return,
    stepType: 'saleReturn',
  },
  [stockStepTypes.purchase]: {
    title: '采购入库',
    ...purchase,
    op_type: documentTypes.order,
    stepType: 'purchase',
  },
  [stockStepTypes.purchaseReturn]: {
    title: '采购退货出库',
    ...purchase,
    op_type: documentTypes.return,
    stepType: 'purchaseReturn',
  },
  [stockStepTypes.inbound]: { title: '其它入库', kind: 'inbound', stepType: 'inbound' },
  [stockStepTypes.outbound]: { title: '其它出库', kind: 'outbound', stepType: 'outbound' },
}
const stepConfigOf = ({ op_type = '' }: RequestFields) => stepConfigs[op_type] ?? refuse('没有这种出入库')

interface DocumentWithGoods extends GoodsOrder {
  order_no: string
  /** Only sales and purchases have these three. */
  op_type?: number
  order_status?: number
  stock_mode?: number
}

/** Returns the kind of the order whose goods are moved. For an unknown `op_type`, which is refused later, it is a sale. */
const kindOf = ({ op_type = '' }: RequestFields) =>
  kinds.get((stepConfigs[op_type] ?? stepConfigs[stockStepTypes.sale]!).kind)!

const requiredRights = (fields: RequestFields, context: Context): Right | Right[] => {
  const kind = kindOf(fields)
  const order = context.book.find(kind, fields.data_id)
  return order
    ? stockStepRights(context, kind, order, stepConfigOf(fields).stepType)
    : `${moduleOf(kind)}.edit`
}

/**
 * Returns the order whose goods are to be moved. Refuses one that isn't approved, a sale or purchase that isn't closed, and
 * one that doesn't change the stock.
 */
function getMovableOrder(fields: RequestFields, { book }: Context): DocumentWithGoods {
  const { op_type: documentType } = stepConfigOf(fields)
  const order = book.get(kindOf(fields), fields.data_id) as unknown as DocumentWithGoods
  if (documentType && order.op_type !== documentType) refuse('数据不存在或已被删除')
  if (!isApproved(order)) refuse('该订单尚未审核通过')
  if (documentType && order.order_status !== orderStatuses.closed) refuse('该订单尚未成交')
  if (order.stock_mode === stockModes.none) refuse('该订单不增减库存')
  return order
}

/**
 * Refuses a request that has moved no goods, with the reason: nothing is left to move, the pieces in stock have no serial
 * numbers yet, or the user has selected none.
 */
function refuseEmptyStep(book: Book, order: DocumentWithGoods, stepType: StockStepType): never {
  const remaining = remainingQuantities(book, order, stepType)
  const exchangeable = exchangeableQuantities(order)
  const remainingLines = order.product_list.filter(
    ({ id }) => remaining.get(id)! > 0 || (exchangeable.get(id) ?? 0) > 0,
  )
  if (!remainingLines.length) refuse('该订单已全部出入库')
  // Pieces that were in stock before the product used serial numbers have none yet.
  const lineWithoutSerials = remainingLines.find(
    ({ product_id }) => warehouseStockWithoutSerial(book, product_id, order.warehouse_id).isWithoutAnySerial,
  )
  const isShipment = stockStepSigns[stepType] < 0
  if (lineWithoutSerials && isShipment)
    refuse(`[${lineWithoutSerials.product_name}]的库存还没有序列号,请先在产品详情的“序列号管理”中添加`)
  refuse('请选择序列号')
}

export const StockService = {
  /** The serial numbers of a line are sent as `stock_inout_sn_<line id>_<product id>`, separated by commas. */
  StockInOut: actionWithRight(requiredRights, (fields, context) => {
    const { book } = context
    const { title, stepType } = stepConfigOf(fields)
    const order = getMovableOrder(fields, context)
    const serials = Object.fromEntries(
      order.product_list.map(({ id, product_id }) => [
        id,
        (fields[`stock_inout_sn_${id}_${product_id}`] ?? '').split(','),
      ]),
    )
    exchangeCancelledGoods(book, kindOf(fields), order, serials)
    const step = moveRemainingGoods(book, stepType, order, { serials })
    if (!step) refuseEmptyStep(book, order, stepType)
    logOperation(book, title, order.order_no)
  }),
} satisfies Actions
