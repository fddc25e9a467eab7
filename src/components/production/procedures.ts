import { isSameValue } from '@/common/numbers'
import type { Section } from '../record/recordView'
import type { Check } from '../save/useSave'

/** Somebody who may carry a procedure out. */
export interface Worker {
  employee_id: number | string
  employee_name: string
}

/** One step of the making: in the library, in the bill of materials of a product, or in a task. */
export interface Procedure {
  process_name: string
  execution_order: number | string
  charging_type: number | string
  /** For a piece, or for an hour. */
  wage: number | string
  time_consuming: number | string
  is_required_acceptance: number | string
  remark: string
  employee_list: Worker[]
}

export const chargingTypes = [
  { value: 1, label: '计件' },
  { value: 2, label: '计时' },
]
export const isPiecework = ({ charging_type }: { charging_type?: unknown }) => isSameValue(charging_type, 1)
export const chargingOf = (of: { charging_type?: unknown }) => (isPiecework(of) ? '计件' : '计时')

export const emptyProcedure = (): Procedure => ({
  process_name: '',
  execution_order: '',
  charging_type: 1,
  wage: '',
  time_consuming: '',
  is_required_acceptance: 0,
  remark: '',
  employee_list: [],
})

/** What a form edits of a stored procedure; its staff are copied, so that the stored list stays as it is. */
export const procedureIn = (stored: Procedure): Procedure => ({
  process_name: stored.process_name,
  execution_order: stored.execution_order,
  charging_type: stored.charging_type,
  wage: stored.wage,
  time_consuming: stored.time_consuming,
  is_required_acceptance: stored.is_required_acceptance,
  remark: stored.remark,
  employee_list: (stored.employee_list ?? []).map((worker) => ({ ...worker })),
})

export const procedureChecks = (form: Procedure): Check[] => [
  [!form.process_name, '工序名称不能为空'],
  [form.execution_order === '', '请输入工序执行顺序'],
  [!form.employee_list.length, '请选择员工'],
]

/** A procedure of a task that is being planned. */
export interface ProcedureLine extends Procedure {
  /** The line's own, 0 for a new one. */
  id: number | string
  /** What it was made from; 0 for one that this task alone has. */
  process_id: number | string
  amount: 0
  planned_completion_date: ''
  /** Whose work it is, in a few words. */
  employee_list_cn: string
}

/** The line that a task has of a procedure: `procedureLine(row, { process_id: row.id })` for one that was chosen. */
export function procedureLine(
  procedure: Procedure,
  { id = 0, process_id = 0 }: Partial<Pick<ProcedureLine, 'id' | 'process_id'>> = {},
): ProcedureLine {
  const line = procedureIn(procedure)
  return {
    ...line,
    id,
    process_id,
    amount: 0,
    planned_completion_date: '',
    employee_list_cn: staffOf(line.employee_list),
  }
}

/** Whose work it is, in a few words. */
export const staffOf = (staff: Worker[] = []) =>
  staff[0] ? `${staff[0].employee_name}等${staff.length}人` : ''

/** What the page of a procedure tells of it. A task's has more to say between the two, and comes with its charging in words. */
export const procedureFacts = (info: Procedure & { charging_type_cn?: string }): Section => ({
  title: '基本信息',
  facts: [
    ['工序名称', info.process_name],
    ['执行顺序', info.execution_order, true],
    ['计费方式', info.charging_type_cn || chargingOf(info)],
    ['工价', info.wage, true],
    ['参考工时', info.time_consuming, true],
    ['是否需要验收', isSameValue(info.is_required_acceptance, 1) ? '是' : '否'],
    ['备注', info.remark || '暂无备注'],
  ],
})
export const staffFacts = ({ employee_list }: Pick<Procedure, 'employee_list'>): Section => ({
  title: '员工列表',
  facts: (employee_list ?? []).map(({ employee_name }, index) => [String(index + 1), employee_name]),
})
