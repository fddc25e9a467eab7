import { type Flag, sync_income_bill, sync_spend_bill } from '@/shared/flagNames'
import { categoryTypeCodes, type CategoryTypeCode } from '@/shared/categoryTypes'
import { pseudoAccountIds } from '@/shared/accounts'
import { type BillSearchType, billSearchTypes } from '@/components/searchForm/searchTypes'
import { billTypes, type BillType } from '@/common/recordPages'
import type { PageName } from '@/shell/pages'

/** Labels, pages and actions that differ between income and expense bills. */
export interface BillSide {
  bill_type: BillType
  label: '收入' | '支出'
  dateField: 'income_date' | 'expenditure_date'
  /** Name of the list of categories in requests, and its number for the category picker. */
  categoryType: 'incometype' | 'expendituretype'
  classifyType: CategoryTypeCode
  /** The pseudo account of bills that are paid from the counterparty's advance. */
  advanceAccount: {
    id: typeof pseudoAccountIds.advanceReceived | typeof pseudoAccountIds.advancePaid
    name: string
  }
  entryPage: PageName
  listAction: 'GetIncomeList' | 'GetExpenditureList'
  /** Reply field with the bills. */
  listField: 'IncomeList' | 'ExpenditureList'
  /** Event that is raised when such a bill was changed. */
  flag: Flag
  /** Event that is raised when the options of the filters were changed. */
  filterFlag: Flag
  /** Storage key of the first page of the list, which is shown at once when the list opens again. */
  cacheKey: string
  /** Whether a failed request also shows a message. */
  failureMessage: 'toast' | 'silent'
  /** `searchType` of the search form. */
  searchType: BillSearchType
  /** Query field with the category, for the page of search results. */
  categoryParam: string
}

export const billSides = {
  income: {
    bill_type: billTypes.income,
    label: '收入',
    dateField: 'income_date',
    categoryType: 'incometype',
    classifyType: categoryTypeCodes.income,
    advanceAccount: { id: pseudoAccountIds.advanceReceived, name: '预收账户' },
    entryPage: 'addIncomeBill',
    listAction: 'GetIncomeList',
    listField: 'IncomeList',
    flag: sync_income_bill,
    filterFlag: 'sync_income_select_tag',
    cacheKey: 'incomeList',
    failureMessage: 'silent',
    searchType: billSearchTypes.income,
    categoryParam: 'selectBillIncomeId',
  },
  spend: {
    bill_type: billTypes.expense,
    label: '支出',
    dateField: 'expenditure_date',
    categoryType: 'expendituretype',
    classifyType: categoryTypeCodes.expense,
    advanceAccount: { id: pseudoAccountIds.advancePaid, name: '预付账户' },
    entryPage: 'addSpendBill',
    listAction: 'GetExpenditureList',
    listField: 'ExpenditureList',
    flag: sync_spend_bill,
    filterFlag: 'sync_spend_select_tag',
    cacheKey: 'spendList',
    failureMessage: 'toast',
    searchType: billSearchTypes.expense,
    categoryParam: 'selectBillSpendId',
  },
} satisfies Record<string, BillSide>
