import { moveDirections, workshopTypes } from '../../../src/shared/production'
import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type RequestFields, refuse } from '../../core'
import { listMaterialsWithCost } from '../../records/costs/taskCosts'
import {
  type TaskMove,
  flowCodesFor,
  flowDetails,
  maxMaterialQuantity,
  moveTaskGoods,
  taskMove,
  deleteTaskMove,
  parseDirection,
  unusedQuantity,
} from '../../records/production/taskMoves'
import {
  getTask,
  outTask,
  requireRunningTask,
  getRunningTask,
  task,
  taskMaterial,
} from '../../records/production/tasks'
import { materialUse } from '../../records/production/workReports'
import { creatorName } from '../../records/office/users'
import {
  requireMovedGoodsUnchanged,
  allowedTaskRecordActions,
  toMaterialReply,
  parseLineValues,
} from './taskBasics'
import { withProductPicture, maskPrices } from './lineReplies'

// Materials of running tasks: issued from a warehouse, returned, used or scrapped.

/** Kinds of task by the request field `task_type`. */
const taskKindsByType: Record<number, { name: string }> = {
  [workshopTypes.own]: task,
  [workshopTypes.outsourced]: outTask,
}
const isForOwnWorkshop = ({ flow }: TaskMove) =>
  flowCodesFor('material', flowDetails({ flow }).direction, task.name).includes(flow)

function listMaterials(fields: RequestFields, context: Context) {
  const { book } = context
  const { task } = getTask(book, fields.task_id)
  // undefined: the stock of all warehouses counts. 0: the user hasn't selected a warehouse yet.
  const warehouseId = fields.warehouse_id === undefined ? undefined : Number(fields.warehouse_id) || 0
  const direction = fields.op_type ? parseDirection(fields.op_type) : undefined
  const lines = listMaterialsWithCost(book, task)
  return maskPrices(context, {
    MaterialList: lines.map((line) => ({
      ...toMaterialReply(context, line, warehouseId),
      remain_quantity: Math.max(0, unusedQuantity(line)),
      ...(direction && { max_picking: maxMaterialQuantity(book, line, direction, warehouseId) }),
    })),
    RecordCount: lines.length,
  })
}

function moveMaterials(fields: RequestFields, { book }: Context) {
  const runningTask = getRunningTask(book, fields.task_id)
  const direction = parseDirection(fields.op_type)
  if (!Number(fields.employee_id))
    refuse(`请选择${direction === moveDirections.forward ? '领料人' : '退料人'}`)
  const lines = book.getOwned(runningTask.task, taskMaterial)
  const valueOf = parseLineValues(book, lines, fields.material_data, 'material_data')
  const { warehouse_id, employee_id, remark } = fields
  moveTaskGoods(
    book,
    runningTask,
    { role: 'material', direction, warehouse_id, employee_id, remark },
    lines.map((line) => ({
      line,
      quantity: valueOf(line.id, 'picking_quantity'),
      maxQuantity: maxMaterialQuantity(book, line, direction, Number(warehouse_id) || 0),
    })),
  )
}

/** Lists material movements of one task, or of all tasks. */
function listMaterialMoves(fields: RequestFields, { book }: Context) {
  const { task_id, task_type, op_type, warehouse_id, keyword, ...page } = fields
  const taskKinds = Number(task_type)
    ? [taskKindsByType[Number(task_type)] ?? refuse('没有这种任务')]
    : Object.values(taskKindsByType)
  const { rows, count } = book.list(taskMove, {
    where: {
      task_id: Number(task_id) || undefined,
      flow: taskKinds.flatMap(({ name }) => flowCodesFor('material', parseDirection(op_type), name)),
      warehouse_id: Number(warehouse_id) || undefined,
    },
    keyword,
    page,
  })
  return {
    PickingList: rows.map((record) => ({
      id: record.id,
      add_time: record.add_time,
      warehouse_name: record.warehouse_name,
      employee_name: record.employee_name,
      remark: record.remark,
      task_no: record.task_name,
      task_type: isForOwnWorkshop(record) ? workshopTypes.own : workshopTypes.outsourced,
      task_type_cn: isForOwnWorkshop(record) ? '生产任务' : '委外加工',
    })),
    RecordCount: count,
  }
}

