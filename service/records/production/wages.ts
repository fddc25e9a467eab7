import type { ModuleKey } from '../../../src/shared/rights'
import { payStatuses, wageLineStatuses } from '../../../src/shared/wages'
import {
  type BaseRecord,
  type Book,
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
import { employeeDepartment, staffPayFields } from '../deals/commissions'

// What the company owes its staff for their work. Payrolls are created in the desktop edition; this service only reads them.

/** One employee's line in the payroll of a month. */
export const payroll = defineKind(
  'payroll',
  { ...staffPayFields, year_month: text, name: text, paid_amount: money, amount_balance: money },
  {
    title: '工资',
    dataset: 'wages',
    hasPeriodLocks: true,
    module: 'payroll_list',
    isStaffRecord: true,
    searchFields: ['employee_name', 'name'],
    deriveFields: (record, book) => ({
      ...employeeDepartment(record, book),
      amount_balance: record.amount - record.paid_amount,
      status: record.paid_amount >= record.amount ? payStatuses.paid : payStatuses.unpaid,
    }),
  },
)

/** Reported work on a wage sheet. */
const paidWorkFields = {
  ...staffPayFields,
  /** Exact amount of the work, in yuan. `wage` is the same rounded to cents, so that the sums of lists are correct. */
  amount: price,
  wage: money,
  work_id: int,
  task_no: text,
  process_name: text,
  product_name: text,
  produce_quantity: quantity,
  unit_price: price,
  status: { ...int, default: wageLineStatuses.notOnPayroll },
}
const deriveWageFields = (line: BaseRecord & { employee_id: number; amount: number }, book: Book) => ({
  ...employeeDepartment(line, book),
  wage: round(line.amount),
})
const paidWorkOptions = {
  dataset: 'wages',
  amount: 'wage',
  deriveFields: deriveWageFields,
  module: 'payroll_list',
  isStaffRecord: true,
  effects: ({ work_id: item }: { work_id: number }): Effect[] =>
    item ? [{ ledger: 'unpaid', item, quantity: -1 }] : [],
} as const

export const piecework = defineKind(
  'piecework',
  { ...paidWorkFields, piece_quantity: quantity },
  { ...paidWorkOptions, title: '计件工资', searchFields: ['employee_name', 'product_name', 'remark'] },
)
export const timework = defineKind(
  'timework',
  { ...paidWorkFields, work_hour: quantity, total_work_hour: quantity },
  { ...paidWorkOptions, title: '计时工资', searchFields: ['employee_name', 'product_name', 'remark'] },
)

/**
 * Declares a kind of wage sheet. Each piece of work that a sheet pays is a line of it. `dateError`: message for a missing
 * date.
 */
const defineWageSheet = (name: string, title: string, module: ModuleKey, dateError: string) =>
  defineKind(
    name,
    {
      /** Assigned when the sheet is created. */
      sheet_no: text,
      date,
      project_id: idOf('project'),
      project_name: text,
      remark: text,
      /** Names of the employees that it pays. */
      employees: text,
      attach_list: attachments,
    },
    {
      title,
      dataset: 'wages',
      module,
      number: 'sheet_no',
      nameField: 'sheet_no',
      required: { date: dateError },
      searchFields: ['sheet_no', 'employees', 'project_name', 'remark'],
    },
  )
export const pieceworkSheet = defineWageSheet(
  'pieceworkSheet',
  '计件工资单',
  'production_piecework',
  '日期不能为空',
)
export const timeworkSheet = defineWageSheet(
  'timeworkSheet',
  '计时工资单',
  'production_timework',
  '计时日期不能为空',
)
export type WageSheet = StoredRecord<(typeof pieceworkSheet)['shape']>

/** Returns the number of the wage sheet that pays a piece of reported work, or '' if none does. */
export function findWageSheetNumber({ withHiddenRecords: book }: Book, workId: number): string {
  const [sheet] = book.query<{ number: string }>(
    `select sheet.number from effects payment join records line on line.id = payment.record
       join records sheet on sheet.id = line.owner_id
     where payment.book = @book and ledger = 'unpaid' and item = @workId and payment.quantity < 0`,
    { workId },
  )
  return sheet?.number ?? ''
}
