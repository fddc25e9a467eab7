import { chargingTypes } from '@/shared/wages'
import { isSameValue } from '@/common/numbers'
import { evenIfEmpty, type Section } from '../record/recordView'
import type { SaveCheck } from '../save/useSave'

/** An employee who can carry out a procedure. */
export interface ProcedureEmployee {
  employee_id: number | string
  employee_name: string
}

/** A procedure in the library, in a bill of materials or in a task. */
export interface Procedure {
  process_name: string
  execution_order: number | string
  charging_type: number | string
  /** For one piece or one hour, in yuan. */
  wage: number | string
  time_consuming: number | string
  is_required_acceptance: number | string
  remark: string
  employee_list: ProcedureEmployee[]
}

export const chargingTypeOptions = [
  { value: chargingTypes.piece, label: '计件' },
  { value: chargingTypes.time, label: '计时' },
]
export const isPiecework = ({ charging_type }: { charging_type?: unknown }) =>
  isSameValue(charging_type, chargingTypes.piece)
export const chargingTypeName = (procedure: { charging_type?: unknown }) =>
  isPiecework(procedure) ? '计件' : '计时'

/** Returns the empty form of a procedure. Its employees are paid by the piece unless the user changes that. */
export const emptyProcedureForm = (): Procedure => ({
  process_name: '',
  execution_order: '',
  charging_type: chargingTypes.piece,
  wage: '',
  time_consuming: '',
  is_required_acceptance: 0,
  remark: '',
  employee_list: [],
})

/** Copies a stored procedure for its form, with only the fields that the form edits. The id isn't copied. */
export const toProcedureForm = (stored: Procedure): Procedure => ({
  process_name: stored.process_name,
  execution_order: stored.execution_order,
  charging_type: stored.charging_type,
  wage: stored.wage,
  time_consuming: stored.time_consuming,
  is_required_acceptance: stored.is_required_acceptance,
  remark: stored.remark,
  employee_list: (stored.employee_list ?? []).map((worker) => ({ ...worker })),
})

/** Returns the save checks of a procedure: name, order and at least one employee are required. Call it at each save. */
export const procedureSaveChecks = (procedure: Procedure): SaveCheck[] => [
  [!procedure.process_name, '工序名称不能为空'],
  [procedure.execution_order === '', '请输入工序执行顺序'],
  [!procedure.employee_list.length, '请选择员工'],
]

/** A procedure in the plan of a task. */
export interface ProcedureLine extends Procedure {
  /** Id of the line; 0 for a new one. */
  id: number | string
  /** Id of the procedure from which it was copied; 0 if it was created for this task. */
  process_id: number | string
  amount: 0
  planned_completion_date: ''
  /** Short form of its employees, such as "张三等2人". */
  employee_list_cn: string
}

/**
 * Converts a procedure to a line in the plan of a production task.
 * - `id`: id of the stored line. Omit it for a new line.
 * - `process_id`: id of the procedure in the library. Omit it for a procedure that is only used in this task.
 */
export function toProcedureLine(
  procedure: Procedure,
  { id = 0, process_id = 0 }: Partial<Pick<ProcedureLine, 'id' | 'process_id'>> = {},
): ProcedureLine {
  const line = toProcedureForm(procedure)
  return {
    ...line,
    id,
    process_id,
    // These two are sent, but not stored.
    amount: 0,
    planned_completion_date: '',
    employee_list_cn: summarizeEmployees(line.employee_list),
  }
}

/** Returns the first employee and the number of all of them: "张三等2人". Empty without employees. */
export const summarizeEmployees = (employees: ProcedureEmployee[] = []) =>
  employees[0] ? `${employees[0].employee_name}等${employees.length}人` : ''

/** Returns the section with the fields of a procedure, for a detail page. */
export const procedureSection = (procedure: Procedure & { charging_type_cn?: string }): Section => ({
  title: '基本信息',
  rows: [
    ['工序名称', procedure.process_name],
    ['执行顺序', procedure.execution_order, evenIfEmpty],
    ['计费方式', procedure.charging_type_cn || chargingTypeName(procedure)],
    ['工价', procedure.wage, evenIfEmpty],
    ['参考工时', procedure.time_consuming, evenIfEmpty],
    ['是否需要验收', isSameValue(procedure.is_required_acceptance, 1) ? '是' : '否'],
    ['备注', procedure.remark || '暂无备注'],
  ],
})
/** Returns the section that lists the employees of a procedure, for a detail page. */
export const employeeSection = ({ employee_list }: Pick<Procedure, 'employee_list'>): Section => ({
  title: '员工列表',
  rows: (employee_list ?? []).map(({ employee_name }, index) => [String(index + 1), employee_name]),
})
