import type { AttachmentRecord } from '@/shared/attachments'
import type { Flag } from '@/shared/flagNames'
import { menu } from '@/components/filters/menu'

type Code = number | string

/** A project as lists show it. */
export interface Project {
  id: number
  project_name: string
  begin_date: string
  end_date: string
  /** 1 in progress, 2 completed. */
  status: Code
}
/** The whole record. */
export interface ProjectInfo extends Project {
  director_id: Code
  director_name: string
  is_enabled: Code
  sort_id: Code
  position: Code
  remark: string
  attach_list: AttachmentRecord[]
  attribute_list: { field_title: string; field_value: string }[]
}

/** What services send for a date that was never set. */
export const isDate = (date: string) => !!date && date !== '1900-01-01'

/** From its first to its last day; '' where no dates were ever set, as for shops. */
export const periodOf = ({ begin_date, end_date }: Pick<Project, 'begin_date' | 'end_date'>) =>
  isDate(begin_date) && isDate(end_date) ? `${begin_date} ~ ${end_date}` : ''

export const projectMenus = [
  menu('完成状态', 'status', [-1, '全部'], [1, '进行中'], [2, '完成']),
  menu('启用状态', 'is_enabled', [99, '全部'], [1, '启用'], [0, '暂停']),
]

/** Raised by whatever changes what projects have earned and used. */
export const figureFlags: Flag[] = [
  'sync_income_bill_project',
  'sync_spend_bill_project',
  'sync_pay_project',
  'sync_receivable_project',
  'sync_income_bill',
  'sync_spend_bill',
  'sync_pay',
  'sync_receivable',
  'sync_declare',
  'update_purchase_list',
]
