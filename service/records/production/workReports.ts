import { chargingTypes } from '../../../src/shared/wages'
import { inspectionTypes } from '../../../src/shared/production'
import {
  type Book,
  type Effect,
  type StoredRecord,
  int,
  date,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  notBelow0,
  price,
  quantity,
  rows,
  text,
} from '../../core'
import {
  materialFlows,
  taskReferenceFields,
  productFlows,
  type TaskProcess,
  task,
  taskPartOptions,
  workFlows,
} from './tasks'

// Records of what happens in a task: used material, reported work and inspections.

const employeeFields = { employee_id: idOf('employee'), employee_name: text }

/** How much of a task's material was used, and how much was scrapped. */
export const materialUse = defineKind(
  'materialUse',
  {
    ...taskReferenceFields([task]),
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
    ...taskPartOptions,
    title: '用料记录',
    searchFields: ['task_name'],
    effects: ({ lines }) =>
      lines.flatMap(({ line_id: item, used_quantity, waste_quantity }) => [
        { ledger: 'material', item, quantity: -used_quantity, flow: materialFlows.used },
        { ledger: 'scrap', item, quantity: waste_quantity },
      ]),
  },
)

export const acceptance = defineKind(
  'acceptance',
  {
    ...taskReferenceFields(),
    acceptance_type: { ...int, default: inspectionTypes.product },
    /** Id of the product's line. 0 for the inspection of a procedure, which releases nothing for the stock. */
    line_id: int,
    product_name: text,
    process_id: int,
    process_name: text,
    acceptance_date: date,
    ...employeeFields,
    qualified_quantity: quantity,
    unqualified_quantity: quantity,
    waste_quantity: quantity,
    remark: text,
  },
  {
    ...taskPartOptions,
    title: '验收记录',
    date: 'acceptance_date',
    effects: ({ line_id: item, qualified_quantity, unqualified_quantity, waste_quantity }) =>
      item
        ? [
            { ledger: 'accepted', item, quantity: qualified_quantity, flow: productFlows.accepted },
            { ledger: 'unqualified', item, quantity: unqualified_quantity + waste_quantity },
          ]
        : [],
  },
)
export type Acceptance = StoredRecord<(typeof acceptance)['shape']>

const reportFields = { process_id: int, process_name: text, date }

/**
 * A report of work on a procedure, with the employee who checked it. The work of each employee is a separate record
 * (`work`).
 */
export const execution = defineKind(
  'execution',
  {
    ...taskReferenceFields([task]),
    ...reportFields,
    ...employeeFields,
    start_time: date,
    end_time: date,
    remark: text,
  },
  { ...taskPartOptions, title: '工序执行记录' },
)

// Each piece of work is paid once: the work posts 1, the wage sheet that pays it posts -1.
defineLedger('unpaid', notBelow0('该工序执行记录已在工资单上,请先删除工资单'))

/** The work of one employee in an execution. */
export const work = defineKind(
  'work',
  {
    ...taskReferenceFields([task]),
    ...reportFields,
    execution_id: int,
    product_name: text,
    ...employeeFields,
    charging_type: int,
    qualified_quantity: quantity,
    waste_quantity: quantity,
    work_hour: quantity,
    wage: price,
    amount: price,
    /** 1 until a wage sheet pays the work, then 0. */
    unpaid: fromLedger('unpaid', 'quantity'),
  },
  {
    ...taskPartOptions,
    isStaffRecord: true,
    relation_id: 'execution_id',
    type: 'charging_type',
    searchFields: ['employee_name', 'task_name', 'process_name', 'product_name'],
    deriveFields: ({ charging_type, qualified_quantity, work_hour, wage }) => ({
      amount: price.parse(
        wage * (charging_type === chargingTypes.time ? work_hour : qualified_quantity),
        '金额',
      ),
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

/** Returns the work of all employees in an execution, including work that the user can't see. */
export const listExecutionWork = ({ withHiddenRecords }: Book, execution_id: number): Work[] =>
  withHiddenRecords.all(work, { where: { execution_id }, order: 'id' })

/** State of a procedure (`status`). */
export const procedureStates = { waiting: 1, running: 2, ended: 3 }

/**
 * Returns a function `(procedure)` that returns the state of a procedure in a running task. `procedures` are all procedures
 * of the task. States:
 * - 1 waiting: an earlier procedure hasn't ended. Only in tasks with a fixed order (`is_in_order` 1).
 * - 2 running
 * - 3 ended
 */
export const createProcedureStateGetter =
  ({ is_in_order }: { is_in_order: number }, procedures: TaskProcess[]) =>
  ({ is_ended, execution_order }: TaskProcess): number => {
    if (is_ended) return procedureStates.ended
    const mustWait = procedures.some((other) => !other.is_ended && other.execution_order < execution_order)
    return is_in_order && mustWait ? procedureStates.waiting : procedureStates.running
  }
