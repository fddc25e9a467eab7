import { type Flag, sync_income_bill, sync_spend_bill } from '@/common/flagNames'
import { FinanceServiceUrl } from '@/common/services'
import type { ListRecord } from '@/components/listItems/listItem'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { type Side, sides } from './entrySides'

/** What the lists of income and expense bills differ in, besides what their entry does. */
export interface ListSide extends Side {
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

export const listSides: Record<keyof typeof sides, ListSide> = {
  income: {
    ...sides.income,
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
    ...sides.spend,
    list: 'GetExpenditureList',
    rows: 'ExpenditureList',
    flag: sync_spend_bill,
    filterFlag: 'sync_spend_select_tag',
    cache: 'spendList',
    failed: 'toast',
    searchType: 2,
    categoryQuery: 'selectBillSpendId',
  },
}

export const useBillList = ({ list, rows, flag }: ListSide, options: Partial<ListOptions<ListRecord>>) =>
  usePagedList<ListRecord>({
    service: FinanceServiceUrl,
    action: list,
    rows,
    flags: flag,
    pullDown: true,
    ...options,
  })
