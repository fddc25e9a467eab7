import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import {
  type RequestFields,
  allowedActions,
  balance,
  isReservedForCreator,
  parseList,
  logOperation,
  refuse,
  round,
} from '../../core'
import { getProduct } from '../../records/goods/products'
import { hidePrices } from '../../records/goods/productReply'
import {
  type StockTake,
  allocation,
  findLaterCount,
  postStockTake,
  revokeStockTake,
  stockTake,
} from '../../records/goods/stockOrders'
import { isBelow0 } from '../../records/goods/stockLedger'
import { lineStockLookup } from './otherOrders'

const postedText = ({ is_posted }: StockTake) => (is_posted ? '已过账' : '未过账')

/** Returns the sales price that a product has now. Empty if the user can't see it. */
const currentSalePrice = (context: Context, productId: number) =>
  hidePrices(getProduct(context.book, productId), context).sale_price

/** Posts a stocktake, which corrects the stock, or undoes that. Refuses if it has already been done. */
function changePosting(fields: RequestFields, { book }: Context, { is_posted }: { is_posted: 0 | 1 }) {
  const take = book.get(stockTake, fields.checkId)
  if (take.is_posted === is_posted) refuse(is_posted ? '该盘点已过账' : '该盘点尚未过账')
  if (is_posted) postStockTake(book, take)
  else revokeStockTake(book, take)
  logOperation(book, is_posted ? '库存盘点过账' : '库存盘点撤销过账', `${take.warehouse_name} ${take.date}`)
}

export const StockService = {
  GetCheckList: actionWithRight('stock_check.show', (fields, { book }) => {
    const { rows, count } = book.list(stockTake, { page: fields })
    return {
      CheckList: rows.map((take) => ({
        id: take.id,
        warehouse_name: take.warehouse_name,
        add_time: take.add_time,
        profit_quantity: take.profit_quantity,
        loss_quantity: take.loss_quantity,
        employee_name: take.employee_name,
        status: postedText(take),
      })),
      RecordCount: count,
    }
  }),
  GetCheckInfo: viewAction(stockTake, 'checkId', (take, context) => {
    const { book, hasRight } = context
    const canChangePosting =
      hasRight('stock_check.edit') && !take.is_recyclebin && !isReservedForCreator(book, stockTake, take)
    return {
      checkInfo: {
        ...take,
        status: postedText(take),
        product_list: take.product_list.map(({ last_movement: _, read_for: __, ...line }) => ({
          ...line,
          sale_price: currentSalePrice(context, line.product_id),
        })),
        action_list: {
          ...allowedActions(book, stockTake, take, hasRight),
          posting: canChangePosting && !take.is_posted ? '1' : '0',
          revoke_posting: canChangePosting && take.is_posted && !findLaterCount(book, take) ? '1' : '0',
        },
      },
    }
  }),
  SaveCheck: actionWithRight(
    addOrEditRight('stock_check', 'checkId'),
    ({ product_data, ...fields }, { book }) => ({
      id: book.save(stockTake, { ...fields, product_list: product_data }, fields.checkId).id,
    }),
  ),
  CheckPosting: actionWithRight('stock_check.edit', (fields, context) =>
    changePosting(fields, context, { is_posted: 1 }),
  ),
  RevokePosting: actionWithRight('stock_check.edit', (fields, context) =>
    changePosting(fields, context, { is_posted: 0 }),
  ),
  DeleteCheck: actionWithRight('stock_check.delete', ({ checkId }, { book }) =>
    book.remove(stockTake, checkId),
  ),

  GetAllocationList: actionWithRight('stock_allocation.show', (fields, { book }) => {
    const { rows, count } = book.list(allocation, { page: fields })
    return {
      AllocationList: rows.map(({ id, warehouse_name, to_warehouse_name, date, quantity, remark }) => ({
        id,
        warehouse_name,
        to_warehouse_name,
        date,
        quantity,
        remark,
      })),
      RecordCount: count,
    }
  }),
  GetAllocationInfo: viewAction(allocation, 'allocationId', (transfer, context) => {
    const { book, hasRight } = context
    const stockOf = lineStockLookup(book, transfer.warehouse_id)
    /** Quantity of a line's product in all lines of the transfer, in the unit of the line. */
    const transferredQuantity = ({ product_id, ratio }: (typeof transfer.product_list)[number]) =>
      transfer.product_list
        .filter((line) => line.product_id === product_id)
        .reduce((sum, line) => sum + (line.quantity * line.ratio) / ratio, 0)
    return {
      allocationInfo: {
        ...transfer,
        product_list: transfer.product_list.map((line) => ({
          ...line,
          sale_price: currentSalePrice(context, line.product_id),
          // When a transfer is edited, the quantity that it has already moved is available again.
          stock_count: round(stockOf(line) + (transfer.is_recyclebin ? 0 : transferredQuantity(line)), 6),
        })),
        action_list: allowedActions(book, allocation, transfer, hasRight),
      },
    }
  }),
  SaveAllocation: actionWithRight(
    addOrEditRight('stock_allocation', 'allocationId'),
    ({ product_data, ...fields }, { book }) => {
      const old = book.find(allocation, fields.allocationId)
      const product_list = product_data === undefined ? undefined : parseList(product_data, 'product_data')
      const productIds = (product_list ?? old?.product_list ?? []).map(({ product_id }) => Number(product_id))
      const stockByProduct = (warehouseId: number) =>
        new Map(
          productIds.map((item) => [
            item,
            balance(book.withHiddenRecords, 'stock', { item, party: warehouseId }).quantity,
          ]),
        )
      const stockBefore = stockByProduct(Number(fields.warehouse_id ?? old?.warehouse_id))
      const saved = book.save(allocation, { ...fields, product_list }, fields.allocationId)

      // Even if the company allows negative stock for sales, a transfer can't cause or increase it.
      const stockAfter = stockByProduct(saved.warehouse_id)
      const missing = saved.product_list.find(({ product_id }) => {
        const stock = stockAfter.get(product_id)!
        return isBelow0(stock) && stock < stockBefore.get(product_id)!
      })
      if (missing) refuse(`[${missing.product_name}]调拨数量不能大于库存`)
      return { id: saved.id }
    },
  ),
  DeleteAllocation: actionWithRight('stock_allocation.delete', ({ allocationId }, { book }) =>
    book.remove(allocation, allocationId),
  ),
} satisfies Actions
