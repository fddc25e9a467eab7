import { chargingTypes } from '../../../src/shared/wages'
import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type Book, type RequestFields, parseList, refuse } from '../../core'
import { toProcedureReply } from '../../records/production/boms'
import { procedureCost } from '../../records/costs/taskCosts'
import {
  type WorkshopTask,
  type TaskProcess,
  getTask,
  requireRunningTask,
  taskState,
  taskStates,
  task,
  taskProcess,
} from '../../records/production/tasks'
import {
  type Work,
  execution,
  procedureStates,
  createProcedureStateGetter,
  work,
  listExecutionWork,
} from '../../records/production/workReports'
import { allowedTaskRecordActions, sumBy } from './taskBasics'

// Procedures of running tasks, and the reports of work on them.

const stateNames = ['', '待加工', '加工中', '已完工']

/** Returns a function that adds its state and progress to a procedure of the task. */
function toProcedureWithProgress({ book }: Context, parent: WorkshopTask) {
  const stateOf = createProcedureStateGetter(parent, book.getOwned(parent, taskProcess))
  const hasStarted = taskState(parent) >= taskStates.running
  return (procedure: TaskProcess) => {
    const status = hasStarted ? stateOf(procedure) : procedureStates.waiting
    return {
      ...toProcedureReply(procedure),
      status,
      status_cn: stateNames[status]!,
      task_status: taskState(parent),
      amount: Math.round(procedureCost(procedure) * 1e8) / 1e8,
      quantity: parent.quantity,
      remain_quantity: Math.max(0, Math.round((parent.quantity - procedure.qualified_quantity) * 1e6) / 1e6),
    }
  }
}

/** Returns a procedure with its task and its state. Refuses the request unless the task is running. */
function getRunningProcedure({ task_id, task_process_id }: RequestFields, { book }: Context) {
  const process = book.get(taskProcess, task_process_id)
  if (task_id && Number(task_id) !== process.task_id) refuse('该任务没有这道工序')
  const parent = book.get(task, process.task_id)
  requireRunningTask(parent)
  const state = createProcedureStateGetter(parent, book.getOwned(parent, taskProcess))(process)
  return { process, parent, state }
}

const notReadyMessage = '请先完成前面的工序'

/** Saves a report of work on a procedure (an execution), and the work of each employee in it. */
function saveWorkReport(fields: RequestFields, context: Context) {
  const { book } = context
  const { process: procedure, parent, state } = getRunningProcedure(fields, context)
  if (state === procedureStates.ended) refuse('该工序已结束')
  if (state === procedureStates.waiting) refuse(notReadyMessage)
  const { employee_id: inspectorId, start_time, end_time, remark } = fields
  if (!Number(inspectorId)) refuse('请选择检查人员')
  const commonFields = {
    task_id: parent.id,
    process_id: procedure.id,
    process_name: procedure.process_name,
    date: book.actor.now.slice(0, 10),
  }
  const { id: execution_id } = book.save(execution, {
    ...commonFields,
    employee_id: inspectorId,
    start_time,
    end_time,
    remark,
  })

  const { charging_type, wage } = procedure
  const savedWork = parseList(fields.process_employee_data ?? '', 'process_employee_data').flatMap((row) => {
    const { employee_id, qualified_quantity, waste_quantity } = row
    const work_hour = charging_type === chargingTypes.time ? (row.work_hour ?? '') : ''
    const hasWorked = [work_hour, qualified_quantity, waste_quantity].some(Number)
    if (!hasWorked) return []
    return book.save(work, {
      ...commonFields,
      execution_id,
      product_name: parent.product_name,
      employee_id,
      qualified_quantity,
      waste_quantity,
      work_hour,
      charging_type,
      wage,
    })
  })
  const invalid = savedWork.find(
    (item) => item.qualified_quantity < 0 || item.waste_quantity < 0 || item.work_hour < 0,
  )
  if (invalid) refuse(`[${invalid.employee_name}]数量不能小于0`)
  if (!savedWork.some((item) => item.qualified_quantity + item.waste_quantity)) refuse('请填写合格数或报废数')
  return { id: execution_id }
}

/**
 * Returns all work of an execution, and the part of it that the user can see. Refuses the request if the user can't see any.
 */
function listReportedWork(book: Book, executionId: number) {
  const allWork = listExecutionWork(book, executionId)
  const visibleWork = allWork.filter((item) => book.find(work, item.id))
  if (allWork.length && !visibleWork.length) refuse('数据不存在或已被删除')
  return { allWork, visibleWork }
}

