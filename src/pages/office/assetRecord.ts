import type { AttachRecord } from '@/common/attachments'

/** Something of the company's fixed assets. */
export interface Asset {
  id: number
  asset_name: string
  category_id: number
  category_name: string
  quantity: number | string
  unit: string
  original_value: string
  asset_no: string
  specific: string
  employee_id: number
  employee_name: string
  remark: string
  add_time: string
  attach_list: AttachRecord[]
  action_list: { edit: number; delete: number }
}
