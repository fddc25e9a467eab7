import {
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  money,
  text,
} from '../../core'

// A schedule (定时任务) books an income, an expense, a receivable or a payable again and again. For each of its dates it has an
// occurrence: the record as it will be booked on that day.

/**
 * Reference that doesn't prevent the deletion of a record. After the deletion, the schedule can't be booked until the user
 * chooses another record.
 */
const weakReference = (kinds: string | string[]) => idOf(kinds, { isWeak: true, whenCleared: 'needed' })
const categories = ['incometype', 'expendituretype', 'receivabletype', 'payabletype']

/** The fields of the record that will be booked. */
export const scheduledRecordFields = {
  amount: money,
  category_id: weakReference(categories.map((type) => `category.${type}`)),
  category_name: text,
  category_id2: weakReference(['category.incometype', 'category.expendituretype']),
  category_name2: text,
  paytype_id: weakReference('account'),
  paytype_name: text,
  charge_id: weakReference('chargeRule'),
  charge_amount: money,
  sponsor_id: weakReference(['category.sponsor', 'employee']),
  sponsor_name: text,
  payee_id: weakReference('counterparty'),
  payee_name: text,
  payee_project_id: weakReference('subUnit'),
  payee_project_name: text,
  project_id: weakReference('project'),
  project_name: text,
  department_id: weakReference('department'),
  department_name: text,
  detail: text,
  tags: text,
  is_need_invoice: int,
  attach_list: attachments,
  answers: customFieldValues,
}

export const timing = defineKind(
  'timing',
  {
    /** 1 income, 2 expense, 3 receivable, 4 payable. */
    timing_type: int,
    ...scheduledRecordFields,
    rule_mode: int,
    frequency: int,
    day_of_week: text,
    repeat_day: int,
    start_time: date,
    end_time: date,
  },
  { title: '定时任务', dataset: 'timing', module: 'timing_list', type: 'timing_type' },
)

/** Status of an occurrence (`status`). One that couldn't be booked (`refused`) is tried again. */
export const occurrenceStatuses = { waiting: 1, booked: 2, refused: 3 }
export const notBookedFilter = { not: occurrenceStatuses.booked }

export const timingDetail = defineKind(
  'timingDetail',
  {
    timing_id: int,
    timing_type: int,
    ...scheduledRecordFields,
    date,
    /** Due date of a receivable or payable. */
    account_period: date,
    status: { ...int, default: occurrenceStatuses.waiting },
    /** Why the occurrence couldn't be booked. */
    trouble: text,
    /** Id of the record that was booked. */
    booked_id: int,
  },
  {
    dataset: 'timing',
    module: 'timing_list',
    type: 'timing_type',
    task_id: 'timing_id',
    lockReason: ({ status }) =>
      status === occurrenceStatuses.booked ? '该期账单已记账,不能修改或删除' : undefined,
  },
)
export type Occurrence = StoredRecord<(typeof timingDetail)['shape']>
