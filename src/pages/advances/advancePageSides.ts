import { type AddType, advanceOperations, type AdvanceSide } from '@/shared/advanceOperations'
import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { channelIds, type ChannelId } from '@/shared/customFields'
import { type BalanceSearchType, balanceSearchTypes } from '@/components/searchForm/searchTypes'
import { billTypes, type BillType } from '@/common/recordPages'
import { partyPickerTypes, type PartyPickerType } from '@/components/counterparties/partyTypes'
import { getPms } from '@/common/session'
import { showMissingRight } from '@/common/sessionRefresh'
import type { OffsetType } from '@/components/counterparties/offsets'
import { openPage, type PageName } from '@/shell/pages'

// Advances received from counterparties and advances paid to them have the same pages. These are the labels, actions and
// pages that differ.

export interface AdvancePageSide {
  name: AdvanceSide
  label: '预收款' | '预付款'
  accountName: '预收账户' | '预付账户'
  goodsLabel: '预收货款' | '预付货款'
  module: ModuleKey
  refusal: string
  /** Events for changes of records and of balances. */
  flags: [records: Flag, balances: Flag]
  /** The kind of bill that an advance can pay, and the events for changes of such bills. */
  bill: { bill_type: BillType; flags: [bills: Flag, ofProjects: Flag] }
  /** Which amounts are shown in the accent colour: those above 0, or the others. */
  accent: 'above0' | 'others'
  /** State of a list after a refusal. */
  refusedState: 'nodata' | 'noMore'

  entryForm: {
    page: PageName
    idField: 'prereceivableId' | 'prepayableId'
    infoAction: 'GetPreReceivableInfo' | 'GetPrePayableInfo'
    infoField: 'PreReceivableInfo' | 'PrePayableInfo'
    dateField: 'date' | 'prepayable_date'
    saveAction: 'SavePreReceivable' | 'SavePrePayable'
    channel_id: ChannelId
    /** Query for the picker of counterparties, for operations that reduce an advance. */
    comeType: PartyPickerType
    category: 'income_type' | 'spend_type'
    categoryType: 'incometype' | 'expendituretype'
    categoryName: '收入分类' | '支出分类'
    /** Whether handling charges are calculated by the account's rule. Otherwise the user enters them. */
    hasChargeRules: boolean
  }
  detail: {
    page: PageName
    audit: 'AuditPreReceivable' | 'AuditPrePayable'
    applyRevoke: 'ApplyRevokePreReceivable' | 'ApplyRevokePrePayable'
    auditRevoke: 'AuditRevokePreReceivable' | 'AuditRevokePrePayable'
    remove: 'DeletePreReceivable' | 'DeletePrePayable'
  }
  balances: {
    page: PageName
    action: 'GetPreReceivableCustomerList' | 'GetPrePayableCustomerList'
    remember: string
    total: string
    goods: string
    /** Reply fields with the balances of one counterparty. */
    balance: string
    goodsBalance: string
    ledger: PageName
    all: PageName
  }
  list: { action: 'GetPreReceivableList' | 'GetPrePayableList'; rows: 'PreReceivableList' | 'PrePayableList' }
  search: { searchType: BalanceSearchType; title: string }
  menuTitle: string
  offsets: [label: string, actionName: OffsetType][]
}

