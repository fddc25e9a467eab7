import type { Flag } from '@/shared/flagNames'

/** One of the four tabs, each of which enters another kind of record. */
export interface BillTab {
  title: '应收款' | '应付款' | '收应收款' | '付应付款'
  category: {
    label: string
    /** Name of the list of categories in requests, and its number for the page that manages categories. */
    type: 'receivabletype' | 'payabletype' | 'incometype' | 'expendituretype'
    classifyType: 1 | 2 | 8 | 9
    addText: string
    missingMessage: string
  }
  action: 'SaveReceivable' | 'SavePayable' | 'ReceiveDebt' | 'PayDebt'
  flags: Flag[]
  /** For payments that settle debts: the query for the picker of counterparties, and the request field for the date. */
  settles?: { comeType: 1 | 2; add_type: 'receive_debt' | 'pay_debt'; date: string }
}

export const billTabs: BillTab[] = [
  {
    title: '应收款',
    category: {
      label: '应收款类别',
      type: 'receivabletype',
      classifyType: 8,
      addText: '添加应收款分类',
      missingMessage: '请选择应收款类型',
    },
    action: 'SaveReceivable',
    flags: ['sync_receivable', 'sync_statistic_summary'],
  },
  {
    title: '应付款',
    category: {
      label: '应付款类别',
      type: 'payabletype',
      classifyType: 9,
      addText: '添加应付款分类',
      missingMessage: '请选择应付款类型',
    },
    action: 'SavePayable',
    flags: ['sync_pay', 'sync_statistic_summary'],
  },
  {
    title: '收应收款',
    category: {
      label: '收入项目',
      type: 'incometype',
      classifyType: 1,
      addText: '添加收入分类',
      missingMessage: '收入项目不能为空',
    },
    action: 'ReceiveDebt',
    flags: ['sync_receivable', 'sync_income_bill', 'sync_statistic_summary'],
    settles: { comeType: 1, add_type: 'receive_debt', date: 'income_date' },
  },
  {
    title: '付应付款',
    category: {
      label: '支出项目',
      type: 'expendituretype',
      classifyType: 2,
      addText: '添加支出分类',
      missingMessage: '支出项目不能为空',
    },
    action: 'PayDebt',
    flags: ['sync_pay', 'sync_spend_bill', 'sync_statistic_summary'],
    settles: { comeType: 2, add_type: 'pay_debt', date: 'expenditure_date' },
  },
]
