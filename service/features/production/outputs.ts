import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type RequestFields, price, quantity, refuse } from '../../core'
import { resolveLineUnits } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import { calculateTaskCost, costPerProduct } from '../../records/production/taskCosts'
import {
  type GoodsRole,
  flowCodesFor,
  maxProductQuantity,
  moveTaskGoods,
  taskMove,
  deleteTaskMove,
} from '../../records/production/taskMoves'
import { type Task, getRunningTask, task, taskProcess } from '../../records/production/tasks'
import { type Acceptance, acceptance, inspectionTypes } from '../../records/production/workReports'
import { allowedTaskRecordActions, deleteInspection, sumBy } from './taskBasics'
import { maskPrices } from './lineReplies'

// Inspections of tasks in the own workshop, and the stock movements of their products and by-products.

function saveInspection(fields: RequestFields, { book }: Context) {
  const old = Number(fields.acceptance_id) > 0 ? book.get(acceptance, fields.acceptance_id) : undefined
  const { task: parent } = getRunningTask(book, old?.task_id ?? fields.task_id)
  const isProcess = Number(fields.acceptance_type) === inspectionTypes.process
  const process = isProcess ? book.find(taskProcess, fields.process_id) : undefined
  if (isProcess && process?.task_id !== parent.id) refuse('请选择验收工序')
  const { product_name } = book.get(task, parent.id)
  const saved = book.save(
    acceptance,
    {
      ...fields,
      task_id: parent.id,
      acceptance_type: isProcess ? inspectionTypes.process : inspectionTypes.product,
      line_id: isProcess ? 0 : parent.id,
      product_name,
      process_id: process?.id ?? 0,
      process_name: process?.process_name ?? '',
    },
    old?.id,
  )
  const quantities = [saved.qualified_quantity, saved.unqualified_quantity, saved.waste_quantity]
  if (quantities.some((count) => count < 0)) refuse('验收数量不能小于0')
  if (!quantities.some(Boolean)) refuse('验收总数量不能为0')
  if (!saved.acceptance_date) refuse('请选择验收日期')
  if (!saved.employee_id) refuse('请选择验收人员')
  return { id: saved.id }
}

const toInspectionReply = (context: Context) => (record: Acceptance) => ({
  ...record,
  action_list: allowedTaskRecordActions(context, acceptance, record),
})

/** Creates the line of a by-product, which no plan contains. */
function createByproductLine(book: Context['book'], id: string | undefined, unit: string) {
  const {
    id: product_id,
    product_name,
    product_type,
    spec,
  } = Number(id) ? book.get(product, id) : refuse('请选择入库副产品')
  const goods = { product_id, product_name, product_type, spec, unit, quantity: 0, ratio: 0, measured: '' }
  return { ...resolveLineUnits(book, [goods])[0]!, id: 0 }
}

/**
 * Returns the price of a product for which the user enters none: what the task has cost, or for a return the price of the
 * last receipt.
 */
function defaultPrice(
  book: Context['book'],
  workshopTask: Task & { quantity: number },
  direction: 1 | 2,
): number {
  if (direction === 1)
    return costPerProduct(calculateTaskCost(book, workshopTask, { atLeastPlanned: true }).total, [
      workshopTask,
    ])
  const where = { task_id: workshopTask.id, flow: flowCodesFor('product', 1, task.name) }
  return book.all(taskMove, { where, order: '-id', limit: 1 })[0]?.lines[0]?.price ?? 0
}

/** Moves products into stock or out of it, or by-products into stock. */
function moveProducts(role: GoodsRole, fields: RequestFields, { book }: Context) {
  const runningTask = getRunningTask(book, fields.task_id)
  const direction = role === 'product' && fields.op_type === '2' ? 2 : 1
  const { warehouse_id, employee_id, remark, product_id, unit = '' } = fields
  const workshopTask = book.get(task, runningTask.task.id)
  const line = role === 'product' ? workshopTask : createByproductLine(book, product_id, unit)
  const fallbackPrice = role === 'product' ? defaultPrice(book, workshopTask, direction) : 0
  moveTaskGoods(book, runningTask, { role, direction, warehouse_id, employee_id, remark }, [
    {
      line,
      quantity: quantity.parse(fields.quantity ?? '', '数量'),
      maxQuantity: role === 'product' ? maxProductQuantity(direction)(workshopTask) : undefined,
      price: price.parse(fields.unit_price ?? '', '单价') || fallbackPrice,
    },
  ])
}

function listProductMoves(role: GoodsRole, { task_id, op_type, ...page }: RequestFields, context: Context) {
  const { rows, count } = context.book.list(taskMove, {
    where: { task_id, flow: flowCodesFor(role, op_type === '2' ? 2 : 1) },
    page,
  })
  return maskPrices(context, {
    InboundList: rows.map(({ id, add_time, warehouse_name, employee_name, remark, lines }) => ({
      id,
      add_time,
      warehouse_name,
      employee_name,
      remark,
      product_name: lines[0]?.product_name ?? '',
      quantity: sumBy(lines, (line) => line.quantity),
      unit_price: lines[0]?.price ?? 0,
    })),
    RecordCount: count,
  })
}

export const ProductionService = {
  task_acceptance_save: actionWithRight('production_task.edit', saveInspection),
  get_task_acceptance_list: actionWithRight('production_task.show', ({ task_id, ...page }, { book }) => {
    const { rows, count } = book.list(acceptance, { where: { task_id }, page })
    return { AcceptanceList: rows, RecordCount: count }
  }),
  get_task_acceptance_info: viewAction(acceptance, 'acceptance_id', (record, context) => ({
    AcceptanceInfo: toInspectionReply(context)(record),
  })),
  task_acceptance_delete: actionWithRight('production_task.delete', ({ acceptance_id }, context) =>
    deleteInspection(acceptance_id, context),
  ),

  task_inbound: actionWithRight('production_task.edit', (fields, context) =>
    moveProducts('product', fields, context),
  ),
  get_task_inbound_list: actionWithRight('production_task.show', (fields, context) =>
    listProductMoves('product', fields, context),
  ),
  task_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),

  task_byproduct_inbound: actionWithRight('production_task.edit', (fields, context) =>
    moveProducts('byproduct', fields, context),
  ),
  get_task_byproduct_inbound_list: actionWithRight('production_task.show', (fields, context) =>
    listProductMoves('byproduct', fields, context),
  ),
  task_byproduct_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),
} satisfies Actions
