import { code, date, idOf, kind, place, text, type Stored } from '../../books'

export const department = kind(
  'department',
  { department_name: text, remark: text, sort_id: code },
  {
    title: '部门',
    module: 'department_list',
    required: { department_name: '名称不能为空' },
    called: 'department_name',
    search: ['department_name'],
  },
)
export type Department = Stored<(typeof department)['shape']>

/** Somebody who works for the company. Whoever uses the app besides has a user of their own. */
export const employee = kind(
  'employee',
  {
    real_name: text,
    sex: text,
    mobile: text,
    department_id: idOf('department'),
    entry_time: date,
    /** 1 in service, 2 left. */
    status: { ...code, empty: 1 },
    sort_id: place,
  },
  { title: '员工', module: 'employee_list', called: 'real_name', search: ['real_name', 'mobile'] },
)
export type Employee = Stored<(typeof employee)['shape']>
