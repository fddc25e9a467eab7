import { moveDirections, inspectionTypes } from '../../../src/shared/production'
import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type Book, type RequestFields, price, quantity, refuse } from '../../core'
import { resolveLineUnits } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import {
  type GoodsRole,
  flowCodesFor,
  maxProductQuantity,
  moveTaskGoods,
  taskMove,
  deleteTaskMove,
  parseDirection,
} from '../../records/production/taskMoves'
import { getRunningTask, task, taskProcess } from '../../records/production/tasks'
import { type Acceptance, acceptance } from '../../records/production/workReports'
import { allowedTaskRecordActions, deleteInspection, sumBy } from './taskBasics'
import { maskPrices } from './lineReplies'

// Inspections of tasks in the own workshop, and the stock movements of their products and by-products.

/** Saves an inspection of a task's product or of one of its procedures. */
function saveInspection(fields: RequestFields, { book }: Context) {
  const old = Number(fields.acceptance_id) > 0 ? book.get(acceptance, fields.acceptance_id) : undefined
  const { task: parent } = getRunningTask(book, old?.task_id ?? fields.task_id)
  const isForProcedure = Number(fields.acceptance_type) === inspectionTypes.procedure
  const procedure = isForProcedure ? book.find(taskProcess, fields.process_id) : undefined
  if (isForProcedure && procedure?.task_id !== parent.id) refuse('请选择验收工序')
  const { product_name } = book.get(task, parent.id)
  const saved = book.save(
    acceptance,
    {
      ...fields,
      task_id: parent.id,
      acceptance_type: isForProcedure ? inspectionTypes.procedure : inspectionTypes.product,
      // Only an inspected product can go into stock. The task is itself the line of its product.
      line_id: isForProcedure ? 0 : parent.id,
      product_name,
      process_id: procedure?.id ?? 0,
      process_name: procedure?.process_name ?? '',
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

/** Returns the line of a by-product. It has no id, because the plan of the task doesn't contain it. */
function toByproductLine(book: Book, productId: string | undefined, unit: string) {
  const byproduct = Number(productId) ? book.get(product, productId) : refuse('请选择入库副产品')
  const { id: product_id, product_name, product_type, spec } = byproduct
  // The ratio and an empty unit are filled in from the product.
  const unresolved = {
    product_id,
    product_name,
    product_type,
    spec,
    unit,
    quantity: 0,
    ratio: 0,
    measured: '',
  }
  return { ...resolveLineUnits(book, [unresolved])[0]!, id: 0 }
}

/** Returns a running task of the own workshop. Refuses any other task. */
const getRunningWorkshopTask = (book: Book, id: string | undefined) =>
  book.get(task, getRunningTask(book, id).task.id)

/** Moves the products of a task into stock or out of it. */
function moveProducts(fields: RequestFields, { book }: Context) {
  const workshopTask = getRunningWorkshopTask(book, fields.task_id)
  const direction = parseDirection(fields.op_type)
  const { warehouse_id, employee_id, remark } = fields
  const move = { role: 'product', direction, warehouse_id, employee_id, remark } as const
  moveTaskGoods(book, { kind: task, task: workshopTask }, move, [
    {
      line: workshopTask, // the task is itself the line of its product
      quantity: quantity.parse(fields.quantity ?? '', '数量'),
      maxQuantity: maxProductQuantity(workshopTask, direction),
      price: price.parse(fields.unit_price ?? '', '单价'),
    },
  ])
}

function receiveByproduct(fields: RequestFields, { book }: Context) {
  const workshopTask = getRunningWorkshopTask(book, fields.task_id)
  const { warehouse_id, employee_id, remark, product_id, unit = '' } = fields
  const direction = moveDirections.forward
  const move = { role: 'byproduct', direction, warehouse_id, employee_id, remark } as const
  moveTaskGoods(book, { kind: task, task: workshopTask }, move, [
    {
      line: toByproductLine(book, product_id, unit),
      quantity: quantity.parse(fields.quantity ?? '', '数量'),
      price: price.parse(fields.unit_price ?? '', '单价'),
    },
  ])
}

function listProductMoves(role: GoodsRole, { task_id, op_type, ...page }: RequestFields, context: Context) {
  const { rows, count } = context.book.list(taskMove, {
    where: { task_id, flow: flowCodesFor(role, parseDirection(op_type)) },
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

  task_inbound: actionWithRight('production_task.edit', moveProducts),
  get_task_inbound_list: actionWithRight('production_task.show', (fields, context) =>
    listProductMoves('product', fields, context),
  ),
  task_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),

  task_byproduct_inbound: actionWithRight('production_task.edit', receiveByproduct),
  get_task_byproduct_inbound_list: actionWithRight('production_task.show', (fields, context) =>
    listProductMoves('byproduct', fields, context),
  ),
  task_byproduct_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    deleteTaskMove(book, inbound_id),
  ),
} satisfies Actions
