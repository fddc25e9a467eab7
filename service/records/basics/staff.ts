import { type StaffSwitch, staffSwitches } from '../../../src/shared/staffSwitches'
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

/** What somebody works with in the staff's own program: items of one sort of data. */
const chosen = rows({ data_id: int, data_name: text })

/** Somebody who works for the company. Whoever uses the app besides has a user of their own. */
export const employee = defineKind(
  'employee',
  {
    real_name: text,
    sex: text,
    mobile: phone,
    department_id: idOf('department'),
    entry_time: date,
    /** 1 in service, 2 left. */
    status: { ...int, default: 1 },
    sort_id: sortOrder,
    job_id: text,
    education: text,
    birthday: date,
    /** 1 by the solar calendar, 2 by the lunar one. */
    birthday_type: int,
    address: text,
    id_code: text,
    urgent_contact: text,
    urgent_mobile: phone,
    remark: text,
    bank: text,
    bank_account: text,
    /** A picture of the code by which the person is paid. */
    payment_image_path: text,
    attach_list: attachments,
    ...switches,
    // Whoever signs in there binds an account.
    has_bind_wx: serverOnly(int),
    headimgurl: serverOnly(text),
    nickname: serverOnly(text),
    payee_data_list: chosen,
    paytype_data_list: chosen,
    sponsor_data_list: chosen,
    project_data_list: chosen,
    incometype_data_list: chosen,
    expendituretype_data_list: chosen,
  },
  {
    title: '员工',
    dataset: 'staff',
    module: 'employee_list',
    required: { real_name: '请输入员工名称' },
    nameField: 'real_name',
    copyOverrides: () => ({ has_bind_wx: 0 }),
    searchFields: ['real_name', 'mobile'],
  },
)
export type Employee = StoredRecord<(typeof employee)['shape']>
