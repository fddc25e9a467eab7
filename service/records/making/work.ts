import {
  type Book,
  type Effect,
  type StoredRecord,
  int,
  date,
  idOf,
  defineKind,
  defineLedger,
  notBelow0,
  price,
  quantity,
  rows,
  text,
} from '../../core'
import { charging } from './boms'
import { materialFlows, ofTask, productFlows, type TaskProcess, task, taskPart, workFlows } from './tasks'

// What happens in a task: material is used, work is reported, and what came of it is checked.

const who = { employee_id: idOf('employee'), employee_name: text }

/** How much of the material that lies at a task was used, and how much was spoilt. */
export const materialUse = defineKind(
  'materialUse',
  {
    ...ofTask([task]),
    date,
    lines: rows({
      line_id: int,
      product_name: text,
      spec: text,
      unit: text,
      used_quantity: quantity,
      waste_quantity: quantity,
    }),
  },
  {
    ...taskPart,
    title: '用料记录',
    searchFields: ['task_name'],
    effects: ({ lines }) =>
      lines.flatMap(({ line_id: item, used_quantity, waste_quantity }) => [
        { ledger: 'material', item, quantity: -used_quantity, flow: materialFlows.used },
        { ledger: 'scrap', item, quantity: waste_quantity },
      ]),
  },
)

/** What a check is about: the product, or one of the procedures. */
export const checked = { product: 1, process: 2 }

export const acceptance = defineKind(
  'acceptance',
  {
    ...ofTask(),
    acceptance_type: { ...int, default: checked.product },
    /** The product's line; a check of a procedure lets nothing into stock. */
    line_id: int,
    product_name: text,
    process_id: int,
    process_name: text,
    acceptance_date: date,
    ...who,
    qualified_quantity: quantity,
    unqualified_quantity: quantity,
    waste_quantity: quantity,
    remark: text,
  },
  {
    ...taskPart,
    title: '验收记录',
    date: 'acceptance_date',
    effects: ({ line_id: item, qualified_quantity, unqualified_quantity }) =>
      item
        ? [
            { ledger: 'accepted', item, quantity: qualified_quantity, flow: productFlows.accepted },
            { ledger: 'unqualified', item, quantity: unqualified_quantity },
          ]
        : [],
  },
)
export type Acceptance = StoredRecord<(typeof acceptance)['shape']>

const reported = { process_id: int, process_name: text, date }

/** A report of work on a procedure, with who has looked at it. What each employee has done are records of their own. */
export const execution = defineKind(
  'execution',
  { ...ofTask([task]), ...reported, ...who, start_time: date, end_time: date, remark: text },
  { ...taskPart, title: '工序执行记录' },
)

// Work is paid once: it books 1 here, and the wage sheet that pays it takes that.
defineLedger('unpaid', notBelow0('该工序执行记录已在工资单上,请先删除工资单'))

/** What one employee has done in an execution. */
export const work = defineKind(
  'work',
  {
    ...ofTask([task]),
    ...reported,
    execution_id: int,
    product_name: text,
    ...who,
    charging_type: int,
    qualified_quantity: quantity,
    waste_quantity: quantity,
    work_hour: quantity,
    wage: price,
    amount: price,
    /** 1 until a wage sheet pays it, then 2 and the number of that sheet. */
    status: { ...int, default: 1 },
    sheet_no: text,
  },
  {
    ...taskPart,
    isStaffRecord: true,
    relation_id: 'execution_id',
    type: 'charging_type',
    searchFields: ['employee_name', 'task_name', 'process_name', 'product_name'],
    deriveFields: ({ charging_type, qualified_quantity, work_hour, wage }) => ({
      amount: price.parse(wage * (charging_type === charging.time ? work_hour : qualified_quantity), '金额'),
    }),
    effects: ({ id, process_id: item, qualified_quantity, waste_quantity, work_hour }): Effect[] => [
      { ledger: 'reported', item, quantity: qualified_quantity, flow: workFlows.qualified },
      { ledger: 'reported', item, quantity: waste_quantity, flow: workFlows.waste },
      { ledger: 'reported', item, quantity: work_hour, flow: workFlows.hours },
      { ledger: 'unpaid', item: id, quantity: 1 },
    ],
  },
)
export type Work = StoredRecord<(typeof work)['shape']>

/** All that was done in an execution, whoever asks. */
export const workOf = ({ unrestricted: whole }: Book, execution_id: number): Work[] =>
  whole.all(work, { where: { execution_id }, order: 'id' })

/** Work whose wage sheets have been cleared out of the book waits to be paid again. */
export function freeWork(book: Book): void {
  for (const { id } of book.unrestricted.all(work, { where: { status: 2 } }))
    book.patch(work, id, { status: 1, sheet_no: '' })
}

export const processStates = { waits: 1, runs: 2, ended: 3 }

/** Where each procedure of a running task stands: in a task in order it waits for all that come before it. */
export const progressOf =
  ({ is_in_order }: { is_in_order: number }, procedures: TaskProcess[]) =>
  ({ is_ended, execution_order }: TaskProcess): number => {
    if (is_ended) return processStates.ended
    const waits = procedures.some((other) => !other.is_ended && other.execution_order < execution_order)
    return is_in_order && waits ? processStates.waits : processStates.runs
  }
