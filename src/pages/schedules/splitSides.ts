import type { Flag } from '@/shared/flagNames'
import { choiceFields } from '@/components/rows/records'

// Income and expenses are spread over periods, receivables and payables settled in instalments. This is all that differs.

export interface SplitSide {
  action: string
  word: '分摊' | '分期'
  flag: Flag
  /** What the hand-over calls its first date, and the request that of each part. */
  date: 'income_date' | 'expenditure_date' | 'account_period'
  /** What the request calls an amount, and its description. */
  amount: 'money' | 'amount'
  detail: 'detail' | 'remark'
  /** What the request takes out of the hand-over as it is. */
  fields: readonly string[]
}

const common = [
  'is_need_invoice',
  ...choiceFields('category', 'payee', 'payee_project', 'project', 'department'),
  'attach_id',
  'attach_filename',
  'attach_filepath',
  'attach_filesize',
]
const spread = {
  word: '分摊',
  amount: 'money',
  detail: 'detail',
  fields: [...common, ...choiceFields('paytype', 'sponsor'), 'category_id2', 'category_name2', 'tags'],
} as const
const settled = {
  word: '分期',
  date: 'account_period',
  amount: 'amount',
  detail: 'remark',
  fields: [...common, 'account_period', 'remark'],
} as const

export const splitSides = {
  income: { ...spread, action: 'SaveDivideIncome', date: 'income_date', flag: 'sync_income_bill' },
  expense: {
    ...spread,
    action: 'SaveDivideExpenditure',
    date: 'expenditure_date',
    flag: 'sync_spend_bill',
  },
  receivable: { ...settled, action: 'SaveDivideReceivable', flag: 'sync_receivable' },
  payable: { ...settled, action: 'SaveDividePayable', flag: 'sync_pay' },
} satisfies Record<string, SplitSide>
