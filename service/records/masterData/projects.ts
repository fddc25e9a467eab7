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

const enabledByDefault: typeof int = { ...int, default: 1 }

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
    /** 1 in progress, 2 completed. */
    status: enabledByDefault,
    /** 0: disabled, pickers no longer offer it. */
    is_enabled: enabledByDefault,
    /** Position of a new project in the list: 2 first, 1 last, 3 by its `sort_id`. */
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
    searchFields: ['project_name', 'director_name', 'remark'],
    unversionedFields: ['sort_id'],
  },
)
export type Project = StoredRecord<(typeof project)['shape']>
