import type { Fields, Reply } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { menu } from '@/components/filters/menu'
import type { ListRecord } from '@/components/listItems/listItem'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { usePage } from '@/shell/pages'

// Staff loans and petty cash are kept alike. What differs is what they are called.

/** Money to an employee, or back: a record's `op_type`. */
interface Way {
  /** The button that starts such a record, and what the form calls it. */
  button: string
  what: string
  amount: string
}
export interface LoanSide {
  come_loan_type: 1 | 2
  title: string
  /** What is still held, what was handed out, and what came back. */
  totals: [held: string, out: string, back: string]
  /** What an employee holds, beside the name. */
  balance: string
  applications: string
  ways: Record<1 | 2, Way>
  records: string
  detail: string
  /** The sorts of record, and what forms and filters call their choice. */
  categories: [number, string][]
  menu: string
  choice: { label: string; placeholder: string }
  apply: { list: string; detail: string; transfer: string; linked: string }
}

const sides: Record<1 | 2, LoanSide> = {
  1: {
    come_loan_type: 1,
    title: '员工借款',
    totals: ['待还款总额', '借款总额', '已还款总额'],
    balance: '借款余额',
    applications: '员工待审批备借款',
    ways: {
      1: { button: '新增借款', what: '借款', amount: '借款金额' },
      2: { button: '员工还款', what: '还款', amount: '还款金额' },
    },
    records: '借款明细',
    detail: '借款详情',
    categories: [
      [1, '借款'],
      [2, '还款'],
    ],
    menu: '借款金类型',
    choice: { label: '借款类别', placeholder: '请选择借款类别' },
    apply: {
      list: '借款申请列表',
      detail: '员工申请借款详情',
      transfer: '转为借款',
      linked: '关联借款',
    },
  },
  2: {
    come_loan_type: 2,
    title: '员工备用金',
    totals: ['待归还总额', '备用金取用总额', '已归还总额'],
    balance: '备用金余额',
    applications: '员工待审批备用金',
    ways: {
      1: { button: '取用备用金', what: '取用备用金', amount: '取用金额' },
      2: { button: '归还备用金', what: '归还备用金', amount: '归还金额' },
    },
    records: '备用金明细',
    detail: '备用金详情',
    categories: [
      [3, '取用备用金'],
      [4, '报销备用金'],
      [5, '归还备用金'],
    ],
    menu: '备用金类型',
    choice: { label: '备用金类别', placeholder: '请选择备用金' },
    apply: {
      list: '备用金申请列表',
      detail: '员工申请备用金详情',
      transfer: '转为备用金',
      linked: '关联备用金',
    },
  },
}

/** The side that the page was opened for: petty cash, or else loans. */
export const loanSide = () => sides[usePage().query.come_loan_type === '2' ? 2 : 1]

/** For applications whatever is no loan is petty cash. */
export const applySide = () => sides[usePage().query.come_loan_type === '1' ? 1 : 2]

export const loanStates: [number, string][] = [
  [1, '待审核'],
  [2, '审核驳回'],
  [3, '已审核'],
]
export const loanMenus = ({ menu: title, categories }: LoanSide) => [
  menu(title, 'category_id', [-1, '全部'], ...categories),
  menu('全部状态', 'status', [-1, '全部状态'], ...loanStates),
]

/** The records of a side that meet the criteria, with what they come to. */
export const useLoans = (
  { come_loan_type: loan_type }: LoanSide,
  fields: () => Fields,
  options: Partial<ListOptions<ListRecord>> = {},
) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: 'GetLoanList',
    rows: 'LoanList',
    fields: () => ({ loan_type, ...fields() }),
    flags: ['loan_manage', 'sync_spend_bill'], // an expense may use petty cash
    refused: { state: 'nodata' },
    ...options,
  })

/** What a reply's totals tell, for the head of its list. */
export const sumsOf = ({ totals: [held, out, back] }: LoanSide, reply?: Reply) => ({
  label: held,
  sum: reply?.total_torepaid_amount,
  parts: [
    [out, reply?.total_loan_amount],
    [back, reply?.total_repayment_amount],
  ] as [string, unknown][],
})

/** Whether a record of this sort hands money to the employee. */
export const isPaidOut = (category_id: unknown) => ['1', '3'].includes(String(category_id))