export const advancePageSides: Record<AdvanceSide, AdvancePageSide> = {
  prereceivable: {
    name: 'prereceivable',
    label: '预收款',
    accountName: '预收账户',
    goodsLabel: '预收货款',
    module: 'prereceivable_list',
    refusal: '暂无添加预收账单权限',
    flags: ['advance_sync', 'advance_manage'],
    bill: { bill_type: billTypes.income, flags: ['sync_income_bill', 'sync_income_bill_project'] },
    accent: 'others',
    refusedState: 'nodata',
    entryForm: {
      page: 'preReceivableAccount',
      idField: 'prereceivableId',
      infoAction: 'GetPreReceivableInfo',
      infoField: 'PreReceivableInfo',
      dateField: 'date',
      saveAction: 'SavePreReceivable',
      channel_id: channelIds.advanceReceived,
      comeType: partyPickerTypes.useReceivedAdvance,
      category: 'income_type',
      categoryType: 'incometype',
      categoryName: '收入分类',
      hasChargeRules: true,
    },
    detail: {
      page: 'advanceDetail',
      audit: 'AuditPreReceivable',
      applyRevoke: 'ApplyRevokePreReceivable',
      auditRevoke: 'AuditRevokePreReceivable',
      remove: 'DeletePreReceivable',
    },
    balances: {
      page: 'advanceManage',
      action: 'GetPreReceivableCustomerList',
      remember: 'advance_select_no_balance',
      total: 'total_prereceivable_balance',
      goods: 'total_pre_receive_balance',
      balance: 'prereceivable_balance',
      goodsBalance: 'pre_receive_balance',
      ledger: 'advanceDetailList',
      all: 'advanceAllDetailList',
    },
    list: { action: 'GetPreReceivableList', rows: 'PreReceivableList' },
    search: { searchType: balanceSearchTypes.advanceReceived, title: '预收款总流水搜索' },
    menuTitle: '快速预收记账',
    offsets: [
      ['对冲应收款', 'PreReceivable_HG_Receivable'],
      ['对冲预付款', 'PreReceivable_HG_PrePayable'],
    ],
  },
  prepayable: {
    name: 'prepayable',
    label: '预付款',
    accountName: '预付账户',
    goodsLabel: '预付货款',
    module: 'prepayable_list',
    refusal: '暂无添加预付账单权限',
    flags: ['prepay_sync', 'prepay_manage'],
    bill: { bill_type: billTypes.expense, flags: ['sync_spend_bill', 'sync_spend_bill_project'] },
    accent: 'above0',
    refusedState: 'noMore',
    entryForm: {
      page: 'prePayableAccount',
      idField: 'prepayableId',
      infoAction: 'GetPrePayableInfo',
      infoField: 'PrePayableInfo',
      dateField: 'prepayable_date',
      saveAction: 'SavePrePayable',
      channel_id: channelIds.advancePaid,
      comeType: partyPickerTypes.usePaidAdvance,
      category: 'spend_type',
      categoryType: 'expendituretype',
      categoryName: '支出分类',
      hasChargeRules: false,
    },
    detail: {
      page: 'prepayDetail',
      audit: 'AuditPrePayable',
      applyRevoke: 'ApplyRevokePrePayable',
      auditRevoke: 'AuditRevokePrePayable',
      remove: 'DeletePrePayable',
    },
    balances: {
      page: 'prepayManage',
      action: 'GetPrePayableCustomerList',
      remember: 'prepay_select_no_balance',
      total: 'total_prepayable_balance',
      goods: 'total_pre_pay_balance',
      balance: 'prepayable_balance',
      goodsBalance: 'pre_pay_balance',
      ledger: 'prepayDetailList',
      all: 'prepayAllDetailList',
    },
    list: { action: 'GetPrePayableList', rows: 'PrePayableList' },
    search: { searchType: balanceSearchTypes.advancePaid, title: '预付款总流水搜索' },
    menuTitle: '快速预付记账',
    offsets: [
      ['对冲应付款', 'PrePayable_HG_Payable'],
      ['对冲预收款', 'PreReceivable_HG_PrePayable'],
    ],
  },
}

/**
 * Opens the form for an operation on advances, such as 'refund_pre_pay'. Shows a message and returns false if the user lacks
 * the right.
 */
export function openAdvanceForm(add_type: AddType): boolean {
  const { module, refusal, entryForm } = advancePageSides[advanceOperations[add_type].side]
  if (!getPms(module, 'add')) {
    showMissingRight(refusal)
    return false
  }
  openPage(entryForm.page, { add_type })
  return true
}
