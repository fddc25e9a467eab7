import { isPicture } from '../../../src/shared/attachments'
import { auditStatuses } from '../../../src/shared/approvals'
import { moveDirections, stageProgress } from '../../../src/shared/production'
import { warehouseStatuses } from '../../../src/shared/stock'
import { type Action, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  type StoredRecord,
  allowedActions,
  attachments,
  parseList,
  logOperation,
  quantity,
  refuse,
  approvalTrail,
} from '../../core'
import { warehouse } from '../../records/goods/products'
import { isKeptInStock } from '../../records/goods/stockLedger'
import { sortProcedures, toProcedureReply } from '../../records/production/boms'
import {
  flowCodesFor,
  maxMaterialQuantity,
  stockInLineUnit,
  taskMove,
} from '../../records/production/taskMoves'
import {
  type WorkshopTask,
  type Task,
  type TaskKind,
  type TaskMaterial,
  getTask,
  outTask,
  quickTask,
  requireRunningTask,
  taskState,
  taskStates,
  task,
  taskMaterial,
  taskProcess,
} from '../../records/production/tasks'
import { acceptance } from '../../records/production/workReports'
import { withProductPicture } from './lineReplies'

// What the three kinds of task share: saving, replies, completing and deleting.

const numberPrefixes = { [task.name]: 'SC', [outTask.name]: 'WW', [quickTask.name]: 'KS' }

const stateNames = ['', '', '待审核', '加工中', '已完工', '已作废']

/**
 * Returns a task with its state for a reply: `status` is a code of `taskStates`, `status_cn` its text. `draftName` is the
 * text for drafts.
 */
export const toTaskReply = <T extends Task>(task: T, draftName = '草稿') => {
  const status = taskState(task)
  const status_cn = task.audit_status === auditStatuses.rejected ? '已驳回' : stateNames[status] || draftName
  return { ...task, status, status_cn }
}

/** Forms send only the pictures of a task. Its other attachments are kept. */
function mergeAttachments(oldTask: Task | undefined, fields: RequestFields) {
  const pictures = attachments.fromRequest!(fields)
  const others = oldTask?.attach_list.filter(
    (file) => !isPicture(file) && !pictures?.some(({ file_path }) => file_path === file.file_path),
  )
  return pictures && [...pictures, ...(others ?? [])]
}

/**
 * Creates a task from a request, or changes the task `fields.task_id`. Returns the saved task.
 * - The caller has to save the task's materials, products and procedures.
 * - `fields.status`: the code of `taskStates.draft` saves a draft. Others submit the task for approval.
 * - Refuses to change a task that has started. Only quick tasks can be changed while they are running.
 */
export function saveTask<K extends TaskKind>(kind: K, fields: RequestFields, { book }: Context) {
  const { task_id } = fields
  const oldTask = Number(task_id) > 0 ? (book.get(kind as Kind, task_id) as Task) : undefined
  const hasStarted = !!oldTask && taskState(oldTask) >= taskStates.running
  if (hasStarted && kind !== quickTask) refuse('该任务已开始生产,不能修改')
  if (hasStarted) requireRunningTask(oldTask)
  const values = { ...fields, attach_list: mergeAttachments(oldTask, fields) }
  return book.save(kind as Kind, values, task_id, {
    draft: fields.status === String(taskStates.draft) && !hasStarted,
    serverOnly: oldTask ? {} : { task_no: book.nextNumber(numberPrefixes[kind.name]!) },
  }) as Task
}

/** Returns whether a task has stock movements, reports, bills or debts. Then it can be made void, but not deleted. */
function hasRecords({ book }: Context, { id }: Task): boolean {
  const [row] = book.withHiddenRecords.query<{ found: number }>(
    `select exists (select 1 from records where owner_id = @id and owner_id > 0 and deleted = 0
         and kind in ('taskMove', 'materialUse', 'acceptance', 'execution'))
       or exists (select 1 from effects where book = @book and ledger = 'taskBills' and item = @id) as found`,
    { id },
  )
  return !!row!.found
}

const toFlag = (isAllowed: boolean) => (isAllowed ? '1' : '0')

/** Returns which actions the user can do on a task now, as flags ('1' or '0') for `action_list`. */
export function allowedTaskActions(context: Context, kind: TaskKind, task: Task) {
  const { book, hasRight } = context
  const can = allowedActions(book, kind as Kind, task, hasRight)
  const state = taskState(task)
  const isRunning = state === taskStates.running && !task.is_recyclebin
  // Everybody with the right can work on a task. To end it can be reserved for its creator.
  const canWork = toFlag(isRunning && hasRight('production_task.edit'))
  const canEnd = toFlag(isRunning && can.edit === '1')
  // Quick tasks need no approval, so they run as soon as they are submitted. They can still be changed then.
  const isEditable = state < taskStates.running || (kind === quickTask && state === taskStates.running)
  return {
    audit: can.audit,
    edit: toFlag(can.edit === '1' && isEditable),
    delete: toFlag(can.delete === '1' && !hasRecords(context, task)),
    complete: canEnd,
    cancel: canEnd,
    task_inbound: canWork,
    task_outbound: canWork,
    working: canWork,
  }
}

