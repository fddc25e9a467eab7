import type { Flag } from '@/shared/flagNames'
import { categoryTypeCodes, type CategoryTypeCode } from '@/shared/categoryTypes'
import { partyPickerTypes, type PartyPickerType } from '@/components/counterparties/partyTypes'

/** One of the four tabs, each of which enters another kind of record. */
export interface BillTab {
  title: '应收款' | '应付款' | '收应收款' | '付应付款'
  category: {
    label: string
    /** Name of the list of categories in requests, and its number for the page that manages categories. */
    type: 'receivabletype' | 'payabletype' | 'incometype' | 'expendituretype'
    classifyType: CategoryTypeCode
    addText: string
    missingMessage: string
  }
  action: 'SaveReceivable' | 'SavePayable' | 'ReceiveDebt' | 'PayDebt'
  flags: Flag[]
  /** For payments that settle debts: the query for the picker of counterparties, and the request field for the date. */
  settles?: { comeType: PartyPickerType; add_type: 'receive_debt' | 'pay_debt'; dateField: string }
}

export const billTabs: BillTab[] = [
  {
    title: '应收款',
    category: {
      label: '应收款类别',
      type: 'receivabletype',
      classifyType: categoryTypeCodes.receivable,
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
      classifyType: categoryTypeCodes.payable,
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
      classifyType: categoryTypeCodes.income,
      addText: '添加收入分类',
      missingMessage: '收入项目不能为空',
    },
    action: 'ReceiveDebt',
    flags: ['sync_receivable', 'sync_income_bill', 'sync_statistic_summary'],
    settles: { comeType: partyPickerTypes.receiveDebt, add_type: 'receive_debt', dateField: 'income_date' },
  },
  {
    title: '付应付款',
    category: {
      label: '支出项目',
      type: 'expendituretype',
      classifyType: categoryTypeCodes.expense,
      addText: '添加支出分类',
      missingMessage: '支出项目不能为空',
    },
    action: 'PayDebt',
    flags: ['sync_pay', 'sync_spend_bill', 'sync_statistic_summary'],
    settles: { comeType: partyPickerTypes.payDebt, add_type: 'pay_debt', dateField: 'expenditure_date' },
  },
]
