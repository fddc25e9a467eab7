import { taskStates } from '../../../src/shared/taskStates'
import { auditStatuses, approvalCodes } from '../../../src/shared/approvals'
import {
  type Book,
  type Kind,
  type StoredRecord,
  attachments,
  int,
  date,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  money,
  notBelow0,
  serverOnly,
  price,
  refuse,
  text,
} from '../../core'
import { goodsLineFields, resolveLineUnits } from '../goods/goodsLines'
import { completePricedLine, procedureFields, requireNonNegativeQuantity } from './boms'

// A production task is one of three kinds. The company's own workshop makes a product step by step (`task`), a supplier
// processes goods (`outTask`), or goods are made at once, without procedures, approval and inspection (`quickTask`).
// Materials, products, procedures and everything that is reported are parts of the task.

export { taskStates }

/** Movements of materials (`flow` in the ledger 'material'). */
export const materialFlows = { issued: 1, returned: 2, used: 3 }
/** Movements of finished products (`flow` in the ledger 'accepted'). */
export const productFlows = { accepted: 1, stockedIn: 2 }
/** Reported work (`flow` in the ledger 'reported'). */
export const workFlows = { qualified: 1, waste: 2, hours: 3 }

// Material that was issued to a task. The item is the line of the material, the quantity is in the line's unit. Used
// material stays issued; it only can't be returned any more.
defineLedger('material', notBelow0('该物料已使用,请先删除用料记录'))
// Scrapped material. There is no limit to it.
defineLedger('scrap')
// Products that passed the inspection and aren't in stock yet. The item is the product's line, the quantity is in its unit.
defineLedger('accepted', notBelow0('成品入库数不能大于合格数'))
defineLedger('unqualified')
defineLedger('stockedIn', notBelow0('退库数不能大于已入库数'))
// Work that was reported on a procedure. The item is the procedure.
defineLedger('reported')

const taskFields = {
  /** Assigned when the task is created. */
  task_no: serverOnly(text),
  project_id: idOf('project'),
  project_name: text,
  department_id: idOf('department'),
  department_name: text,
  remark: text,
  /** The state `completed` or `void`. 0: the state depends on the approval, see `taskState`. */
  ended: serverOnly(int),
  completion_date: serverOnly(date),
  attach_list: attachments,
}
const taskOptions = {
  dataset: 'production',
  module: 'production_task',
  nameField: 'task_no',
  number: 'task_no',
  status: 'ended',
} as const

/** Quantities of a produced line, in its unit. */
const outputQuantities = {
  qualified_quantity: fromLedger('accepted', 'quantity', { flow: productFlows.accepted }),
  unqualified_quantity: fromLedger('unqualified', 'quantity'),
  stock_in_quantity: fromLedger('stockedIn', 'quantity'),
}

/** A task of the company's own workshop. It makes one product, and is itself the line of that product. */
export const task = defineKind(
  'task',
  { ...taskFields, ...goodsLineFields, ...outputQuantities, planned_completion_date: date, is_in_order: int },
  {
    ...taskOptions,
    title: '生产任务',
    approvalCode: approvalCodes.productionTask,
    required: {
      product_id: '请选择加工产品',
      quantity: '请输入生产数量',
      planned_completion_date: '请选择计划完工日期',
    },
    searchFields: ['task_no', 'product_name', 'spec', 'project_name', 'remark'],
    deriveFields: (line, book) => resolveLineUnits(book, [requireNonNegativeQuantity(line)])[0]!,
  },
)

export const outTask = defineKind(
  'outTask',
  {
    ...taskFields,
    task_name: text,
    payee_id: idOf('counterparty'),
    payee_name: text,
    planned_completion_date: date,
    /** What the supplier charges in total, in yuan. */
    amount: money,
  },
  {
    ...taskOptions,
    title: '委外加工',
    approvalCode: approvalCodes.outsourcingTask,
    required: {
      task_name: '请输入委外任务名称',
      payee_id: '请选择供应商',
      planned_completion_date: '请选择计划完工日期',
    },
    searchFields: ['task_no', 'task_name', 'payee_name', 'project_name', 'remark'],
  },
)