/** Saves how much material was used and scrapped. Refuses to use more than there is at the task. */
function saveMaterialUse(fields: RequestFields, { book }: Context) {
  const runningTask = getRunningTask(book, fields.task_id)
  if (runningTask.kind !== task) refuse('该任务不支持用料登记')
  const materials = book.getOwned(runningTask.task, taskMaterial)
  const valueOf = parseLineValues(book, materials, fields.material_data, 'material_data')
  const lines = materials.flatMap((material) => {
    const { id: line_id, product_name, spec, unit } = material
    const used_quantity = valueOf(line_id, 'used_quantity')
    const waste_quantity = valueOf(line_id, 'waste_quantity')
    const usableQuantity = Math.max(0, unusedQuantity(material))
    if (used_quantity < 0 || waste_quantity < 0) refuse(`[${product_name}]数量不能小于0`)
    if (used_quantity > usableQuantity) refuse(`[${product_name}]本次用料不能大于可用料${usableQuantity}`)
    if (!used_quantity && !waste_quantity) return []
    return [{ line_id, product_name, spec, unit, used_quantity, waste_quantity }]
  })
  if (!lines.length) refuse('请填写本次用料或废料')
  book.save(materialUse, { task_id: runningTask.task.id, date: book.actor.now.slice(0, 10), lines })
}

/** Adds or changes a material of an outsourced task. */
function saveMaterial(fields: RequestFields, { book }: Context) {
  const { material_id } = fields
  const old = findMaterial(book, material_id)
  const { task } = getRunningTask(book, old?.task_id ?? fields.task_id)
  // The form sends the variant (`spec`) of the previous product if the user has picked another one.
  // An empty one is filled in from the new product, and undefined keeps the old one.
  const spec = old && Number(fields.product_id) === old.product_id ? undefined : ''
  const saved = book.save(taskMaterial, { ...fields, spec, task_id: task.id }, material_id)
  if (old) requireMovedGoodsUnchanged(old, saved)
  if (!(saved.quantity > 0)) refuse('所需数量不能小于等于0')
  return { id: saved.id }
}
const findMaterial = (book: Context['book'], id: string | undefined) =>
  Number(id) > 0 ? book.get(taskMaterial, id) : undefined

export const ProductionService = {
  /** With `op_type` and `warehouse_id`, each line contains the maximum quantity that can be moved. */
  get_task_material_list: actionWithRight('production_task.show', listMaterials),
  task_material_picking: actionWithRight('production_task.edit', moveMaterials),
  get_task_material_picking_list: actionWithRight('production_task.show', listMaterialMoves),
  get_task_material_picking_detail: viewAction(taskMove, 'picking_id', (record, context) => {
    const { add_time, employee_name, warehouse_name, remark } = record
    return maskPrices(context, {
      PickingInfo: { add_time, employee_name, warehouse_name, remark },
      DetailList: record.lines.map(withProductPicture(context)),
      action_list: allowedTaskRecordActions(context, taskMove, record),
    })
  }),
  task_material_picking_delete: actionWithRight('production_task.delete', ({ picking_id }, { book }) =>
    deleteTaskMove(book, picking_id),
  ),

  task_material_used: actionWithRight('production_task.edit', saveMaterialUse),
  get_task_material_used_list: actionWithRight(
    'production_task.show',
    ({ task_id, keyword, ...page }, context) => {
      const where = { task_id: Number(task_id) || undefined }
      const { rows, count } = context.book.list(materialUse, { where, keyword, page })
      return {
        UsedList: rows.map((record) => ({
          id: record.id,
          add_time: record.add_time,
          user_name: creatorName(context.company, record),
          task_no: record.task_name,
        })),
        RecordCount: count,
      }
    },
  ),
  get_task_material_used_detail: viewAction(materialUse, 'used_id', (record, context) => ({
    UsedInfo: { add_time: record.add_time, user_name: creatorName(context.company, record) },
    DetailList: record.lines,
    action_list: allowedTaskRecordActions(context, materialUse, record),
  })),
  task_material_used_delete: actionWithRight('production_task.delete', ({ used_id }, { book }) => {
    const { id, task_id } = book.get(materialUse, used_id)
    requireRunningTask(getTask(book, task_id).task, { allowVoid: true })
    book.remove(materialUse, id)
  }),

  get_task_material_info: actionWithRight('production_task.show', ({ material_id }, context) =>
    maskPrices(context, { MaterialInfo: context.book.get(taskMaterial, material_id) }),
  ),
  task_material_save: actionWithRight('production_task.edit', saveMaterial),
  task_material_delete: actionWithRight('production_task.edit', ({ material_id }, { book }) => {
    const line = book.get(taskMaterial, material_id)
    getRunningTask(book, line.task_id)
    requireMovedGoodsUnchanged(line)
    book.remove(taskMaterial, line.id)
  }),
} satisfies Actions
