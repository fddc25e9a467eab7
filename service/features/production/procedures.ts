import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import { type Book, type RequestFields, parseList, refuse } from '../../core'
import { charging, shownProcedure } from '../../records/making/boms'
import { workCost } from '../../records/making/costs'
import {
  type MadeTask,
  type TaskProcess,
  findTask,
  refuseUnlessRunning,
  stateOf,
  taskStates,
  task,
  taskProcess,
} from '../../records/making/tasks'
import { type Work, execution, processStates, progressOf, work, workOf } from '../../records/making/work'
import { partActions, sumOf } from './planning'

// The procedures of running tasks, and the work that is reported on them.

const stateNames = ['', '待加工', '加工中', '已完工']

/** A procedure with how far it has come. */
function progress({ book }: Context, whole: MadeTask) {
  const stands = progressOf(whole, book.getOwned(whole, taskProcess))
  return (each: TaskProcess) => {
    const status = stateOf(whole) < taskStates.running ? processStates.waits : stands(each)
    return {
      ...shownProcedure(each),
      status,
      status_cn: stateNames[status]!,
      task_status: stateOf(whole),
      amount: Math.round(workCost(each) * 1e8) / 1e8,
      quantity: whole.quantity,
      remain_quantity: Math.max(0, Math.round((whole.quantity - each.qualified_quantity) * 1e6) / 1e6),
    }
  }
}

/** A procedure that may be worked on, with its task. */
function workable({ task_id, task_process_id }: RequestFields, { book }: Context) {
  const process = book.get(taskProcess, task_process_id)
  if (task_id && Number(task_id) !== process.task_id) refuse('该任务没有这道工序')
  const whole = book.get(task, process.task_id)
  refuseUnlessRunning(whole)
  const state = progressOf(whole, book.getOwned(whole, taskProcess))(process)
  return { process, whole, state }
}

const early = '请先完成前面的工序'

function report(fields: RequestFields, context: Context) {
  const { book } = context
  const { process, whole, state } = workable(fields, context)
  if (state !== processStates.runs) refuse(state === processStates.ended ? '该工序已结束' : early)
  if (!Number(fields.employee_id)) refuse('请选择检查人员')
  const { employee_id, start_time, end_time, remark } = fields
  const of = {
    task_id: whole.id,
    process_id: process.id,
    process_name: process.process_name,
    date: book.actor.now.slice(0, 10),
  }
  const { id: execution_id } = book.save(execution, { ...of, employee_id, start_time, end_time, remark })
  const { charging_type, wage } = process
  const reported = parseList(fields.process_employee_data ?? '', 'process_employee_data').flatMap((each) => {
    const hours = charging_type === charging.time ? each.work_hour : ''
    const { employee_id, qualified_quantity, waste_quantity } = each
    if (![hours, qualified_quantity, waste_quantity].some(Number)) return []
    const done = { employee_id, qualified_quantity, waste_quantity, work_hour: hours ?? '' }
    const { product_name } = whole
    return book.save(work, { ...of, ...done, execution_id, product_name, charging_type, wage })
  })
  const wrong = reported.find(
    (each) => each.qualified_quantity < 0 || each.waste_quantity < 0 || each.work_hour < 0,
  )
  if (wrong) refuse(`[${wrong.employee_name}]数量不能小于0`)
  if (!reported.some((each) => each.qualified_quantity + each.waste_quantity)) refuse('请填写合格数或报废数')
  return { id: execution_id }
}

/** All that was done in a report, and what of that its reader may see: one of others alone is none of his. */
function doneIn(book: Book, report: number) {
  const done = workOf(book, report)
  const seen = done.filter((each) => book.find(work, each.id))
  if (done.length && !seen.length) refuse('数据不存在或已被删除')
  return { done, seen }
}

/** What several people have done, together. */
const together = (all: Work[]) => ({
  qualified_quantity: sumOf(all, (each) => each.qualified_quantity),
  waste_quantity: sumOf(all, (each) => each.waste_quantity),
  work_hour: sumOf(all, (each) => each.work_hour),
})

export const ProductionService = {
  get_task_process_list: actionWithRight('production_task.show', ({ task_id }, context) => {
    const whole = context.book.get(task, task_id)
    const all = context.book.getOwned(whole, taskProcess)
    const ProcessList = all
      .toSorted((one, other) => one.execution_order - other.execution_order)
      .map(progress(context, whole))
    return { ProcessList, RecordCount: all.length }
  }),

  get_process_to_execution_info: actionWithRight('production_task.show', ({ task_process_id }, context) => {
    const found = context.book.get(taskProcess, task_process_id)
    const whole = context.book.get(task, found.task_id)
    return { ProcessInfo: progress(context, whole)(found) }
  }),

  task_process_execution: actionWithRight('production_task.edit', report),

  /** Ends a procedure (`status` 3), or has it worked on again (2). */
  process_execution_status_update: actionWithRight('production_task.edit', (fields, context) => {
    const { process, state } = workable(fields, context)
    const ends = fields.status === '3'
    if (ends && state === processStates.waits) refuse(early)
    const completion_date = ends ? context.today : ''
    // Whoever works in the task does so, also where a plan is its maker's alone to change.
    context.book.patch(taskProcess, process.id, { is_ended: ends ? 1 : 0, completion_date })
  }),

  get_process_execution_list: actionWithRight('production_task.show', (fields, { book }) => {
    const { task_process_id: process_id, ...page } = fields
    const { task_id } = book.get(taskProcess, process_id)
    const where = { task_id, process_id }
    const id = book.isRestricted
      ? book.selectFields(work, { where }, 'execution_id').map((each) => each.execution_id)
      : undefined
    const { rows, count } = book.list(execution, { where: { ...where, id }, page })
    return {
      ExecutionList: rows.map((each) => ({ ...each, ...together(workOf(book, each.id)) })),
      RecordCount: count,
    }
  }),

  get_process_execution_info: viewAction(execution, 'execution_id', (record, context) => {
    const { book } = context
    const whole = book.get(task, record.task_id)
    const process = progress(context, whole)(book.get(taskProcess, record.process_id))
    const { done, seen } = doneIn(book, record.id)
    const { work_hour: total_work_hour, ...sums } = together(done)
    const can = partActions(context, execution, record)
    const isPaid = done.some((each) => each.sheet_no)
    return {
      ProcessInfo: {
        ...record,
        ...sums,
        total_work_hour,
        charging_type: process.charging_type,
        charging_type_cn: process.charging_type_cn,
        remain_quantity: process.remain_quantity,
        employee_list: seen,
        action_list: { ...can, delete: isPaid || seen.length < done.length ? '0' : can.delete },
      },
    }
  }),

  task_process_execution_delete: actionWithRight('production_task.delete', ({ execution_id }, { book }) => {
    const record = book.get(execution, execution_id)
    refuseUnlessRunning(findTask(book, record.task_id).task, { removes: true })
    const { done, seen } = doneIn(book, record.id)
    if (seen.length < done.length) refuse('该执行记录含有您无权查看的员工,不能删除')
    for (const { id } of done) book.unrestricted.remove(work, id)
    book.remove(execution, record.id)
  }),
} satisfies Actions
