import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type RequestFields, refuse } from '../../core'
import {
  type TaskMove,
  flowsOf,
  meaningOf,
  mostMaterial,
  moveGoods,
  taskMove,
  undoMove,
} from '../../records/making/moves'
import {
  findTask,
  outTask,
  refuseUnlessRunning,
  running,
  task,
  taskMaterial,
} from '../../records/making/tasks'
import { materialUse } from '../../records/making/work'
import { keepMoved, makerOf, partActions, shownMaterial, typedIn } from './planning'
import { pictured, readable } from './shownLines'

// The materials of running tasks: issued from a warehouse, returned, used or spoilt.

/** Production and outsourcing share these pages: they name the kind of a task by a code. */
const taskTypes = [task, outTask]
const typeOf = ({ flow }: TaskMove) =>
  flowsOf('material', meaningOf({ flow }).way, task.name).includes(flow) ? 1 : 2
const typeNames = ['', '生产任务', '委外加工']

const wayOf = (op_type: string | undefined) => (op_type === '2' ? 2 : 1)

function materials(fields: RequestFields, context: Context) {
  const { book } = context
  const { task: whole } = findTask(book, fields.task_id)
  const place = fields.warehouse_id === undefined ? undefined : Number(fields.warehouse_id) || 0
  const most = fields.op_type && mostMaterial(book, wayOf(fields.op_type), place)
  const left = mostMaterial(book, 2)
  const lines = book.getOwned(whole, taskMaterial)
  return readable(context, {
    MaterialList: lines.map((line) => ({
      ...shownMaterial(context, place)(line),
      remain_quantity: left(line),
      ...(most && { max_picking: most(line) }),
    })),
    RecordCount: lines.length,
  })
}

function pick(fields: RequestFields, { book }: Context) {
  const found = running(book, fields.task_id)
  const way = wayOf(fields.op_type)
  if (!Number(fields.employee_id)) refuse(`请选择${way === 1 ? '领料人' : '退料人'}`)
  const lines = book.getOwned(found.task, taskMaterial)
  const typed = typedIn(book, lines, fields.material_data, 'material_data')
  const most = mostMaterial(book, way, Number(fields.warehouse_id) || 0)
  const { warehouse_id, employee_id, remark } = fields
  moveGoods(
    book,
    found,
    { moved: 'material', way, warehouse_id, employee_id, remark },
    lines.map((line) => ({
      line,
      quantity: typed(line.id, 'picking_quantity'),
      most: most(line),
      price: line.purchase_price,
    })),
  )
}

/** One page of what was issued or returned: of a task, or of all. */
function pickings(fields: RequestFields, { book }: Context) {
  const { task_id, task_type, op_type, warehouse_id, keyword, ...page } = fields
  const of = Number(task_type) ? [taskTypes[Number(task_type) - 1] ?? refuse('没有这种任务')] : taskTypes
  const { rows, count } = book.list(taskMove, {
    where: {
      task_id: Number(task_id) || undefined,
      flow: of.flatMap(({ name }) => flowsOf('material', wayOf(op_type), name)),
      warehouse_id: Number(warehouse_id) || undefined,
    },
    keyword,
    page,
  })
  return {
    PickingList: rows.map((each) => ({
      id: each.id,
      add_time: each.add_time,
      warehouse_name: each.warehouse_name,
      employee_name: each.employee_name,
      remark: each.remark,
      task_no: each.task_name,
      task_type: typeOf(each),
      task_type_cn: typeNames[typeOf(each)]!,
    })),
    RecordCount: count,
  }
}