export const quickTask = defineKind(
  'quickTask',
  { ...taskFields, task_name: text, date },
  {
    ...taskOptions,
    title: '快速生产',
    required: { task_name: '请输入生产任务名称', date: '请输入生产日期' },
    searchFields: ['task_no', 'task_name', 'project_name', 'remark'],
  },
)

export type TaskKind = typeof task | typeof outTask | typeof quickTask
export type Task = StoredRecord<typeof taskFields>
export type WorkshopTask = StoredRecord<(typeof task)['shape']>
export type OutTask = StoredRecord<(typeof outTask)['shape']>
export type QuickTask = StoredRecord<(typeof quickTask)['shape']>

export const taskKinds: TaskKind[] = [task, outTask, quickTask]

/**
 * Returns the field definitions `task_id` and `task_name`, for kinds whose records belong to a task.
 * - `kinds`: the kinds of task that `task_id` may reference, by default all.
 */
export const taskReferenceFields = (kinds: TaskKind[] = taskKinds) => ({
  task_id: idOf(
    kinds.map(({ name }) => name),
    { isWeak: true },
  ),
  task_name: text,
})
export const taskPartOptions = { dataset: 'production', belongsTo: 'task_id' } as const

const plannedLineFields = { ...goodsLineFields, amount: price, remark: text }

export const taskMaterial = defineKind(
  'taskMaterial',
  {
    ...taskReferenceFields(),
    ...plannedLineFields,
    purchase_price: price,
    /**
     * 1 if the user has entered the price, which can be 0. Otherwise the form has filled it in, and the material costs what it
     * does on the day of its issue.
     */
    has_entered_price: serverOnly(int),
    /** Quantity issued so far. `returned` and `used` are below 0. */
    issued: fromLedger('material', 'quantity', { flow: materialFlows.issued }),
    returned: fromLedger('material', 'quantity', { flow: materialFlows.returned }),
    used: fromLedger('material', 'quantity', { flow: materialFlows.used }),
    scrapped: fromLedger('scrap', 'quantity'),
  },
  {
    ...taskPartOptions,
    title: '任务物料',
    required: { product_id: '请选择物料名称' },
    deriveFields: (line, book) => completePricedLine(book, line, 'taskMaterial'),
  },
)
export type TaskMaterial = StoredRecord<(typeof taskMaterial)['shape']>

/** A product that a supplier makes, with the price charged for it. */
export const outProduct = defineKind(
  'outProduct',
  {
    ...taskReferenceFields([outTask]),
    ...plannedLineFields,
    ...outputQuantities,
    unit_price: price,
    /** 0 if the form has filled in the price of the product. Then it includes the cost of the material. */
    has_entered_price: serverOnly({ ...int, default: 1 }),
  },
  {
    ...taskPartOptions,
    title: '委外产品',
    required: { product_id: '请选择委外加工产品' },
    deriveFields: (line, book) => completePricedLine(book, line, 'outProduct'),
    // Older versions stored the opposite.
    migrateFields: ({ has_entered_price }, _, stored) => ({
      has_entered_price: 'holds_material' in stored ? 1 - Number(stored.holds_material) : has_entered_price,
    }),
  },
)

export type OutProduct = StoredRecord<(typeof outProduct)['shape']>

/** A product of a quick task. It needs no inspection, so the whole planned quantity can be stocked in. */
export const quickProduct = defineKind(
  'quickProduct',
  {
    ...taskReferenceFields([quickTask]),
    ...plannedLineFields,
    ...outputQuantities,
    purchase_price: price,
    /** 1 if the user has entered the price. Otherwise it is calculated from the cost of the task. */
    has_entered_price: serverOnly(int),
  },
  {
    ...taskPartOptions,
    title: '生产成品',
    required: { product_id: '请选择生产成品' },
    deriveFields: (line, book) => completePricedLine(book, line, 'quickProduct'),
    // Older versions stored the calculated price. An entered one was different.
    migrateFields: ({ has_entered_price, purchase_price }, _, stored) => ({
      has_entered_price:
        'calculated_price' in stored && purchase_price
          ? Number(stored.calculated_price !== purchase_price)
          : has_entered_price,
    }),
    effects: ({ id: item, quantity }) => [
      { ledger: 'accepted', item, quantity, flow: productFlows.accepted },
    ],
  },
)
export type QuickProduct = StoredRecord<(typeof quickProduct)['shape']>

