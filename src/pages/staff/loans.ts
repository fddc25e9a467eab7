import type { Fields, Reply } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { filterMenu } from '@/components/filters/filterMenu'
import type { ListRecord } from '@/components/listItems/listItem'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { usePage } from '@/shell/pages'

// Employee loans and petty cash use the same pages. Their texts and codes differ.

/** Texts for records that pay money to the employee (`op_type` 1) or back (2). */
interface LoanDirection {
  buttonText: string
  title: string
  amountLabel: string
}
export interface LoanConfig {
  come_loan_type: 1 | 2
  title: string
  /** Labels of the totals. */
  totalLabels: [balance: string, paidOut: string, paidBack: string]
  /** Label of an employee's balance. */
  balanceLabel: string
  pendingRequestsLabel: string
  directions: Record<1 | 2, LoanDirection>
  listTitle: string
  detailTitle: string
  /** Categories of records, with the texts of their filter and search field. */
  categories: [number, string][]
  categoryMenuTitle: string
  categoryField: { label: string; placeholder: string }
  requestTexts: { list: string; detail: string; transfer: string; linked: string }
}

const loanConfigs: Record<1 | 2, LoanConfig> = {
  1: {
    come_loan_type: 1,
    title: '员工借款',
    totalLabels: ['待还款总额', '借款总额', '已还款总额'],
    balanceLabel: '借款余额',
    pendingRequestsLabel: '员工待审批备借款',
    directions: {
      1: { buttonText: '新增借款', title: '借款', amountLabel: '借款金额' },
      2: { buttonText: '员工还款', title: '还款', amountLabel: '还款金额' },
    },
    listTitle: '借款明细',
    detailTitle: '借款详情',
    categories: [
      [1, '借款'],
      [2, '还款'],
    ],
    categoryMenuTitle: '借款金类型',
    categoryField: { label: '借款类别', placeholder: '请选择借款类别' },
    requestTexts: {
      list: '借款申请列表',
      detail: '员工申请借款详情',
      transfer: '转为借款',
      linked: '关联借款',
    },
  },
  2: {
    come_loan_type: 2,
    title: '员工备用金',
    totalLabels: ['待归还总额', '备用金取用总额', '已归还总额'],
    balanceLabel: '备用金余额',
    pendingRequestsLabel: '员工待审批备用金',
    directions: {
      1: { buttonText: '取用备用金', title: '取用备用金', amountLabel: '取用金额' },
      2: { buttonText: '归还备用金', title: '归还备用金', amountLabel: '归还金额' },
    },
    listTitle: '备用金明细',
    detailTitle: '备用金详情',
    categories: [
      [3, '取用备用金'],
      [4, '报销备用金'],
      [5, '归还备用金'],
    ],
    categoryMenuTitle: '备用金类型',
    categoryField: { label: '备用金类别', placeholder: '请选择备用金' },
    requestTexts: {
      list: '备用金申请列表',
      detail: '员工申请备用金详情',
      transfer: '转为备用金',
      linked: '关联备用金',
    },
  },
}

/** Returns the texts for the page's query: petty cash for `come_loan_type` 2, otherwise loans. */
export const useLoanConfig = () => loanConfigs[usePage().query.come_loan_type === '2' ? 2 : 1]

/** Returns the texts for a page about fund requests: loans for `come_loan_type` 1, otherwise petty cash. */
export const useFundRequestConfig = () => loanConfigs[usePage().query.come_loan_type === '1' ? 1 : 2]

export const loanStatusOptions: [number, string][] = [
  [1, '待审核'],
  [2, '审核驳回'],
  [3, '已审核'],
]
/** Returns the filter menus for a list of employee loans or petty cash: category and approval status. */
export const loanFilterMenus = ({ categoryMenuTitle, categories }: LoanConfig) => [
  filterMenu(categoryMenuTitle, 'category_id', [-1, '全部'], ...categories),
  filterMenu('全部状态', 'status', [-1, '全部状态'], ...loanStatusOptions),
]

/** Loads a paged list of employee loans or petty cash. `filter` returns the request fields that filter the list. */
export const useLoanList = (
  { come_loan_type: loan_type }: LoanConfig,
  filter: () => Fields,
  options: Partial<ListOptions<ListRecord>> = {},
) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: 'GetLoanList',
    rows: 'LoanList',
    fields: () => ({ loan_type, ...filter() }),
    flags: ['loan_manage', 'sync_spend_bill'], // an expense can use petty cash
    refused: { state: 'nodata' },
    ...options,
  })

/**
 * Returns the totals above a list of employee loans or petty cash, as props for `<SumHead>`. `reply` is the `firstReply` of
 * the list.
 */
export const loanTotals = ({ totalLabels: [balance, paidOut, paidBack] }: LoanConfig, reply?: Reply) => ({
  label: balance,
  sum: reply?.total_torepaid_amount,
  parts: [
    [paidOut, reply?.total_loan_amount],
    [paidBack, reply?.total_repayment_amount],
  ] as [string, unknown][],
})

/** Returns whether records of this category pay money to the employee. */
export const isPayout = (category_id: unknown) => ['1', '3'].includes(String(category_id))
