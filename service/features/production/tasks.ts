import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  addOrEditRight,
  viewAction,
} from '../../actions'
import { type RequestFields, parseList, refuse, formatAmount } from '../../core'
import { taskCost } from '../../records/making/costs'
import { flowsOf, taskMove } from '../../records/making/moves'
import {
  type MadeTask,
  inState,
  stateOf,
  taskStates,
  task,
  taskMaterial,
  taskProcess,
} from '../../records/making/tasks'
import { acceptance } from '../../records/making/work'
import {
  actionsOf,
  endings,
  head,
  issuedStep,
  proceduresOf,
  saveTask,
  shownMaterial,
  stage,
  trailOf,
} from './planning'
import { pictured, readable } from './shownLines'

// Tasks of the own workshop: their plan, and how far they have come.

/** A plan's procedures, each with its people as joined lists. */
const procedures = (process_data: string | undefined) =>
  parseList(process_data ?? '', 'process_data').map(({ employee_ids = '', employee_names = '', ...each }) => {
    const names = String(employee_names).split(',')
    const ids = String(employee_ids).split(',').filter(Boolean)
    return {
      ...each,
      employee_list: ids.map((employee_id, index) => ({ employee_id, employee_name: names[index] ?? '' })),
    }
  })

function save(fields: RequestFields, context: Context) {
  const { book } = context
  const saved = saveTask(task, fields, context)
  const [materials, steps] = [
    parseList(fields.material_data ?? '', 'material_data'),
    procedures(fields.process_data),
  ]
  if (!materials.length) refuse('请选择物料信息')
  if (!steps.length) refuse('请选择工序信息')
  book.setOwned(saved, taskMaterial, materials)
  book.setOwned(saved, taskProcess, steps)
  return { id: saved.id }
}

/** How far it has come, stage by stage. */
function steps(context: Context, each: MadeTask) {
  const { book } = context
  const [work, materials] = [book.getOwned(each, taskProcess), book.getOwned(each, taskMaterial)]
  const begun = work.filter((one) => one.is_ended || one.qualified_quantity || one.waste_quantity)
  const ended = work.filter(({ is_ended }) => is_ended)
  const state = stateOf(each)
  return {
    process_step: begun.length && stage(ended.length || 0.5, work.length),
    material_step: issuedStep(materials),
    acceptance_step: stage(each.qualified_quantity, each.quantity),
    inbound_step: stage(each.stock_in_quantity, each.quantity),
    complete_step: state === taskStates.completed ? 1 : state === taskStates.void ? 5 : 0,
  }
}

export const ProductionService = {
  get_task_list: actionWithRight('production_task.show', (fields, context) => {
    const { status, start_time: from, end_time: to, keyword, ...page } = fields
    const where = { ...inState(status), add_time: { from, to } }
    const { rows, count } = context.book.list(task, { where, keyword, page })
    return { TaskList: rows.map((each) => head(each, '意向订单')).map(pictured(context)), RecordCount: count }
  }),

  /** A task as it is planned, with its approval. */
  get_task_info2: viewAction(task, 'task_id', (found, context) =>
    readable(context, {
      TaskInfo: {
        ...pictured(context)(head(found)),
        material_list: context.book.getOwned(found, taskMaterial).map(shownMaterial(context)),
        process_list: proceduresOf(context, found),
        ...trailOf(context, task, found),
        action_list: actionsOf(context, task, found),
      },
    }),
  ),

  /** A task as it runs. */
  get_task_info: viewAction(task, 'task_id', (found, context) => {
    const { book } = context
    const { id: task_id } = found
    return readable(context, {
      TaskInfo: {
        ...pictured(context)(head(found)),
        amout: formatAmount(taskCost(book, found).total),
        material_count: book.getOwned(found, taskMaterial).length,
        process_count: book.getOwned(found, taskProcess).length,
        acceptance_count: book.totals(acceptance, { where: { task_id } }).count,
        inbound_count: book.totals(taskMove, { where: { task_id, flow: flowsOf('product', 1) } }).count,
        attach_count: found.attach_list.length,
        step_list: steps(context, found),
        action_list: actionsOf(context, task, found),
      },
    })
  }),

  get_task_attach: viewAction(task, 'task_id', ({ attach_list }) => ({ attach_list })),

  task_save: actionWithRight(addOrEditRight('production_task', 'task_id'), save),
  ...approvalActions(task, 'task_id', { audit: 'task_audit' }),
  ...endings(task, { complete: 'task_complete', cancel: 'task_cancel', remove: 'task_delete' }),
} satisfies Actions
