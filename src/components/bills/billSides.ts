import { type Flag, sync_income_bill, sync_spend_bill } from '@/shared/flagNames'
import type { PageName } from '@/shell/pages'

/** What the lists of income and expense bills differ in. */
export interface BillSide {
  bill_type: 0 | 1
  what: '收入' | '支出'
  date: 'income_date' | 'expenditure_date'
  /** Its categories, in requests and for their picker. */
  categories: 'incometype' | 'expendituretype'
  classifyType: 1 | 2
  /** Paid by what the counterparty has paid, or was paid, in advance. */
  advance: { id: -1 | -2; name: string }
  entry: PageName
  list: 'GetIncomeList' | 'GetExpenditureList'
  /** The reply's field with the bills. */
  rows: 'IncomeList' | 'ExpenditureList'
  /** Raised when such a bill was changed; the other when all that the filters offer was. */
  flag: Flag
  filterFlag: Flag
  /** Where the first page is kept, to be shown at once when the list opens again. */
  cache: string
  /** Whether a failed request is told besides the offer to try again. */
  failed: 'toast' | 'silent'
  /** The search form's name for the kind, and the form's for the category that results are of. */
  searchType: 1 | 2
  categoryQuery: string
}

export const billSides = {
  income: {
    bill_type: 0,
    what: '收入',
    date: 'income_date',
    categories: 'incometype',
    classifyType: 1,
    advance: { id: -1, name: '预收账户' },
    entry: 'addIncomeBill',
    list: 'GetIncomeList',
    rows: 'IncomeList',
    flag: sync_income_bill,
    filterFlag: 'sync_income_select_tag',
    cache: 'incomeList',
    failed: 'silent',
    searchType: 1,
    categoryQuery: 'selectBillIncomeId',
  },
  spend: {
    bill_type: 1,
    what: '支出',
    date: 'expenditure_date',
    categories: 'expendituretype',
    classifyType: 2,
    advance: { id: -2, name: '预付账户' },
    entry: 'addSpendBill',
    list: 'GetExpenditureList',
    rows: 'ExpenditureList',
    flag: sync_spend_bill,
    filterFlag: 'sync_spend_select_tag',
    cache: 'spendList',
    failed: 'toast',
    searchType: 2,
    categoryQuery: 'selectBillSpendId',
  },
} satisfies Record<string, BillSide>
