import { projectStatuses } from '../../../src/shared/projects'
import {
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  money,
  periodLock,
  periodLockTypes,
  serverOnly,
  sortOrder,
  text,
} from '../../core'

/**
 * A project, to which bills, orders and expense claims can be assigned, to report its costs and income. A shop is a project
 * with `is_shop` 1.
 */
export const project = defineKind(
  'project',
  {
    project_name: text,
    begin_date: date,
    end_date: date,
    director_id: idOf('employee', { isWeak: true }),
    director_name: text,
    status: { ...int, default: projectStatuses.running },
    /** 0: disabled, pickers no longer offer it. */
    is_enabled: { ...int, default: 1 },
    /** Position of a new project in the list: a code from `projectPositions`. */
    position: int,
    sort_id: sortOrder,
    is_shop: int,
    // Only for shops.
    project_name_short: text,
    contact_number: text,
    business_hours: text,
    address: text,
    /** Budget in yuan; 0 for none. */
    budget: serverOnly(money),
    remark: text,
    attach_list: attachments,
    answers: customFieldValues,
  },
  {
    title: '项目',
    dataset: 'project',
    module: 'project_list',
    moduleOf: ({ is_shop }) => (Number(is_shop) === 1 ? 'shop_list' : 'project_list'),
    required: { project_name: '请填写项目名称' },
    nameField: 'project_name',
    isActive: ({ id, is_enabled }, book) =>
      is_enabled === 1 && !book.first(periodLock, { type: periodLockTypes.project, project_id: id }),
    searchFields: ['project_name', 'director_name', 'remark'],
    unversionedFields: ['sort_id'],
  },
)
export type Project = StoredRecord<(typeof project)['shape']>
