import { code, kind, text, type Stored } from '../books'

export const department = kind(
  'department',
  { department_name: text, remark: text, sort_id: code },
  { module: 'department_list', search: ['department_name'] },
)
export type Department = Stored<(typeof department)['shape']>

export const employee = kind(
  'employee',
  { real_name: text, telephone: text, department_id: code },
  { module: 'employee_list', search: ['real_name', 'telephone'] },
)
export type Employee = Stored<(typeof employee)['shape']>
