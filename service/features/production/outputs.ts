import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type RequestFields, price, quantity, refuse } from '../../core'
import { measured } from '../../records/goods/goodsLines'
import { product } from '../../records/goods/products'
import { taskCost, eachOf } from '../../records/making/costs'
import { type Moved, flowsOf, mostProduct, moveGoods, taskMove, undoMove } from '../../records/making/moves'
import { type Task, running, task, taskProcess } from '../../records/making/tasks'
import { type Acceptance, acceptance, checked } from '../../records/making/work'
import { partActions, removeCheck, sumOf } from './planning'
import { readable } from './shownLines'

// What comes of a task of the own workshop: it is checked, and its products go into stock.

function check(fields: RequestFields, { book }: Context) {
  const old = Number(fields.acceptance_id) > 0 ? book.get(acceptance, fields.acceptance_id) : undefined
  const { task: whole } = running(book, old?.task_id ?? fields.task_id)
  const isProcess = Number(fields.acceptance_type) === checked.process
  const process = isProcess ? book.find(taskProcess, fields.process_id) : undefined
  if (isProcess && process?.task_id !== whole.id) refuse('请选择验收工序')
  const { product_name } = book.get(task, whole.id)
  const saved = book.save(
    acceptance,
    {
      ...fields,
      task_id: whole.id,
      acceptance_type: isProcess ? checked.process : checked.product,
      line_id: isProcess ? 0 : whole.id,
      product_name,
      process_id: process?.id ?? 0,
      process_name: process?.process_name ?? '',
    },
    old?.id,
  )
  const counted = [saved.qualified_quantity, saved.unqualified_quantity, saved.waste_quantity]
  if (counted.some((each) => each < 0)) refuse('验收数量不能小于0')
  if (!counted.some(Boolean)) refuse('验收总数量不能为0')
  if (!saved.acceptance_date) refuse('请选择验收日期')
  if (!saved.employee_id) refuse('请选择验收人员')
  return { id: saved.id }
}

const shownCheck = (context: Context) => (each: Acceptance) => ({
  ...each,
  action_list: partActions(context, acceptance, each),
})

/** Goods that no plan names. */
function byproduct(book: Context['book'], id: string | undefined, unit: string) {
  const {
    id: product_id,
    product_name,
    product_type,
    spec,
  } = Number(id) ? book.get(product, id) : refuse('请选择入库副产品')
  const goods = { product_id, product_name, product_type, spec, unit, quantity: 0, ratio: 0, measured: '' }
  return { ...measured(book, [goods])[0]!, id: 0 }
}

/** The price of a product where nobody names one: what its task has cost, and on the way back what it came in at. */
function usualPrice(book: Context['book'], made: Task & { quantity: number }, way: 1 | 2): number {
  if (way === 1) return eachOf(taskCost(book, made, { atLeastPlanned: true }).total, [made])
  const where = { task_id: made.id, flow: flowsOf('product', 1, task.name) }
  return book.all(taskMove, { where, order: '-id', limit: 1 })[0]?.lines[0]?.price ?? 0
}

/** Products that go into stock or come back out, or what came out beside them. */
function store(moved: Moved, fields: RequestFields, { book }: Context) {
  const found = running(book, fields.task_id)
  const way = moved === 'product' && fields.op_type === '2' ? 2 : 1
  const { warehouse_id, employee_id, remark, product_id, unit = '' } = fields
  const made = book.get(task, found.task.id)
  const line = moved === 'product' ? made : byproduct(book, product_id, unit)
  const usual = moved === 'product' ? usualPrice(book, made, way) : 0
  moveGoods(book, found, { moved, way, warehouse_id, employee_id, remark }, [
    {
      line,
      quantity: quantity.parse(fields.quantity ?? '', '数量'),
      most: moved === 'product' ? mostProduct(way)(made) : undefined,
      price: price.parse(fields.unit_price ?? '', '单价') || usual,
    },
  ])
}

function stored(moved: Moved, { task_id, op_type, ...page }: RequestFields, context: Context) {
  const { rows, count } = context.book.list(taskMove, {
    where: { task_id, flow: flowsOf(moved, op_type === '2' ? 2 : 1) },
    page,
  })
  return readable(context, {
    InboundList: rows.map(({ id, add_time, warehouse_name, employee_name, remark, lines }) => ({
      id,
      add_time,
      warehouse_name,
      employee_name,
      remark,
      product_name: lines[0]?.product_name ?? '',
      quantity: sumOf(lines, (line) => line.quantity),
      unit_price: lines[0]?.price ?? 0,
    })),
    RecordCount: count,
  })
}

export const ProductionService = {
  task_acceptance_save: actionWithRight('production_task.edit', check),
  get_task_acceptance_list: actionWithRight('production_task.show', ({ task_id, ...page }, { book }) => {
    const { rows, count } = book.list(acceptance, { where: { task_id }, page })
    return { AcceptanceList: rows, RecordCount: count }
  }),
  get_task_acceptance_info: viewAction(acceptance, 'acceptance_id', (found, context) => ({
    AcceptanceInfo: shownCheck(context)(found),
  })),
  task_acceptance_delete: actionWithRight('production_task.delete', ({ acceptance_id }, context) =>
    removeCheck(acceptance_id, context),
  ),

  task_inbound: actionWithRight('production_task.edit', (fields, context) =>
    store('product', fields, context),
  ),
  get_task_inbound_list: actionWithRight('production_task.show', (fields, context) =>
    stored('product', fields, context),
  ),
  task_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    undoMove(book, inbound_id),
  ),

  task_byproduct_inbound: actionWithRight('production_task.edit', (fields, context) =>
    store('byproduct', fields, context),
  ),
  get_task_byproduct_inbound_list: actionWithRight('production_task.show', (fields, context) =>
    stored('byproduct', fields, context),
  ),
  task_byproduct_inbound_delete: actionWithRight('production_task.delete', ({ inbound_id }, { book }) =>
    undoMove(book, inbound_id),
  ),
} satisfies Actions
