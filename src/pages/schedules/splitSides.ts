import type { Flag } from '@/shared/flagNames'
import { pickerFieldNames } from '@/components/rows/recordPickers'

// What differs between the pages that split an amount: income and expenses are spread over periods (分摊), receivables and
// payables are settled in instalments (分期).

export interface SplitSide {
  action: string
  label: '分摊' | '分期'
  flag: Flag
  /** Field of the first date in the data from the form, and of the date of each part in the request. */
  dateField: 'income_date' | 'expenditure_date' | 'account_period'
  /** Request field of the total and of the amount of each part. */
  amountField: 'money' | 'amount'
  /** Request field of the description of each part. */
  detailField: 'detail' | 'remark'
  /** Fields that the request takes from the form without a change. */
  copiedFields: readonly string[]
}

const common = [
  'is_need_invoice',
  ...pickerFieldNames('category', 'payee', 'payee_project', 'project', 'department'),
  'attach_id',
  'attach_filename',
  'attach_filepath',
  'attach_filesize',
]
const spreadSide = {
  label: '分摊',
  amountField: 'money',
  detailField: 'detail',
  copiedFields: [
    ...common,
    ...pickerFieldNames('paytype', 'sponsor'),
    'category_id2',
    'category_name2',
    'tags',
  ],
} as const
const instalmentSide = {
  label: '分期',
  dateField: 'account_period',
  amountField: 'amount',
  detailField: 'remark',
  copiedFields: [...common, 'account_period', 'remark'],
} as const

export const splitSides = {
  income: { ...spreadSide, action: 'SaveDivideIncome', dateField: 'income_date', flag: 'sync_income_bill' },
  expense: {
    ...spreadSide,
    action: 'SaveDivideExpenditure',
    dateField: 'expenditure_date',
    flag: 'sync_spend_bill',
  },
  receivable: { ...instalmentSide, action: 'SaveDivideReceivable', flag: 'sync_receivable' },
  payable: { ...instalmentSide, action: 'SaveDividePayable', flag: 'sync_pay' },
} satisfies Record<string, SplitSide>
