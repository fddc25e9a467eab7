import { type Flag, sync_income_bill, sync_spend_bill } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { type DebtTwin, debtTwins } from '@/components/debts/debtTwins'
import type { Offset } from '@/components/parties/offsets'
import type { PageName } from '@/shell/pages'

// What counterparties owe the company and what it owes them is kept alike. This is all that differs.

export interface DebtSide extends DebtTwin {
  /** In front of amounts: 已收金额. */
  paid: '已收' | '已付'
  actual: '实收' | '实付'
  module: ModuleKey
  /** Raised when a bill was changed that may have settled some of it. */
  billFlag: Flag

  entry: DebtTwin['entry'] & {
    /** Under which name the category picker hands back. */
    category: 'receivable_type' | 'receivable_pay_type'
    categories: 'receivabletype' | 'payabletype'
    channel_id: 13 | 14
    /** Whose credit period counts, and whom the picker of counterparties offers first. */
    side: 1 | 2
    get: 'GetReceivableInfo' | 'GetPayableInfo'
    id: string
    info: 'ReceivableInfo' | 'PayableInfo'
    save: 'SaveReceivable' | 'SavePayable'
    flags: Flag[]
    /** What a changed record is answered with. */
    edited: string
    instalments: PageName
    refusal: string
  }

  detail: {
    audit: 'AuditReceivable' | 'AuditPayable'
    reopen: 'ReceivableChangeStatus' | 'PayableChangeStatus'
    remove: 'DeleteReceivable' | 'DeletePayable'
    /** What a deletion changes besides. */
    deletion: Flag[]
    /** The bill that can be made from it. */
    bill: 'income' | 'expenditure'
    billName: string
    billEntry: PageName
    transfer: string
  }
  /** What settles it: the form, without a counterparty, and the code under which its picker knows the side. */
  settle: { label: string; page: PageName; comeType: 1 | 2; refusal: string; nothing: string }
  badDebt: { comeType: 3 | 4; refusal: string }
  /** What it can be set off against. */
  offsets: [label: string, actionName: Offset][]

  /** All counterparties side by side. */
  balances: {
    action: 'GetReceivableCustomerList' | 'GetPayableCustomerList'
    total: string
    settled: string
    totalLabel: string
    settledLabel: string
    filterLabel: string
    remember: string
    ledger: PageName
    all: PageName
  }
  /** One counterparty. */
  debts: DebtTwin['debts'] & { settled: string }
  /** `older` marks those that the four-tab form has made. */
  bills: {
    action: 'GetReceivableIncomeList' | 'GetPayableExpenditureList'
    rows: 'IncomeList' | 'ExpenditureList'
    date: string
    title: string
    older: 3 | 4
  }
  bad_type: 1 | 2
  statement: {
    page: PageName
    action: 'GetReceivableDetail' | 'GetPayableDetail'
    rows: 'ReceivableDetail' | 'PayableDetail'
    /** What was owed and what was settled, in all and of each debt. */
    total: string
    totalSettled: string
    amount: 'receivable_amount' | 'payable_amount'
    settled: 'received_amount' | 'paid_amount'
  }
  /** All debts, or those that a search has found. */
  search: { searchType: 1 | 2; category: string; title: string }
}

