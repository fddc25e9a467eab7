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

// A timed task holds an income, an expense, a receivable or a payable to come, and the rule by which it comes again and
// again. For each day of the rule it has an instalment: the record as it will be booked on that day.

/** A plan keeps nobody from deleting what it names; then it can't be booked until it names something else. */
const planned = (kinds: string | string[]) => idOf(kinds, { isWeak: true, whenCleared: 'needed' })
const categories = ['incometype', 'expendituretype', 'receivabletype', 'payabletype']

/** The record to come. */
export const template = {
  amount: money,
  category_id: planned(categories.map((type) => `category.${type}`)),
  category_name: text,
  category_id2: planned(['category.incometype', 'category.expendituretype']),
  category_name2: text,
  paytype_id: planned('account'),
  paytype_name: text,
  charge_id: planned('chargeRule'),
  charge_amount: money,
  sponsor_id: planned(['category.sponsor', 'employee']),
  sponsor_name: text,
  payee_id: planned('counterparty'),
  payee_name: text,
  payee_project_id: planned('subUnit'),
  payee_project_name: text,
  project_id: planned('project'),
  project_name: text,
  department_id: planned('department'),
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
    ...template,
    rule_mode: int,
    frequency: int,
    day_of_week: text,
    repeat_day: int,
    start_time: date,
    end_time: date,
  },
  { title: '定时任务', dataset: 'timing', module: 'timing_list', type: 'timing_type' },
)

/** An instalment waits for its day; is booked; or could not be booked, and is tried again. */
export const states = { waiting: 1, booked: 2, refused: 3 }
export const notBooked = { not: states.booked }

export const timingDetail = defineKind(
  'timingDetail',
  {
    timing_id: int,
    timing_type: int,
    ...template,
    date,
    /** When a receivable or payable falls due. */
    account_period: date,
    status: { ...int, default: states.waiting },
    /** Why it could not be booked. */
    trouble: text,
    /** The record that it was booked as. */
    booked_id: int,
  },
  {
    dataset: 'timing',
    module: 'timing_list',
    type: 'timing_type',
    task_id: 'timing_id',
    lockReason: ({ status }) => (status === states.booked ? '该期账单已记账,不能修改或删除' : undefined),
  },
)
export type Instalment = StoredRecord<(typeof timingDetail)['shape']>