/**
 * Returns whether the user can `edit` and `delete` a record of a task, such as a stock movement, as '1' or '0'. Besides the
 * user's rights, the state of the task decides:
 * - running: the record can be edited and deleted.
 * - void: the record can only be deleted.
 * - any other state: neither.
 */
export function allowedTaskRecordActions({ book, hasRight }: Context, kind: Kind, record: StoredRecord<any>) {
  const can = allowedActions(book, kind, record, hasRight)
  const parent = book.parentOrSelf(kind, record)
  const visibleTask = book.find(parent.kind, parent.record.id) as Task | undefined
  const isTaskIn = (...states: number[]) => !!visibleTask && states.includes(taskState(visibleTask))
  return {
    edit: toFlag(can.edit === '1' && isTaskIn(taskStates.running)),
    delete: toFlag(can.delete === '1' && isTaskIn(taskStates.running, taskStates.void)),
  }
}

function deleteTask(kind: TaskKind, id: string | undefined, context: Context): void {
  const record = context.book.get(kind as Kind, id) as Task
  if (hasRecords(context, record)) refuse('该任务已有生产记录或关联账单,不能删除,可以作废')
  context.book.remove(kind as Kind, record.id)
}

const unissuedMaterialErrors = {
  [task.name]: '物料还没有领料,请先在“物料信息”中领料,没用到的再退料',
  [outTask.name]: '物料还没有领料,请先在“出库物料”中领料,或删除不需要的物料',
  [quickTask.name]: '原材料还没有出库,请先出库,或编辑没用到的原材料',
}

/**
 * Refuses if a task has put products into stock, but none of its planned material was issued although there is some in stock.
 * After the completion it couldn't be issued any more, so the stock would be too high for good.
 *
 * Material that was issued in part, or issued and returned, is fine: then the stock is right.
 */
function requireIssuedMaterial({ withHiddenRecords: book }: Book, kind: TaskKind, { id: task_id }: Task) {
  const materials = book.getOwned({ id: task_id }, taskMaterial)
  const productFlows = flowCodesFor('product', moveDirections.forward)
  const hasProducts = book.totals(taskMove, { where: { task_id, flow: productFlows } }).count > 0
  if (!hasProducts || materials.some(({ issued }) => issued > 0)) return

  const warehouses = book.all(warehouse).filter(({ status }) => status !== warehouseStatuses.stopped)
  const canBeIssued = materials
    .filter(({ product_type }) => isKeptInStock(product_type))
    .some((line) =>
      warehouses.some(({ id }) => maxMaterialQuantity(book, line, moveDirections.forward, id) > 0),
    )
  if (canBeIssued) refuse(unissuedMaterialErrors[kind.name]!)
}

/** Sets a running task to completed or void. The stock doesn't change. */
function endTask(
  kind: TaskKind,
  id: string | undefined,
  { book, today }: Context,
  ended: typeof taskStates.completed | typeof taskStates.void,
): void {
  const record = book.get(kind as Kind, id) as Task
  requireRunningTask(record)
  const isCompleted = ended === taskStates.completed
  book.patchAsUser(kind as Kind, record.id, { ended, ...(isCompleted && { completion_date: today }) })
  // The own workshop has to deliver the planned quantity first.
  if (isCompleted && kind === task) {
    const { stock_in_quantity, quantity: planned } = record as WorkshopTask
    if (stock_in_quantity < planned) refuse('【成品入库数】少于【计划数】，暂时无法进行完工操作 !')
  }
  if (isCompleted) requireIssuedMaterial(book, kind, record)
  logOperation(book, `${isCompleted ? '完工' : '作废'}${kind.title}`, record.task_no)
}

/**
 * Returns three service actions that complete, cancel or delete the task `task_id`. `names` contains the names of the
 * actions.
 */
export const taskEndActions = <const Names extends Record<'complete' | 'cancel' | 'remove', string>>(
  kind: TaskKind,
  names: Names,
) =>
  ({
    [names.complete]: actionWithRight('production_task.edit', ({ task_id }, context) =>
      endTask(kind, task_id, context, taskStates.completed),
    ),
    [names.cancel]: actionWithRight('production_task.edit', ({ task_id }, context) =>
      endTask(kind, task_id, context, taskStates.void),
    ),
    [names.remove]: actionWithRight('production_task.delete', ({ task_id }, context) =>
      deleteTask(kind, task_id, context),
    ),
  }) as Record<Names[keyof Names] & string, Action<void>>

