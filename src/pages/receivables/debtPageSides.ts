import { type Flag, sync_income_bill, sync_spend_bill } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { debtSideCodes, type DebtSideCode } from '@/shared/debts'
import { channelIds, type ChannelId } from '@/shared/customFields'
import { billRelationTypes } from '@/shared/bills'
import { type BalanceSearchType, balanceSearchTypes } from '@/components/searchForm/searchTypes'
import { settlementTypes, type SettlementType } from '@/components/settlement/settlementTypes'
import { type DebtSide, debtSides } from '@/components/debts/debtSides'
import type { OffsetType } from '@/components/counterparties/offsets'
import type { PageName } from '@/shell/pages'

// Receivables and payables have the same pages. These are the labels, actions and pages that differ.

export interface DebtPageSide extends DebtSide {
  /** First part of labels such as 已收金额. */
  paidLabel: '已收' | '已付'
  actualLabel: '实收' | '实付'
  module: ModuleKey
  /** Event that is raised when a bill was changed, since it may have settled debts. */
  billFlag: Flag

  entryForm: DebtSide['entryForm'] & {
    /** Name of the result fields that the category picker writes. */
    category: 'receivable_type' | 'receivable_pay_type'
    categoryType: 'receivabletype' | 'payabletype'
    channel_id: ChannelId
    /** Which credit period applies, and which counterparties the picker shows first. */
    side: DebtSideCode
    infoAction: 'GetReceivableInfo' | 'GetPayableInfo'
    idField: string
    infoField: 'ReceivableInfo' | 'PayableInfo'
    saveAction: 'SaveReceivable' | 'SavePayable'
    flags: Flag[]
    /** Message after a change. */
    editMessage: string
    instalmentPage: PageName
    refusal: string
  }

  detail: {
    audit: 'AuditReceivable' | 'AuditPayable'
    reopen: 'ReceivableChangeStatus' | 'PayableChangeStatus'
    remove: 'DeleteReceivable' | 'DeletePayable'
    /** More events that are raised when the debt was deleted. */
    deletionFlags: Flag[]
    /** The kind of bill that can be made from the debt. */
    billKind: 'income' | 'expenditure'
    billName: string
    billEntryPage: PageName
    transferLabel: string
  }
  /** The form that settles debts when no counterparty is selected yet. `comeType` tells the picker which side it is. */
  settle: {
    label: string
    page: PageName
    comeType: SettlementType
    refusal: string
    nothingOwedMessage: string
  }
  badDebt: { comeType: SettlementType; refusal: string }
  /** The balances that debts of this side can be offset against. */
  offsets: [label: string, actionName: OffsetType][]

  /** The list of all counterparties with their balances. */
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
  /** The debts of one counterparty. `settled` is the reply field with the settled amount. */
  listRequest: DebtSide['listRequest'] & { settled: string }
  /** The bills that have settled debts. `legacyType` is the `relation_type` of bills entered on the form with four tabs. */
  bills: {
    action: 'GetReceivableIncomeList' | 'GetPayableExpenditureList'
    rows: 'IncomeList' | 'ExpenditureList'
    date: string
    title: string
    legacyType: typeof billRelationTypes.shortFormIncome | typeof billRelationTypes.shortFormExpense
  }
  bad_type: DebtSideCode
  statement: {
    page: PageName
    action: 'GetReceivableDetail' | 'GetPayableDetail'
    rows: 'ReceivableDetail' | 'PayableDetail'
    /** Reply fields with the amounts and the settled amounts: totals, and those of each debt. */
    total: string
    totalSettled: string
    amount: 'receivable_amount' | 'payable_amount'
    settled: 'received_amount' | 'paid_amount'
  }
  /** The list of all debts, or of those that match a search. */
  search: { searchType: BalanceSearchType; category: string; title: string }
}