/** A procedure of a task. `createProcedureStateGetter` determines whether work can be reported for it. */
export const taskProcess = defineKind(
  'taskProcess',
  {
    ...taskReferenceFields([task]),
    ...procedureFields,
    /** Id of the procedure in the library or the bill of materials from which this one was copied. */
    process_id: int,
    is_ended: serverOnly(int),
    completion_date: serverOnly(date),
    qualified_quantity: fromLedger('reported', 'quantity', { flow: workFlows.qualified }),
    waste_quantity: fromLedger('reported', 'quantity', { flow: workFlows.waste }),
    total_work_hour: fromLedger('reported', 'quantity', { flow: workFlows.hours }),
  },
  {
    ...taskPartOptions,
    title: '任务工序',
    nameField: 'process_name',
    required: { process_name: '工序名称不能为空', employee_list: '请选择员工' },
  },
)
export type TaskProcess = StoredRecord<(typeof taskProcess)['shape']>

/** States of tasks that aren't completed or void, by the state of their approval. */
const statesByApproval: Record<number, number> = {
  [auditStatuses.draft]: taskStates.draft,
  [auditStatuses.pending]: taskStates.awaitingApproval,
  [auditStatuses.rejected]: taskStates.draft,
  [auditStatuses.approved]: taskStates.running,
}

/** Returns the state of a task, one of `taskStates`. */
export const taskState = ({ ended, audit_status }: Pick<Task, 'ended' | 'audit_status'>): number =>
  ended || statesByApproval[audit_status]!

/**
 * Returns the `where` conditions for tasks in a state, a code from `taskStates` as text. An empty or unknown state matches
 * all tasks.
 */
export const taskStateFilter = (state: string | undefined) =>
  ({
    [taskStates.draft]: { audit_status: [auditStatuses.draft, auditStatuses.rejected] },
    [taskStates.awaitingApproval]: { audit_status: auditStatuses.pending },
    [taskStates.running]: { audit_status: auditStatuses.approved, ended: 0 },
    [taskStates.completed]: { ended: taskStates.completed },
    [taskStates.void]: { ended: taskStates.void },
  })[state ?? ''] ?? {}

/** Returns the task with this id and its kind. Refuses if there is no such task. */
export function getTask(book: Book, id: number | string | undefined): { kind: TaskKind; task: Task } {
  for (const kind of taskKinds) {
    const record = book.find(kind as Kind, id)
    if (record) return { kind, task: record as Task }
  }
  return refuse('任务不存在或已被删除')
}

export const notRunningMessages: Record<number, string> = {
  [taskStates.draft]: '该任务尚未开始生产',
  [taskStates.awaitingApproval]: '该任务正在审核,尚未开始生产',
  [taskStates.completed]: '该任务已完工,不能继续操作',
  [taskStates.void]: '该任务已作废,不能继续操作',
}
/**
 * Refuses if the task isn't running. With `allowVoid`, a void task is also accepted: use this to delete records of the task.
 */
export function requireRunningTask(task: Task, { allowVoid = false } = {}): void {
  const state = taskState(task)
  if (state !== taskStates.running && !(allowVoid && state === taskStates.void))
    refuse(notRunningMessages[state]!)
}

/** Returns the task with this id and its kind. Refuses if there is no such task, or if the task isn't running. */
export function getRunningTask(book: Book, id: number | string | undefined): { kind: TaskKind; task: Task } {
  const kindAndTask = getTask(book, id)
  requireRunningTask(kindAndTask.task)
  return kindAndTask
}