export const debtSides: Record<'receivable' | 'payable', DebtSide> = {
  receivable: {
    ...debtTwins.receivable,
    paid: '已收',
    actual: '实收',
    module: 'receivable_list',
    billFlag: sync_income_bill,
    entry: {
      ...debtTwins.receivable.entry,
      category: 'receivable_type',
      categories: 'receivabletype',
      channel_id: 13,
      side: 1,
      get: 'GetReceivableInfo',
      id: 'receivableId',
      info: 'ReceivableInfo',
      save: 'SaveReceivable',
      flags: ['sync_receivable', 'sync_receivable_project', 'sync_statistic_summary'],
      edited: '编辑成功',
      instalments: 'receivableDividePeriodDetail',
      refusal: '暂无添应收款权限',
    },
    detail: {
      audit: 'AuditReceivable',
      reopen: 'ReceivableChangeStatus',
      remove: 'DeleteReceivable',
      deletion: [],
      bill: 'income',
      billName: '收入账单',
      billEntry: 'addIncomeBill',
      transfer: '转为收入',
    },
    settle: {
      label: '收回应收款',
      page: 'addReceiveDebtBill',
      comeType: 1,
      refusal: '暂无收回应收款权限',
      nothing: '该来往单位可收回的应款为0',
    },
    badDebt: { comeType: 3, refusal: '暂无处理应收款坏账权限' },
    offsets: [
      ['对冲应付款', 'Receivable_HG_Payable'],
      ['对冲预收款', 'PreReceivable_HG_Receivable'],
    ],
    balances: {
      action: 'GetReceivableCustomerList',
      total: 'total_receivable_amount',
      settled: 'total_received_amount',
      totalLabel: '应收总额',
      settledLabel: '已收金额',
      filterLabel: '账单日期',
      remember: 'receivable_select_no_balance',
      ledger: 'receivableBillList',
      all: 'receivableAllBillList',
    },
    debts: { ...debtTwins.receivable.debts, settled: 'receivalbed_amount' },
    bills: {
      action: 'GetReceivableIncomeList',
      rows: 'IncomeList',
      date: 'income_date',
      title: '已收款明细',
      older: 3,
    },
    bad_type: 1,
    statement: {
      page: 'receivableBillDetailList',
      action: 'GetReceivableDetail',
      rows: 'ReceivableDetail',
      total: 'total_receivable_amount',
      totalSettled: 'total_received_amount',
      amount: 'receivable_amount',
      settled: 'received_amount',
    },
    search: { searchType: 1, category: 'receivable_type_id', title: '应收款总流水搜索' },
  },
  payable: {
    ...debtTwins.payable,
    paid: '已付',
    actual: '实付',
    module: 'payable_list',
    billFlag: sync_spend_bill,
    entry: {
      ...debtTwins.payable.entry,
      category: 'receivable_pay_type',
      categories: 'payabletype',
      channel_id: 14,
      side: 2,
      get: 'GetPayableInfo',
      id: 'payableId',
      info: 'PayableInfo',
      save: 'SavePayable',
      flags: ['sync_pay', 'sync_pay_project', 'sync_statistic_summary'],
      edited: '添加成功',
      instalments: 'payDividePeriodDetail',
      refusal: '暂无添应付款权限',
    },
    detail: {
      audit: 'AuditPayable',
      reopen: 'PayableChangeStatus',
      remove: 'DeletePayable',
      deletion: ['sync_out_task_detail'],
      bill: 'expenditure',
      billName: '支出账单',
      billEntry: 'addSpendBill',
      transfer: '转为支出',
    },
    settle: {
      label: '偿还应付款',
      page: 'addPayDebtBill',
      comeType: 2,
      refusal: '暂无偿还应付款权限',
      nothing: '该来往单位可偿还的应付款为0',
    },
    badDebt: { comeType: 4, refusal: '暂无偿还应付款权限' },
    offsets: [
      ['对冲应收款', 'Receivable_HG_Payable'],
      ['对冲预付款', 'PrePayable_HG_Payable'],
    ],
    balances: {
      action: 'GetPayableCustomerList',
      total: 'total_payable_amount',
      settled: 'total_paid_amount',
      totalLabel: '应付金额(元)',
      settledLabel: '已付金额(元)',
      filterLabel: '快速筛选',
      remember: 'pay_select_no_balance',
      ledger: 'payBillList',
      all: 'payAllBillList',
    },
    debts: { ...debtTwins.payable.debts, settled: 'pabled_amount' },
    bills: {
      action: 'GetPayableExpenditureList',
      rows: 'ExpenditureList',
      date: 'expenditure_date',
      title: '已付款明细',
      older: 4,
    },
    bad_type: 2,
    statement: {
      page: 'payBillDetailList',
      action: 'GetPayableDetail',
      rows: 'PayableDetail',
      total: 'total_payable_amount',
      totalSettled: 'total_paid_amount',
      amount: 'payable_amount',
      settled: 'paid_amount',
    },
    search: { searchType: 2, category: 'pay_bill_type_id', title: '应付款总流水搜索' },
  },
}
