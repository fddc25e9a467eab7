import { moveDirections } from '../../../src/shared/production'
import { type Actions, type Context, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { type Kind, type RequestFields, parseList, refuse, round, formatAmount } from '../../core'
import { findProductUnit } from '../../records/goods/goodsLines'
import { getProduct } from '../../records/goods/products'
import { numbersToTexts, hidePrices, unitPrices } from '../../records/goods/productReply'
import { creatorName } from '../../records/office/users'
import { calculateTaskCost, listMaterialsWithCost, updateProductPrices } from '../../records/costs/taskCosts'
import {
  type TaskMove,
  flowCodesFor,
  maxMaterialQuantity,
  maxProductQuantity,
  moveTaskGoods,
  stockInLineUnit,
  taskMove,
  deleteTaskMove,
} from '../../records/production/taskMoves'
import {
  type QuickProduct,
  type QuickTask,
  quickProduct,
  quickTask,
  taskMaterial,
} from '../../records/production/tasks'
import {
  allowedTaskActions,
  taskEndActions,
  toTaskReply,
  requireMovedGoodsUnchanged,
  allowedTaskRecordActions,
  saveTask,
  sumBy,
  parseLineValues,
} from './taskBasics'
import { withProductPicture, maskPrices } from './lineReplies'

// Quick tasks: materials go out and products come in, without procedures, approval and inspection.

/** Replaces the lines of a task. Refuses changes that contradict goods already moved. */
function saveLines(
  book: Context['book'],
  task: QuickTask,
  kind: typeof quickProduct | typeof taskMaterial,
  lines: object[],
): void {
  const oldLines = book.getOwned(task, kind as Kind)
  const savedLines = book.replaceOwned(task, kind as Kind, lines)
  const savedLinesById = new Map(savedLines.map((line) => [line.id, line]))
  for (const line of oldLines) requireMovedGoodsUnchanged(line as never, savedLinesById.get(line.id) as never)
  for (const line of savedLines) {
    // Materials have no `stock_in_quantity`.
    const { product_name, quantity: planned, stock_in_quantity = 0 } = line as Partial<QuickProduct>
    if (planned! < stock_in_quantity) refuse(`[${product_name}]计划数量不能小于已入库数${stock_in_quantity}`)
  }
}

function saveQuickTask(fields: RequestFields, context: Context) {
  const materials = parseList(fields.material_data ?? '', 'material_data')
  const products = parseList(fields.product_data ?? '', 'product_data')
  if (!materials.length) refuse('请选择物料信息')
  if (!products.length) refuse('请选择生产成品')
  const { book } = context
  const task = saveTask(quickTask, fields, context) as QuickTask
  saveLines(book, task, taskMaterial, materials)
  saveLines(book, task, quickProduct, products)
  updateProductPrices(book, task)
  return { id: task.id }
}

const lineCost = ({ price, quantity }: { price: number; quantity: number }) => price * quantity

/** A stock movement as a row of a list. */
const toMoveRow = ({ id, add_time, warehouse_name, remark, lines }: TaskMove) => ({
  id,
  add_time,
  warehouse_name,
  remark,
  quantity: sumBy(lines, (line) => line.quantity),
  amount: formatAmount(lines.reduce((sum, line) => sum + lineCost(line), 0)),
})

function toQuickTaskReply(task: QuickTask, context: Context) {
  const { book } = context
  const materials = book.getOwned(task, taskMaterial)
  const products = book.getOwned(task, quickProduct)
  const listMoves = (role: 'material' | 'product') =>
    book
      .all(taskMove, {
        where: { task_id: task.id, flow: flowCodesFor(role, moveDirections.forward, quickTask.name) },
      })
      .map(toMoveRow)
  return maskPrices(context, {
    TaskInfo: {
      ...toTaskReply(task),
      user_name: creatorName(context.company, task),
      quantity: sumBy(products, (line) => line.quantity),
      stock_in_quantity: sumBy(products, (line) => line.stock_in_quantity),
      material_quantity: sumBy(materials, (line) => line.quantity),
      stock_out_quantity: sumBy(materials, (line) => line.issued),
      production_costs: formatAmount(calculateTaskCost(book, task).total),
      material_amount: formatAmount(sumBy(listMaterialsWithCost(book, task), (line) => line.amount)),
      product_list: products.map(withProductPicture(context)),
      material_list: materials.map(({ issued: stock_out_quantity, ...line }) => ({
        ...withProductPicture(context)(line),
        stock_out_quantity,
      })),
      inbound_list: listMoves('product'),
      outbound_list: listMoves('material'),
      action_list: allowedTaskActions(context, quickTask, task),
    },
  })
}

/** Returns the sales price of a line's unit. Empty if the user can't see it. */
function salePrice(context: Context, { product_id, unit }: QuickProduct) {
  const record = getProduct(context.book, product_id)
  const { unitIndex = 0, ratio = 1 } = findProductUnit(record, unit) ?? {}
  return numbersToTexts(unitPrices(hidePrices(record, context), unitIndex, ratio)).sale_price
}

const toMoveReply = (record: TaskMove, context: Context) => {
  const { id, warehouse_name, add_time, remark, lines } = record
  return {
    id,
    warehouse_name,
    add_time,
    remark,
    lines: lines.map(({ price: purchase_price, ...line }) => ({ ...line, purchase_price })),
    action_list: allowedTaskRecordActions(context, taskMove, record),
  }
}

/** Issues materials from a warehouse, in the quantities of a form. */
function issueMaterials(fields: RequestFields, { book }: Context) {
  const task = book.get(quickTask, fields.task_id)
  const { warehouse_id, remark } = fields
  const direction = moveDirections.forward
  const lines = book.getOwned(task, taskMaterial)
  const valueOf = parseLineValues(book, lines, fields.material_data, 'material_data')
  moveTaskGoods(
    book,
    { kind: quickTask, task },
    { role: 'material', direction, warehouse_id, remark },
    lines.map((line) => ({
      line,
      maxQuantity: maxMaterialQuantity(book, line, direction, Number(warehouse_id) || 0),
      quantity: valueOf(line.id, 'outbound_quantity'),
    })),
  )
  updateProductPrices(book, task)
}

/** Puts products into a warehouse, in the quantities of a form. */
function receiveProducts(fields: RequestFields, { book }: Context) {
  const task = book.get(quickTask, fields.task_id)
  const { warehouse_id, remark } = fields
  const direction = moveDirections.forward
  const valueOf = parseLineValues(
    book,
    book.getOwned(task, quickProduct),
    fields.product_data,
    'product_data',
  )
  moveTaskGoods(
    book,
    { kind: quickTask, task },
    { role: 'product', direction, warehouse_id, remark },
    book.getOwned(task, quickProduct).map((line) => ({
      line,
      maxQuantity: maxProductQuantity(line, direction),
      quantity: valueOf(line.id, 'inbound_quantity'),
      price: line.has_entered_price ? line.purchase_price : 0,
    })),
  )
  updateProductPrices(book, task)
}

export const ProductionService = {
  get_rapid_task_list: actionWithRight('production_task.show', ({ keyword, ...page }, context) => {
    const { book } = context
    const { rows, count } = book.list(quickTask, { keyword, page })
    return maskPrices(context, {
      TaskList: rows.map((task) => ({
        ...toTaskReply(task),
        quantity: sumBy(book.getOwned(task, quickProduct), (line) => line.quantity),
        production_costs: formatAmount(calculateTaskCost(book, task).total),
      })),
      RecordCount: count,
    })
  }),
  get_rapid_task_info: viewAction(quickTask, 'task_id', toQuickTaskReply),

  rapid_task_save: actionWithRight(addOrEditRight('production_task', 'task_id'), saveQuickTask),
  ...taskEndActions(quickTask, {
    complete: 'rapid_task_complete',
    cancel: 'rapid_task_cancel',
    remove: 'rapid_task_delete',
  }),

  /** With the maximum quantities that the warehouse can issue now. */
  get_rapid_task_material_list: actionWithRight(
    'production_task.show',
    ({ task_id, warehouse_id }, context) => {
      const { book } = context
      const warehouseId = Number(warehouse_id) || 0
      const lines = listMaterialsWithCost(book, book.get(quickTask, task_id))
      return maskPrices(context, {
        MaterialList: lines.map((line) => ({
          ...withProductPicture(context)(line),
          stock_count: stockInLineUnit(book, line, warehouseId),
          remain_quantity: Math.max(0, round(line.quantity - line.issued, 6)),
          max_outbound: maxMaterialQuantity(book, line, moveDirections.forward, warehouseId),
        })),
        RecordCount: lines.length,
      })
    },
  ),
  rapid_task_outbound: actionWithRight('production_task.edit', issueMaterials),
  get_rapid_task_outbound_detail: viewAction(taskMove, 'outbound_id', (record, context) => {
    const { lines: OutboundList, ...rest } = toMoveReply(record, context)
    return maskPrices(context, { ...rest, OutboundList })
  }),
  rapid_task_outbound_delete: actionWithRight('production_task.delete', ({ outbound_id }, { book }) =>
    deleteTaskMove(book, outbound_id),
  ),

  get_rapid_task_product_list: actionWithRight('production_task.show', ({ task_id }, context) => {
    const lines = context.book.getOwned(context.book.get(quickTask, task_id), quickProduct)
    return maskPrices(context, {
      ProductList: lines.map((line) => ({
        ...withProductPicture(context)(line),
        sale_price: salePrice(context, line),
        remain_quantity: maxProductQuantity(line, moveDirections.forward),
      })),
      RecordCount: lines.length,
    })
  }),
  rapid_task_inbound: actionWithRight('production_task.edit', receiveProducts),
  get_rapid_task_inbound_detail: viewAction(taskMove, 'inbound_id', (record, context) => {
    const { lines: InboundList, ...rest } = toMoveReply(record, context)
    return maskPrices(context, { ...rest, InboundList })
  }),
  rapid_task_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),
} satisfies Actions
