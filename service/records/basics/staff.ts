import { type StaffSwitch, staffSwitches } from '../../../src/shared/staffSwitches'
import { type Stored, attachments, code, date, idOf, kind, ours, phone, place, rows, text } from '../../books'

export const department = kind(
  'department',
  { department_name: text, remark: text, sort_id: code },
  {
    title: '部门',
    data: 'staff',
    module: 'department_list',
    required: { department_name: '名称不能为空' },
    called: 'department_name',
    search: ['department_name'],
  },
)
export type Department = Stored<(typeof department)['shape']>

const switches = Object.fromEntries(
  staffSwitches.map(({ field, start }) => [field, { ...code, empty: start }]),
) as Record<StaffSwitch, typeof code>

/** What somebody works with in the staff's own program: items of one sort of data. */
const chosen = rows({ data_id: code, data_name: text })

/** Somebody who works for the company. Whoever uses the app besides has a user of their own. */
export const employee = kind(
  'employee',
  {
    real_name: text,
    sex: text,
    mobile: phone,
    department_id: idOf('department'),
    entry_time: date,
    /** 1 in service, 2 left. */
    status: { ...code, empty: 1 },
    sort_id: place,
    job_id: text,
    education: text,
    birthday: date,
    /** 1 by the solar calendar, 2 by the lunar one. */
    birthday_type: code,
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
    has_bind_wx: ours(code),
    headimgurl: ours(text),
    nickname: ours(text),
    payee_data_list: chosen,
    paytype_data_list: chosen,
    sponsor_data_list: chosen,
    project_data_list: chosen,
    incometype_data_list: chosen,
    expendituretype_data_list: chosen,
  },
  {
    title: '员工',
    data: 'staff',
    module: 'employee_list',
    required: { real_name: '请输入员工名称' },
    called: 'real_name',
    copied: () => ({ has_bind_wx: 0 }),
    search: ['real_name', 'mobile'],
  },
)
export type Employee = Stored<(typeof employee)['shape']>
