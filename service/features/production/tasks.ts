import { moveDirections } from '../../../src/shared/production'
import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  addOrEditRight,
  viewAction,
} from '../../actions'
import { type RequestFields, parseList, refuse, formatAmount } from '../../core'
import { calculateTaskCost } from '../../records/costs/taskCosts'
import { flowCodesFor, taskMove } from '../../records/production/taskMoves'
import {
  type WorkshopTask,
  taskStateFilter,
  task,
  taskMaterial,
  taskProcess,
} from '../../records/production/tasks'
import { acceptance } from '../../records/production/workReports'
import {
  allowedTaskActions,
  taskEndActions,
  toTaskReply,
  materialStepProgress,
  taskProcedureReplies,
  saveTask,
  toMaterialReply,
  toStageProgress,
  completionProgress,
  taskApprovalTrail,
} from './taskBasics'
import { withProductPicture, maskPrices } from './lineReplies'

// Tasks of the company's own workshop.

/** Parses the procedures of a plan. The form sends their employees as two comma-separated lists. */
const parseProcedures = (process_data: string | undefined) =>
  parseList(process_data ?? '', 'process_data').map(
    ({ employee_ids = '', employee_names = '', ...procedure }) => {
      const names = String(employee_names).split(',')
      const ids = String(employee_ids).split(',').filter(Boolean)
      return {
        ...procedure,
        employee_list: ids.map((employee_id, index) => ({ employee_id, employee_name: names[index] ?? '' })),
      }
    },
  )

function saveWorkshopTask(fields: RequestFields, context: Context) {
  const { book } = context
  const savedTask = saveTask(task, fields, context)
  const materials = parseList(fields.material_data ?? '', 'material_data')
  const procedures = parseProcedures(fields.process_data)
  if (!materials.length) refuse('请选择物料信息')
  if (!procedures.length) refuse('请选择工序信息')
  book.replaceOwned(savedTask, taskMaterial, materials)
  book.replaceOwned(savedTask, taskProcess, procedures)
  return { id: savedTask.id }
}

/** Returns the progress of each stage of a task, see `toStageProgress`. */
function taskSteps(context: Context, workshopTask: WorkshopTask) {
  const { book } = context
  const procedures = book.getOwned(workshopTask, taskProcess)
  const materials = book.getOwned(workshopTask, taskMaterial)
  const hasStarted = procedures.some(
    (procedure) => procedure.is_ended || procedure.qualified_quantity || procedure.waste_quantity,
  )
  const endedCount = procedures.filter(({ is_ended }) => is_ended).length
  const { quantity: planned, qualified_quantity, stock_in_quantity } = workshopTask
  return {
    // 0.5: work has begun, but no procedure has ended.
    process_step: hasStarted ? toStageProgress(endedCount || 0.5, procedures.length) : 0,
    material_step: materialStepProgress(materials),
    acceptance_step: toStageProgress(qualified_quantity, planned),
    inbound_step: toStageProgress(stock_in_quantity, planned),
    complete_step: completionProgress(workshopTask),
  }
}

export const ProductionService = {
  get_task_list: actionWithRight('production_task.show', (fields, context) => {
    const { status, start_time: from, end_time: to, keyword, ...page } = fields
    const where = { ...taskStateFilter(status), add_time: { from, to } }
    const { rows, count } = context.book.list(task, { where, keyword, page })
    return {
      TaskList: rows.map((row) => toTaskReply(row, '意向订单')).map(withProductPicture(context)),
      RecordCount: count,
    }
  }),

  /** A task with its plan and its approval. */
  get_task_info2: viewAction(task, 'task_id', (record, context) =>
    maskPrices(context, {
      TaskInfo: {
        ...withProductPicture(context)(toTaskReply(record)),
        material_list: context.book
          .getOwned(record, taskMaterial)
          .map((material) => toMaterialReply(context, material)),
        process_list: taskProcedureReplies(context, record),
        ...taskApprovalTrail(context, task, record),
        action_list: allowedTaskActions(context, task, record),
      },
    }),
  ),

  /** A task with its progress. */
  get_task_info: viewAction(task, 'task_id', (record, context) => {
    const { book } = context
    const { id: task_id } = record
    return maskPrices(context, {
      TaskInfo: {
        ...withProductPicture(context)(toTaskReply(record)),
        amout: formatAmount(calculateTaskCost(book, record).total),
        material_count: book.getOwned(record, taskMaterial).length,
        process_count: book.getOwned(record, taskProcess).length,
        acceptance_count: book.totals(acceptance, { where: { task_id } }).count,
        inbound_count: book.totals(taskMove, {
          where: { task_id, flow: flowCodesFor('product', moveDirections.forward) },
        }).count,
        attach_count: record.attach_list.length,
        step_list: taskSteps(context, record),
        action_list: allowedTaskActions(context, task, record),
      },
    })
  }),

  get_task_attach: viewAction(task, 'task_id', ({ attach_list }) => ({ attach_list })),

  task_save: actionWithRight(addOrEditRight('production_task', 'task_id'), saveWorkshopTask),
  ...approvalActions(task, 'task_id', { audit: 'task_audit' }),
  ...taskEndActions(task, { complete: 'task_complete', cancel: 'task_cancel', remove: 'task_delete' }),
} satisfies Actions
