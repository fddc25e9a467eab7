import type { AttachmentRecord } from '@/shared/attachments'
import { type StaffSwitch, staffSwitches } from '@/shared/staffSwitches'

type Code = number | string

/** What the form of a new record starts with. */
export const newEmployee = () => ({
  real_name: '',
  sex: '',
  status: 1 as Code,
  entry_time: '',
  mobile: '',
  education: '',
  birthday: '',
  /** 1 by the solar calendar, 2 by the lunar one. */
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

/** Somebody on the company's books, as the service tells of them. */
export interface Employee extends ReturnType<typeof newEmployee> {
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

/** What somebody works with in the staff's own program: each sort of data with the code of its pages. */
export const dataScopes = [
  { classifyType: 1, list: 'payee_data_list', label: '来往单位' },
  { classifyType: 2, list: 'paytype_data_list', label: '支付账户' },
  { classifyType: 3, list: 'sponsor_data_list', label: '经手人' },
  { classifyType: 5, list: 'project_data_list', label: '项目' },
  { classifyType: 6, list: 'incometype_data_list', label: '收入分类' },
  { classifyType: 7, list: 'expendituretype_data_list', label: '支出分类' },
] as const
export type Scoped = Partial<Record<(typeof dataScopes)[number]['list'], { data_name: string }[]>>
