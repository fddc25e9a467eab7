import type { AttachmentRecord } from '@/shared/attachments'
import { type StaffSwitch, staffSwitches } from '@/shared/staffSwitches'
import { employeeScopeCodes } from '@/shared/users'
import { employeeStatuses } from '@/shared/staff'

type Code = number | string

/** Returns the form fields of a new employee. */
export const emptyEmployeeForm = () => ({
  real_name: '',
  sex: '',
  status: employeeStatuses.employed as Code,
  entry_time: '',
  mobile: '',
  education: '',
  birthday: '',
  /** A code from `birthdayCalendars`, or 0. */
  birthday_type: 0 as Code,
  address: '',
  id_code: '',
  urgent_contact: '',
  urgent_mobile: '',
  remark: '',
  sort_id: '99' as Code,
  job_id: '',
  bank: '',
  bank_account: '',
  ...(Object.fromEntries(staffSwitches.map(({ field, start }) => [field, start])) as Record<
    StaffSwitch,
    Code
  >),
})

/** An employee as the service returns him. */
export interface EmployeeInfo extends ReturnType<typeof emptyEmployeeForm> {
  id: number
  department_id: Code
  department_name: string
  payment_image_path: string
  attach_list: AttachmentRecord[]
  has_bind_wx: Code
  headimgurl: string
  nickname: string
  qrcodeimage: string
}

/**
 * The data that an employee can use in the employee app: per type of record, the code of its pages (`classifyType`) and the
 * field with the selected records. An empty selection allows all.
 */
export const dataScopes = [
  { classifyType: employeeScopeCodes.counterparties, list: 'payee_data_list', label: '来往单位' },
  { classifyType: employeeScopeCodes.accounts, list: 'paytype_data_list', label: '支付账户' },
  { classifyType: employeeScopeCodes.handlers, list: 'sponsor_data_list', label: '经手人' },
  { classifyType: employeeScopeCodes.projects, list: 'project_data_list', label: '项目' },
  { classifyType: employeeScopeCodes.incomeCategories, list: 'incometype_data_list', label: '收入分类' },
  {
    classifyType: employeeScopeCodes.expenseCategories,
    list: 'expendituretype_data_list',
    label: '支出分类',
  },
] as const
export type DataScopes = Partial<Record<(typeof dataScopes)[number]['list'], { data_name: string }[]>>
