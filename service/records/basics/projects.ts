import {
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  money,
  serverOnly,
  sortOrder,
  text,
} from '../../core'

/** On unless somebody says otherwise. */
const on: typeof int = { ...int, default: 1 }

/** What bills, orders and claims are tagged with, to see what it cost and brought. A shop is one with `is_shop` 1. */
export const project = defineKind(
  'project',
  {
    project_name: text,
    begin_date: date,
    end_date: date,
    director_id: idOf('employee', { isWeak: true }),
    director_name: text,
    /** 1 in progress, 2 completed. */
    status: on,
    /** 0 stopped: no longer offered. */
    is_enabled: on,
    /** Where a new one was put: 2 first, 1 last, 3 at its `sort_id`. */
    position: int,
    sort_id: sortOrder,
    is_shop: int,
    // What only shops have.
    project_name_short: text,
    contact_number: text,
    business_hours: text,
    address: text,
    /** What it may cost; 0 for no budget. */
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
    searchFields: ['project_name', 'director_name', 'remark'],
    unversionedFields: ['sort_id'],
  },
)
export type Project = StoredRecord<(typeof project)['shape']>
