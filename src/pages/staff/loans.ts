import type { Fields, Reply } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import {
  loanTypes,
  type LoanType,
  loanCategoryIds,
  loanDirections,
  type LoanDirectionCode,
} from '@/shared/loans'
import { auditStatuses } from '@/shared/approvals'
import { filterMenu } from '@/components/filters/filterMenu'
import type { ListRecord } from '@/components/listItems/listItem'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { usePage } from '@/shell/pages'

// Employee loans and petty cash use the same pages. Their texts and codes differ.

/** Texts for records that pay money to the employee or back. */
interface LoanDirection {
  buttonText: string
  title: string
  amountLabel: string
}
export interface LoanConfig {
  come_loan_type: LoanType
  title: string
  /** Labels of the totals. */
  totalLabels: [balance: string, paidOut: string, paidBack: string]
  /** Label of an employee's balance. */
  balanceLabel: string
  pendingRequestsLabel: string
  directions: Record<LoanDirectionCode, LoanDirection>
  listTitle: string
  detailTitle: string
  /** Categories of records, with the texts of their filter and search field. */
  categories: [number, string][]
  categoryMenuTitle: string
  categoryField: { label: string; placeholder: string }
  requestTexts: { list: string; detail: string; transfer: string; linked: string }
}

const loanConfigs: Record<LoanType, LoanConfig> = {
  [loanTypes.loan]: {
    come_loan_type: loanTypes.loan,
    title: '员工借款',
    totalLabels: ['待还款总额', '借款总额', '已还款总额'],
    balanceLabel: '借款余额',
    pendingRequestsLabel: '员工待审批备借款',
    directions: {
      [loanDirections.payout]: { buttonText: '新增借款', title: '借款', amountLabel: '借款金额' },
      [loanDirections.repayment]: { buttonText: '员工还款', title: '还款', amountLabel: '还款金额' },
    },
    listTitle: '借款明细',
    detailTitle: '借款详情',
    categories: [
      [loanCategoryIds.loan, '借款'],
      [loanCategoryIds.repayment, '还款'],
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
  [loanTypes.pettyCash]: {
    come_loan_type: loanTypes.pettyCash,
    title: '员工备用金',
    totalLabels: ['待归还总额', '备用金取用总额', '已归还总额'],
    balanceLabel: '备用金余额',
    pendingRequestsLabel: '员工待审批备用金',
    directions: {
      [loanDirections.payout]: { buttonText: '取用备用金', title: '取用备用金', amountLabel: '取用金额' },
      [loanDirections.repayment]: { buttonText: '归还备用金', title: '归还备用金', amountLabel: '归还金额' },
    },
    listTitle: '备用金明细',
    detailTitle: '备用金详情',
    categories: [
      [loanCategoryIds.pettyCashTaken, '取用备用金'],
      [loanCategoryIds.pettyCashSpent, '报销备用金'],
      [loanCategoryIds.pettyCashReturned, '归还备用金'],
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

/** Returns the texts for the `come_loan_type` in the page's query. Without it, those of loans. */
export const useLoanConfig = () =>
  loanConfigs[
    usePage().query.come_loan_type === String(loanTypes.pettyCash) ? loanTypes.pettyCash : loanTypes.loan
  ]

/** Returns the texts for a page about fund requests, by `come_loan_type`. Without it, those of petty cash. */
export const useFundRequestConfig = () =>
  loanConfigs[
    usePage().query.come_loan_type === String(loanTypes.loan) ? loanTypes.loan : loanTypes.pettyCash
  ]

export const loanStatusOptions: [number, string][] = [
  [auditStatuses.pending, '待审核'],
  [auditStatuses.rejected, '审核驳回'],
  [auditStatuses.approved, '已审核'],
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
export const isPayout = (category_id: unknown) =>
  [String(loanCategoryIds.loan), String(loanCategoryIds.pettyCashTaken)].includes(String(category_id))
