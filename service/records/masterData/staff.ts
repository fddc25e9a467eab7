import { type StaffSwitch, staffSwitches } from '../../../src/shared/staffSwitches'
import { employeeStatuses } from '../../../src/shared/staff'
import {
  type StoredRecord,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  serverOnly,
  phone,
  sortOrder,
  rows,
  text,
} from '../../core'

export const department = defineKind(
  'department',
  { department_name: text, remark: text, sort_id: int },
  {
    title: '部门',
    dataset: 'staff',
    module: 'department_list',
    required: { department_name: '名称不能为空' },
    nameField: 'department_name',
    searchFields: ['department_name'],
  },
)
export type Department = StoredRecord<(typeof department)['shape']>

const switches = Object.fromEntries(
  staffSwitches.map(({ field, start }) => [field, { ...int, default: start }]),
) as Record<StaffSwitch, typeof int>

/** Items of a master data list that the employee can use in the staff app. */
const assignedItems = rows({ data_id: int, data_name: text })

/** An employee. Employees who use this app also have a user, which is a separate record. */
export const employee = defineKind(
  'employee',
  {
    real_name: text,
    sex: text,
    mobile: phone,
    department_id: idOf('department'),
    entry_time: date,
    status: { ...int, default: employeeStatuses.employed },
    sort_id: sortOrder,
    job_id: text,
    education: text,
    birthday: date,
    /** Calendar of the birthday: a code from `birthdayCalendars`. */
    birthday_type: int,
    address: text,
    id_code: text,
    urgent_contact: text,
    urgent_mobile: phone,
    remark: text,
    bank: text,
    bank_account: text,
    /** Picture of the payment QR code by which the employee receives money. */
    payment_image_path: text,
    attach_list: attachments,
    ...switches,
    // Set when the employee signs in to the staff app.
    has_bind_wx: serverOnly(int),
    headimgurl: serverOnly(text),
    nickname: serverOnly(text),
    payee_data_list: assignedItems,
    paytype_data_list: assignedItems,
    sponsor_data_list: assignedItems,
    project_data_list: assignedItems,
    incometype_data_list: assignedItems,
    expendituretype_data_list: assignedItems,
  },
  {
    title: '员工',
    dataset: 'staff',
    module: 'employee_list',
    required: { real_name: '请输入员工名称' },
    nameField: 'real_name',
    isActive: ({ status }) => status !== employeeStatuses.left,
    copyOverrides: () => ({ has_bind_wx: 0 }),
    searchFields: ['real_name', 'mobile'],
  },
)
export type Employee = StoredRecord<(typeof employee)['shape']>
