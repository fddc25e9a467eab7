import { code, date, kind, text, type Stored } from '../../books'
import { place } from '../../books/fields'

export const department = kind(
  'department',
  { department_name: text, remark: text, sort_id: code },
  { module: 'department_list', called: 'department_name', search: ['department_name'] },
)
export type Department = Stored<(typeof department)['shape']>

/** Somebody who works for the company. Whoever uses the app besides has a user of their own. */
export const employee = kind(
  'employee',
  {
    real_name: text,
    sex: text,
    mobile: text,
    department_id: code,
    entry_time: date,
    /** 1 in service, 2 left. */
    status: { ...code, empty: 1 },
    sort_id: place,
  },
  { module: 'employee_list', called: 'real_name', search: ['real_name', 'mobile'] },
)
export type Employee = Stored<(typeof employee)['shape']>