/** Sums up the work of several employees. */
const sumWork = (work: Work[]) => ({
  qualified_quantity: sumBy(work, (item) => item.qualified_quantity),
  waste_quantity: sumBy(work, (item) => item.waste_quantity),
  work_hour: sumBy(work, (item) => item.work_hour),
})

export const ProductionService = {
  get_task_process_list: actionWithRight('production_task.show', ({ task_id }, context) => {
    const parent = context.book.get(task, task_id)
    const procedures = context.book.getOwned(parent, taskProcess)
    const ProcessList = procedures
      .toSorted((one, other) => one.execution_order - other.execution_order)
      .map(toProcedureWithProgress(context, parent))
    return { ProcessList, RecordCount: procedures.length }
  }),

  get_process_to_execution_info: actionWithRight('production_task.show', ({ task_process_id }, context) => {
    const procedure = context.book.get(taskProcess, task_process_id)
    const parent = context.book.get(task, procedure.task_id)
    return { ProcessInfo: toProcedureWithProgress(context, parent)(procedure) }
  }),

  task_process_execution: actionWithRight('production_task.edit', saveWorkReport),

  /** Ends a procedure or reopens it, by the `status` from `procedureStates`. */
  process_execution_status_update: actionWithRight('production_task.edit', (fields, context) => {
    const { process, state } = getRunningProcedure(fields, context)
    const isEnding = fields.status === String(procedureStates.ended)
    if (isEnding && state === procedureStates.waiting) refuse(notReadyMessage)
    const completion_date = isEnding ? context.today : ''
    // Everybody who works on the task can do this, also if only its creator can change the plan.
    context.book.patch(taskProcess, process.id, { is_ended: isEnding ? 1 : 0, completion_date })
  }),

  get_process_execution_list: actionWithRight('production_task.show', (fields, { book }) => {
    const { task_process_id: process_id, ...page } = fields
    const { task_id } = book.get(taskProcess, process_id)
    const ofProcedure = { task_id, process_id }
    // An execution is only listed if the user can see the work of an employee in it.
    const visibleIds = book.isRestricted
      ? book.selectFields(work, { where: ofProcedure }, 'execution_id').map((item) => item.execution_id)
      : undefined
    const { rows, count } = book.list(execution, { where: { ...ofProcedure, id: visibleIds }, page })
    return {
      ExecutionList: rows.map((row) => ({ ...row, ...sumWork(listExecutionWork(book, row.id)) })),
      RecordCount: count,
    }
  }),

  get_process_execution_info: viewAction(execution, 'execution_id', (record, context) => {
    const { book } = context
    const parent = book.get(task, record.task_id)
    const process = toProcedureWithProgress(context, parent)(book.get(taskProcess, record.process_id))
    const { allWork, visibleWork } = listReportedWork(book, record.id)
    const { work_hour: total_work_hour, ...sums } = sumWork(allWork)
    const can = allowedTaskRecordActions(context, execution, record)
    const isOnWageSheet = allWork.some((item) => !item.unpaid)
    const hasHiddenWork = visibleWork.length < allWork.length
    return {
      ProcessInfo: {
        ...record,
        ...sums,
        total_work_hour,
        charging_type: process.charging_type,
        charging_type_cn: process.charging_type_cn,
        remain_quantity: process.remain_quantity,
        employee_list: visibleWork,
        action_list: { ...can, delete: isOnWageSheet || hasHiddenWork ? '0' : can.delete },
      },
    }
  }),

  task_process_execution_delete: actionWithRight('production_task.delete', ({ execution_id }, { book }) => {
    const record = book.get(execution, execution_id)
    requireRunningTask(getTask(book, record.task_id).task, { allowVoid: true })
    const { allWork, visibleWork } = listReportedWork(book, record.id)
    if (visibleWork.length < allWork.length) refuse('该执行记录含有您无权查看的员工,不能删除')
    for (const { id } of allWork) book.withHiddenRecords.remove(work, id)
    book.remove(execution, record.id)
    // A procedure without any reported work isn't finished.
    const isReported = book
      .getOwned({ id: record.task_id }, execution)
      .some(({ process_id }) => process_id === record.process_id)
    if (!isReported) book.patch(taskProcess, record.process_id, { is_ended: 0, completion_date: '' })
  }),
} satisfies Actions
