import { taskStates } from '../../../src/shared/taskStates'
import {
  type Book,
  type Kind,
  type StoredRecord,
  type Values,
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
import { goods, measured } from '../goods/goodsLines'
import { product } from '../goods/products'
import { offeredPrice } from '../goods/shown'
import { ofProduct } from '../goods/prices'
import { notBelow0 as planned, procedure } from './boms'

// What the company makes: in its own workshop step by step, at a supplier's, or quickly, without steps, approval and
// checks. What a task needs and makes are parts of it, and so is all that happens to them.

export { taskStates }

/** How the ledgers of a task tell what was done, by the side of the goods. */
export const materialFlows = { issued: 1, returned: 2, used: 3 }
export const productFlows = { accepted: 1, stockedIn: 2 }
export const workFlows = { qualified: 1, waste: 2, hours: 3 }

// What lies at a task: the item is the line of its material, in the line's unit. What is used stays issued.
defineLedger('material', notBelow0('该物料已使用,请先删除用料记录'))
// What was spoilt there. Nobody can say how much that may be.
defineLedger('scrap')
// What was made and found good, and isn't in stock yet: the item is the product's line, in its unit.
defineLedger('accepted', notBelow0('成品入库数不能大于合格数'))
defineLedger('unqualified')
defineLedger('stockedIn', notBelow0('退库数不能大于已入库数'))
// What was reported of a procedure.
defineLedger('reported')

const common = {
  /** Given once, and kept. */
  task_no: serverOnly(text),
  project_id: idOf('project'),
  project_name: text,
  department_id: idOf('department'),
  department_name: text,
  remark: text,
  /** 4 completed or 5 void; before that its state follows from its approval. */
  ended: serverOnly(int),
  completion_date: serverOnly(date),
  attach_list: attachments,
}
const options = {
  dataset: 'production',
  module: 'production_task',
  nameField: 'task_no',
  number: 'task_no',
  status: 'ended',
} as const

/** What became of goods that are made, in their unit. */
const output = {
  qualified_quantity: fromLedger('accepted', 'quantity', productFlows.accepted),
  unqualified_quantity: fromLedger('unqualified', 'quantity'),
  stock_in_quantity: fromLedger('stockedIn', 'quantity'),
}

/** A task of the own workshop makes one product: it is that line itself. */
export const task = defineKind(
  'task',
  { ...common, ...goods, ...output, planned_completion_date: date, is_in_order: int },
  {
    ...options,
    title: '生产任务',
    approvalCode: 15,
    required: {
      product_id: '请选择加工产品',
      quantity: '请输入生产数量',
      planned_completion_date: '请选择计划完工日期',
    },
    searchFields: ['task_no', 'product_name', 'spec', 'project_name', 'remark'],
    deriveFields: (line, book) => measured(book, [planned(line)])[0]!,
  },
)

export const outTask = defineKind(
  'outTask',
  {
    ...common,
    task_name: text,
    payee_id: idOf('counterparty'),
    payee_name: text,
    planned_completion_date: date,
    /** What the supplier asks for all of it. */
    amount: money,
  },
  {
    ...options,
    title: '委外加工',
    approvalCode: 1501,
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
  { ...common, task_name: text, date },
  {
    ...options,
    title: '快速生产',
    required: { task_name: '请输入生产任务名称', date: '请输入生产日期' },
    searchFields: ['task_no', 'task_name', 'project_name', 'remark'],
  },
)

export type TaskKind = typeof task | typeof outTask | typeof quickTask
export type Task = StoredRecord<typeof common>
export type MadeTask = StoredRecord<(typeof task)['shape']>
export type OutTask = StoredRecord<(typeof outTask)['shape']>
export type QuickTask = StoredRecord<(typeof quickTask)['shape']>

export const taskKinds: TaskKind[] = [task, outTask, quickTask]

/** What makes a record a part of a task: the field that names it, and the task's number beside that. */
export const ofTask = (kinds: TaskKind[] = taskKinds) => ({
  task_id: idOf(
    kinds.map(({ name }) => name),
    { isWeak: true },
  ),
  task_name: text,
})
export const taskPart = { dataset: 'production', belongsTo: 'task_id' } as const

const line = { ...goods, amount: price, remark: text }

export const taskMaterial = defineKind(
  'taskMaterial',
  {
    ...ofTask(),
    ...line,
    purchase_price: price,
    /** All that ever was issued; what went back and what was used, below 0. */
    issued: fromLedger('material', 'quantity', materialFlows.issued),
    returned: fromLedger('material', 'quantity', materialFlows.returned),
    used: fromLedger('material', 'quantity', materialFlows.used),
    scrapped: fromLedger('scrap', 'quantity'),
  },
  {
    ...taskPart,
    title: '任务物料',
    required: { product_id: '请选择物料名称' },
    deriveFields: (each, book) => measured(book, [planned(each)])[0]!,
  },
)
export type TaskMaterial = StoredRecord<(typeof taskMaterial)['shape']>

/** Whether a price is the one that the product has, which holds its material. */
export const isOffered = (book: Book, { product_id, unit }: Values<typeof goods>, price: number) =>
  price === offeredPrice(book, book.unrestricted.get(product, product_id, true), unit).price

/** What a supplier makes, and asks for it. */
export const outProduct = defineKind(
  'outProduct',
  {
    ...ofTask([outTask]),
    ...line,
    ...output,
    unit_price: price,
    /** 1: the plan has taken that price over from the product, which holds the material already. */
    holds_material: serverOnly(int),
    /** The goods and the price that this was found for: a new price of the product changes no plan. */
    priced: serverOnly(text),
  },
  {
    ...taskPart,
    title: '委外产品',
    required: { product_id: '请选择委外加工产品' },
    deriveFields(each, book) {
      const line = measured(book, [planned(each)])[0]!
      const priced = `${line.measured} ${line.unit_price}`
      return line.priced === priced
        ? line
        : { ...line, priced, holds_material: isOffered(book, line, line.unit_price) ? 1 : 0 }
    },
    // Of older plans the history of prices tells it.
    migrateFields(line, book) {
      const { product_id: id, unit_price, ratio, add_time, measured } = line
      const had = book.unrestricted.query(
        `select 1 from ${ofProduct('@id')} and shown = 1 and day <= @day
           and abs(price / ratio * @ratio - @unit_price) < 0.000001 limit 1`,
        { id, unit_price, ratio, day: add_time.slice(0, 10) },
      )
      const holds_material = had.length || isOffered(book, line, unit_price) ? 1 : 0
      return { holds_material, priced: `${measured} ${unit_price}` }
    },
  },
)

export type OutProduct = StoredRecord<(typeof outProduct)['shape']>

/** What is made quickly needs no check: all that is planned may come in. */
export const quickProduct = defineKind(
  'quickProduct',
  { ...ofTask([quickTask]), ...line, ...output, purchase_price: price },
  {
    ...taskPart,
    title: '生产成品',
    required: { product_id: '请选择生产成品' },
    deriveFields: (each, book) => measured(book, [planned(each)])[0]!,
    effects: ({ id: item, quantity }) => [
      { ledger: 'accepted', item, quantity, flow: productFlows.accepted },
    ],
  },
)
export type QuickProduct = StoredRecord<(typeof quickProduct)['shape']>

/** A step of a task. Whether it may be worked on follows from those before it. */
export const taskProcess = defineKind(
  'taskProcess',
  {
    ...ofTask([task]),
    ...procedure,
    /** The one of the library or the bill of materials that it was made from. */
    process_id: int,
    is_ended: serverOnly(int),
    completion_date: serverOnly(date),
    qualified_quantity: fromLedger('reported', 'quantity', workFlows.qualified),
    waste_quantity: fromLedger('reported', 'quantity', workFlows.waste),
    total_work_hour: fromLedger('reported', 'quantity', workFlows.hours),
  },
  {
    ...taskPart,
    title: '任务工序',
    nameField: 'process_name',
    required: { process_name: '工序名称不能为空', employee_list: '请选择员工' },
  },
)
export type TaskProcess = StoredRecord<(typeof taskProcess)['shape']>

export const stateOf = ({ ended, audit_status }: Pick<Task, 'ended' | 'audit_status'>): number =>
  ended ||
  [taskStates.draft, taskStates.awaitingApproval, taskStates.draft, taskStates.running][audit_status]!

/** The criteria by which tasks in a state are found; none for all of them. */
export const inState = (state: string | undefined) =>
  ({
    1: { audit_status: [0, 2] },
    2: { audit_status: 1 },
    3: { audit_status: 3, ended: 0 },
    4: { ended: 4 },
    5: { ended: 5 },
  })[state ?? ''] ?? {}

/** A task of any kind. */
export function findTask(book: Book, id: number | string | undefined): { kind: TaskKind; task: Task } {
  for (const kind of taskKinds) {
    const found = book.find(kind as Kind, id)
    if (found) return { kind, task: found as Task }
  }
  return refuse('任务不存在或已被删除')
}

const stopped: Record<number, string> = {
  [taskStates.draft]: '该任务尚未开始生产',
  [taskStates.awaitingApproval]: '该任务正在审核,尚未开始生产',
  [taskStates.completed]: '该任务已完工,不能继续操作',
  [taskStates.void]: '该任务已作废,不能继续操作',
}
/** Only what runs takes anything. Of a void task records may still go: so its goods are put right by hand. */
export function refuseUnlessRunning(task: Task, { removes = false } = {}): void {
  const state = stateOf(task)
  if (state !== taskStates.running && !(removes && state === taskStates.void)) refuse(stopped[state]!)
}

/** A running task. */
export function running(book: Book, id: number | string | undefined): { kind: TaskKind; task: Task } {
  const found = findTask(book, id)
  refuseUnlessRunning(found.task)
  return found
}

// The bills and debts that are what a task costs: the item is the task, the quantity how many there are. Those that await
// approval count as well, though not yet what they come to.
defineLedger('taskBills', ({ now, before, item, book }) => {
  if (now.quantity <= before.quantity) return
  const found = book.find(outTask, item)
  if (!found) return '所选委外加工任务不存在或已被删除'
  return stateOf(found) === taskStates.running ? undefined : stopped[stateOf(found)]
})
