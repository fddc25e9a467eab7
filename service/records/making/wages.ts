import type { ModuleKey } from '../../../src/shared/rights'
import {
  type Effect,
  type StoredRecord,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  money,
  price,
  quantity,
  round,
  text,
} from '../../core'
import { owedToStaff } from '../deals/commission'

// What the company owes its staff for their work. The desktop edition makes the payroll; here it is read.

/** Somebody's line of a month's payroll sheet. */
export const payroll = defineKind(
  'payroll',
  { ...owedToStaff, year_month: text, name: text, paid_amount: money, amount_balance: money },
  {
    title: '工资',
    dataset: 'wages',
    hasPeriodLocks: true,
    module: 'payroll_list',
    isStaffRecord: true,
    searchFields: ['employee_name', 'name'],
    deriveFields: ({ amount, paid_amount }) => ({
      amount_balance: amount - paid_amount,
      status: paid_amount >= amount ? 2 : 1,
    }),
  },
)

/** Reported work that a sheet pays, by the piece or by the hour: 1 on a payroll sheet, 2 not yet. */
const paidWork = {
  ...owedToStaff,
  /** What the work comes to, to the last digit, and what of that is paid: whole cents, so that lists add up. */
  amount: price,
  wage: money,
  work_id: int,
  task_no: text,
  process_name: text,
  product_name: text,
  produce_quantity: quantity,
  unit_price: price,
  status: { ...int, default: 2 },
}
const wageOf = ({ amount }: { amount: number }) => ({ wage: round(amount) })
const paying = {
  dataset: 'wages',
  amount: 'wage',
  deriveFields: wageOf,
  migrateFields: wageOf,
  module: 'payroll_list',
  isStaffRecord: true,
  effects: ({ work_id: item }: { work_id: number }): Effect[] =>
    item ? [{ ledger: 'unpaid', item, quantity: -1 }] : [],
} as const

export const piecework = defineKind(
  'piecework',
  { ...paidWork, piece_quantity: quantity },
  { ...paying, title: '计件工资', searchFields: ['employee_name', 'product_name', 'remark'] },
)
export const timework = defineKind(
  'timework',
  { ...paidWork, work_hour: quantity, total_work_hour: quantity },
  { ...paying, title: '计时工资', searchFields: ['employee_name', 'product_name', 'remark'] },
)

/** What was done is paid by sheets, each with a line for every piece of reported work. */
const sheet = (name: string, title: string, module: ModuleKey, undated: string) =>
  defineKind(
    name,
    {
      /** Given once, and kept. */
      sheet_no: text,
      date,
      project_id: idOf('project'),
      project_name: text,
      remark: text,
      /** Whom it pays. */
      employees: text,
      attach_list: attachments,
    },
    {
      title,
      dataset: 'wages',
      module,
      number: 'sheet_no',
      nameField: 'sheet_no',
      required: { date: undated },
      searchFields: ['sheet_no', 'employees', 'project_name', 'remark'],
    },
  )
export const pieceworkSheet = sheet('pieceworkSheet', '计件工资单', 'production_piecework', '日期不能为空')
export const timeworkSheet = sheet('timeworkSheet', '计时工资单', 'production_timework', '计时日期不能为空')
export type WageSheet = StoredRecord<(typeof pieceworkSheet)['shape']>
