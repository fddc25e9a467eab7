import type { AttachmentRecord } from '@/shared/attachments'
import type { Flag } from '@/shared/flagNames'
import { projectStatuses } from '@/shared/projects'
import { filterMenu } from '@/components/filters/filterMenu'

type Code = number | string

/** A row of the project list. */
export interface Project {
  id: number
  project_name: string
  begin_date: string
  end_date: string
  /** A code from `projectStatuses`. */
  status: Code
}
/** A project with all fields of its detail page. */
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

/** Returns whether a date is set. Services send 1900-01-01 for a missing date. */
export const hasDate = (date: string) => !!date && date !== '1900-01-01'

/** Returns a project's first and last day as a text; '' if one of them isn't set, as for shops. */
export const projectPeriod = ({ begin_date, end_date }: Pick<Project, 'begin_date' | 'end_date'>) =>
  hasDate(begin_date) && hasDate(end_date) ? `${begin_date} ~ ${end_date}` : ''

/** Filter menus of project lists: by status, and enabled or disabled. */
export const projectMenus = [
  filterMenu(
    '完成状态',
    'status',
    [-1, '全部'],
    [projectStatuses.running, '进行中'],
    [projectStatuses.completed, '完成'],
  ),
  filterMenu('启用状态', 'is_enabled', [99, '全部'], [1, '启用'], [0, '暂停']),
]

/** Reload flags of all changes that affect the profit or the used budget of projects. */
export const projectFigureFlags: Flag[] = [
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