/**
 * Converts a material of a task for replies, with the product's picture and stock.
 * - `warehouseId`: the warehouse whose stock counts. By default, all warehouses.
 */
export function toMaterialReply(context: Context, material: TaskMaterial, warehouseId?: number) {
  const { issued, returned, used, scrapped, ...line } = material
  return {
    ...withProductPicture(context)(line),
    received_quantity: issued,
    returned_quantity: -returned + 0, // -0 becomes 0
    used_quantity: -used + 0,
    waste_quantity: scrapped,
    stock_count: stockInLineUnit(context.book, line, warehouseId),
  }
}

/** Returns the procedures of a task for a reply, in the order of their execution. */
export const taskProcedureReplies = ({ book }: Context, task: Pick<Task, 'id'>) =>
  sortProcedures(book.getOwned(task, taskProcess)).map(toProcedureReply)

/** Sums a value over all rows, rounded to 6 digits. */
export const sumBy = <Row>(rows: Row[], value: (row: Row) => number) =>
  Math.round(rows.reduce((sum, row) => sum + value(row), 0) * 1e6) / 1e6

/** Returns the progress of a stage, a code from `stageProgress`. */
export const toStageProgress = (done: number, planned: number) =>
  done <= 0 ? stageProgress.notStarted : done < planned ? stageProgress.started : stageProgress.done

/** Returns the progress of a task's last stage: 0 not completed, 1 completed, 5 void. */
export function completionProgress(task: Task): number {
  const state = taskState(task)
  if (state === taskStates.void) return 5
  return state === taskStates.completed ? 1 : 0
}

/**
 * Returns how far a task's materials are issued, a code from `stageProgress`. It is `done` if all are issued in the planned
 * quantities. Returned and scrapped quantities don't count as issued.
 */
export function materialStepProgress(materials: TaskMaterial[]): number {
  const available = materials.map(({ issued, returned, scrapped }) => issued + returned - scrapped)
  const completeCount = materials.filter(({ quantity }, index) => available[index]! >= quantity).length
  const hasStarted = materials.some(({ issued, returned }) => issued + returned > 0)
  // 0.5: a material is issued in part.
  return hasStarted ? toStageProgress(completeCount || 0.5, materials.length) : stageProgress.notStarted
}

/**
 * Returns a function that reads a quantity from the rows of a form: `valueOf(lineId, field)`. The quantity is 0 if the field
 * is empty or the line has no row. To read a price instead, pass the field type `price`: `valueOf(lineId, field, price)`.
 * - `storedLines`: the lines as they are stored now.
 * - `rowsJson`: the rows of the form, as JSON.
 * - `rowsField`: name of the request field with the rows, for error messages.
 *
 * Refuses the request if a line was changed or deleted after the user had loaded the form.
 */
export function parseLineValues(
  book: Book,
  storedLines: Pick<TaskMaterial, 'id' | 'revision'>[],
  rowsJson: string | undefined,
  rowsField: string,
) {
  const rows = new Map(parseList(rowsJson ?? '', rowsField).map((row) => [Number(row.id), row]))
  for (const id of rows.keys()) {
    const line = storedLines.find((line) => line.id === id)
    const loadedRevision = book.actor.seenRevisions?.get(id) ?? line?.revision
    if (!line || loadedRevision !== line.revision) refuse('物料或产品已被修改,请重新加载', { changed: id })
  }
  return (lineId: number, field: string, type = quantity) =>
    type.parse(rows.get(lineId)?.[field] ?? '', '数量')
}

/** Deletes an inspection. Refuses unless the inspected task is running or void. */
export function deleteInspection(id: string | undefined, { book }: Context): void {
  const record = book.get(acceptance, id)
  requireRunningTask(getTask(book, record.task_id).task, { allowVoid: true })
  book.remove(acceptance, record.id)
}

export const taskApprovalTrail = ({ book }: Context, kind: TaskKind, task: Task) =>
  approvalTrail(book.approval(kind as Kind, task.id))

interface MovableLine {
  product_id: number
  product_name: string
  unit: string
  issued?: number
  scrapped?: number
  stock_in_quantity?: number
}
/**
 * Refuses changes to a line of a task if goods of the line have already moved:
 * - With `newLine`: refuses another product or unit.
 * - Without `newLine`: refuses to delete the line.
 */
export function requireMovedGoodsUnchanged(oldLine: MovableLine, newLine?: MovableLine): void {
  const hasMoved = oldLine.issued || oldLine.scrapped || oldLine.stock_in_quantity
  if (!hasMoved || (newLine?.product_id === oldLine.product_id && newLine.unit === oldLine.unit)) return
  refuse(`[${oldLine.product_name}]已有出入库记录,不能${newLine ? '更换产品或单位' : '删除'}`)
}