export const debtPageSides: Record<'receivable' | 'payable', DebtPageSide> = {
  receivable: {
    ...debtSides.receivable,
    paidLabel: '已收',
    actualLabel: '实收',
    module: 'receivable_list',
    billFlag: sync_income_bill,
    entryForm: {
      ...debtSides.receivable.entryForm,
      category: 'receivable_type',
      categoryType: 'receivabletype',
      channel_id: channelIds.receivable,
      side: debtSideCodes.receivable,
      infoAction: 'GetReceivableInfo',
      idField: 'receivableId',
      infoField: 'ReceivableInfo',
      saveAction: 'SaveReceivable',
      flags: ['sync_receivable', 'sync_receivable_project', 'sync_statistic_summary'],
      editMessage: '编辑成功',
      instalmentPage: 'receivableDividePeriodDetail',
      refusal: '暂无添应收款权限',
    },
    detail: {
      audit: 'AuditReceivable',
      reopen: 'ReceivableChangeStatus',
      remove: 'DeleteReceivable',
      deletionFlags: [],
      billKind: 'income',
      billName: '收入账单',
      billEntryPage: 'addIncomeBill',
      transferLabel: '转为收入',
    },
    settle: {
      label: '收回应收款',
      page: 'addReceiveDebtBill',
      comeType: settlementTypes.receive,
      refusal: '暂无收回应收款权限',
      nothingOwedMessage: '该来往单位可收回的应款为0',
    },
    badDebt: { comeType: settlementTypes.writeOffReceivable, refusal: '暂无处理应收款坏账权限' },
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
    listRequest: { ...debtSides.receivable.listRequest, settled: 'receivalbed_amount' },
    bills: {
      action: 'GetReceivableIncomeList',
      rows: 'IncomeList',
      date: 'income_date',
      title: '已收款明细',
      legacyType: billRelationTypes.shortFormIncome,
    },
    bad_type: debtSideCodes.receivable,
    statement: {
      page: 'receivableBillDetailList',
      action: 'GetReceivableDetail',
      rows: 'ReceivableDetail',
      total: 'total_receivable_amount',
      totalSettled: 'total_received_amount',
      amount: 'receivable_amount',
      settled: 'received_amount',
    },
    search: {
      searchType: balanceSearchTypes.receivable,
      category: 'receivable_type_id',
      title: '应收款总流水搜索',
    },
  },
  payable: {
    ...debtSides.payable,
    paidLabel: '已付',
    actualLabel: '实付',
    module: 'payable_list',
    billFlag: sync_spend_bill,
    entryForm: {
      ...debtSides.payable.entryForm,
      category: 'receivable_pay_type',
      categoryType: 'payabletype',
      channel_id: channelIds.payable,
      side: debtSideCodes.payable,
      infoAction: 'GetPayableInfo',
      idField: 'payableId',
      infoField: 'PayableInfo',
      saveAction: 'SavePayable',
      flags: ['sync_pay', 'sync_pay_project', 'sync_statistic_summary'],
      editMessage: '添加成功',
      instalmentPage: 'payDividePeriodDetail',
      refusal: '暂无添应付款权限',
    },
    detail: {
      audit: 'AuditPayable',
      reopen: 'PayableChangeStatus',
      remove: 'DeletePayable',
      deletionFlags: ['sync_out_task_detail'],
      billKind: 'expenditure',
      billName: '支出账单',
      billEntryPage: 'addSpendBill',
      transferLabel: '转为支出',
    },
    settle: {
      label: '偿还应付款',
      page: 'addPayDebtBill',
      comeType: settlementTypes.pay,
      refusal: '暂无偿还应付款权限',
      nothingOwedMessage: '该来往单位可偿还的应付款为0',
    },
    badDebt: { comeType: settlementTypes.writeOffPayable, refusal: '暂无偿还应付款权限' },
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
    listRequest: { ...debtSides.payable.listRequest, settled: 'pabled_amount' },
    bills: {
      action: 'GetPayableExpenditureList',
      rows: 'ExpenditureList',
      date: 'expenditure_date',
      title: '已付款明细',
      legacyType: billRelationTypes.shortFormExpense,
    },
    bad_type: debtSideCodes.payable,
    statement: {
      page: 'payBillDetailList',
      action: 'GetPayableDetail',
      rows: 'PayableDetail',
      total: 'total_payable_amount',
      totalSettled: 'total_paid_amount',
      amount: 'payable_amount',
      settled: 'paid_amount',
    },
    search: {
      searchType: balanceSearchTypes.payable,
      category: 'pay_bill_type_id',
      title: '应付款总流水搜索',
    },
  },
}