/** Books what was used and spoilt since. Nobody uses more than lies there. */
function use(fields: RequestFields, { book }: Context) {
  const found = running(book, fields.task_id)
  if (found.kind !== task) refuse('该任务不支持用料登记')
  const planned = book.getOwned(found.task, taskMaterial)
  const typed = typedIn(book, planned, fields.material_data, 'material_data')
  const most = mostMaterial(book, 2)
  const lines = planned.flatMap((line) => {
    const { id: line_id, product_name, spec, unit } = line
    const [used_quantity, waste_quantity] = [
      typed(line_id, 'used_quantity'),
      typed(line_id, 'waste_quantity'),
    ]
    if (used_quantity < 0 || waste_quantity < 0) refuse(`[${product_name}]数量不能小于0`)
    if (used_quantity > most(line)) refuse(`[${product_name}]本次用料不能大于可用料${most(line)}`)
    if (!used_quantity && !waste_quantity) return []
    return [{ line_id, product_name, spec, unit, used_quantity, waste_quantity }]
  })
  if (!lines.length) refuse('请填写本次用料或废料')
  book.save(materialUse, { task_id: found.task.id, date: book.actor.now.slice(0, 10), lines })
}

/** Changes a line of what a supplier gets. What has moved of it stays the same goods. */
function saveLine(fields: RequestFields, { book }: Context) {
  const { material_id } = fields
  const old = lineOf(book, material_id)
  const { task: whole } = running(book, old?.task_id ?? fields.task_id)
  // A page that has picked another product still shows the variant of the one before.
  const spec = old && Number(fields.product_id) === old.product_id ? undefined : ''
  const saved = book.save(taskMaterial, { ...fields, spec, task_id: whole.id }, material_id)
  if (old) keepMoved(old, saved)
  if (!(saved.quantity > 0)) refuse('所需数量不能小于等于0')
  return { id: saved.id }
}
const lineOf = (book: Context['book'], id: string | undefined) =>
  Number(id) > 0 ? book.get(taskMaterial, id) : undefined

export const ProductionService = {
  /** With a warehouse and a way it tells of each line how much may move now. */
  get_task_material_list: actionWithRight('production_task.show', materials),
  task_material_picking: actionWithRight('production_task.edit', pick),
  get_task_material_picking_list: actionWithRight('production_task.show', pickings),
  get_task_material_picking_detail: viewAction(taskMove, 'picking_id', (record, context) => {
    const { add_time, employee_name, warehouse_name, remark } = record
    return readable(context, {
      PickingInfo: { add_time, employee_name, warehouse_name, remark },
      DetailList: record.lines.map(pictured(context)),
      action_list: partActions(context, taskMove, record),
    })
  }),
  task_material_picking_delete: actionWithRight('production_task.delete', ({ picking_id }, { book }) =>
    undoMove(book, picking_id),
  ),

  task_material_used: actionWithRight('production_task.edit', use),
  get_task_material_used_list: actionWithRight(
    'production_task.show',
    ({ task_id, keyword, ...page }, context) => {
      const where = { task_id: Number(task_id) || undefined }
      const { rows, count } = context.book.list(materialUse, { where, keyword, page })
      const user_name = makerOf(context)
      return {
        UsedList: rows.map((each) => ({
          id: each.id,
          add_time: each.add_time,
          user_name: user_name(each),
          task_no: each.task_name,
        })),
        RecordCount: count,
      }
    },
  ),
  get_task_material_used_detail: viewAction(materialUse, 'used_id', (record, context) => ({
    UsedInfo: { add_time: record.add_time, user_name: makerOf(context)(record) },
    DetailList: record.lines,
    action_list: partActions(context, materialUse, record),
  })),
  task_material_used_delete: actionWithRight('production_task.delete', ({ used_id }, { book }) => {
    const { id, task_id } = book.get(materialUse, used_id)
    refuseUnlessRunning(findTask(book, task_id).task, { removes: true })
    book.remove(materialUse, id)
  }),

  get_task_material_info: actionWithRight('production_task.show', ({ material_id }, context) =>
    readable(context, { MaterialInfo: context.book.get(taskMaterial, material_id) }),
  ),
  task_material_save: actionWithRight('production_task.edit', saveLine),
  task_material_delete: actionWithRight('production_task.edit', ({ material_id }, { book }) => {
    const line = book.get(taskMaterial, material_id)
    running(book, line.task_id)
    keepMoved(line)
    book.remove(taskMaterial, line.id)
  }),
} satisfies Actions
