import { type AddType, advanceOperations, type AdvanceSide } from '@/shared/advanceOperations'
import type { Flag } from '@/shared/flagNames'
import type { ModuleKey } from '@/shared/rights'
import { getPms } from '@/common/session'
import type { Offset } from '@/components/parties/offsets'
import { toast } from '@/shell/messages'
import { openPage, type PageName } from '@/shell/pages'

// Money that counterparties have paid in advance, and money that they have got so, are kept alike. This is all that
// differs.

export interface Side {
  name: AdvanceSide
  what: '预收款' | '预付款'
  account: '预收账户' | '预付账户'
  goods: '预收货款' | '预付货款'
  module: ModuleKey
  refusal: string
  /** The lists of records, and the balances by counterparty. */
  flags: [records: Flag, balances: Flag]
  /** The bill that uses such money up, and the lists that it changes. */
  bill: { bill_type: 0 | 1; flags: [bills: Flag, ofProjects: Flag] }
  /** Above 0 the rows show amounts in the accent colour, or otherwise. */
  accent: 'above0' | 'others'
  /** What the foot of a list says after a refusal. */
  refused: 'nodata' | 'noMore'

  entry: {
    page: PageName
    id: 'prereceivableId' | 'prepayableId'
    get: 'GetPreReceivableInfo' | 'GetPrePayableInfo'
    info: 'PreReceivableInfo' | 'PrePayableInfo'
    date: 'date' | 'prepayable_date'
    save: 'SavePreReceivable' | 'SavePrePayable'
    channel_id: 3 | 4
    /** What the picker of counterparties is told when some of a balance is to be taken. */
    comeType: 3 | 4
    category: 'income_type' | 'spend_type'
    categories: 'incometype' | 'expendituretype'
    categoryName: '收入分类' | '支出分类'
    /** Charges follow the account's rule, or are only typed. */
    rules: boolean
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
    /** The same of one counterparty. */
    balance: string
    ofGoods: string
    ledger: PageName
    all: PageName
  }
  list: { action: 'GetPreReceivableList' | 'GetPrePayableList'; rows: 'PreReceivableList' | 'PrePayableList' }
  search: { searchType: 3 | 4; title: string }
  menu: string
  offsets: [label: string, actionName: Offset][]
}

export const advanceSides: Record<AdvanceSide, Side> = {
  prereceivable: {
    name: 'prereceivable',
    what: '预收款',
    account: '预收账户',
    goods: '预收货款',
    module: 'prereceivable_list',
    refusal: '暂无添加预收账单权限',
    flags: ['advance_sync', 'advance_manage'],
    bill: { bill_type: 0, flags: ['sync_income_bill', 'sync_income_bill_project'] },
    accent: 'others',
    refused: 'nodata',
    entry: {
      page: 'preReceivableAccount',
      id: 'prereceivableId',
      get: 'GetPreReceivableInfo',
      info: 'PreReceivableInfo',
      date: 'date',
      save: 'SavePreReceivable',
      channel_id: 3,
      comeType: 3,
      category: 'income_type',
      categories: 'incometype',
      categoryName: '收入分类',
      rules: true,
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
      ofGoods: 'pre_receive_balance',
      ledger: 'advanceDetailList',
      all: 'advanceAllDetailList',
    },
    list: { action: 'GetPreReceivableList', rows: 'PreReceivableList' },
    search: { searchType: 3, title: '预收款总流水搜索' },
    menu: '快速预收记账',
    offsets: [
      ['对冲应收款', 'PreReceivable_HG_Receivable'],
      ['对冲预付款', 'PreReceivable_HG_PrePayable'],
    ],
  },
  prepayable: {
    name: 'prepayable',
    what: '预付款',
    account: '预付账户',
    goods: '预付货款',
    module: 'prepayable_list',
    refusal: '暂无添加预付账单权限',
    flags: ['prepay_sync', 'prepay_manage'],
    bill: { bill_type: 1, flags: ['sync_spend_bill', 'sync_spend_bill_project'] },
    accent: 'above0',
    refused: 'noMore',
    entry: {
      page: 'prePayableAccount',
      id: 'prepayableId',
      get: 'GetPrePayableInfo',
      info: 'PrePayableInfo',
      date: 'prepayable_date',
      save: 'SavePrePayable',
      channel_id: 4,
      comeType: 4,
      category: 'spend_type',
      categories: 'expendituretype',
      categoryName: '支出分类',
      rules: false,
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
      ofGoods: 'pre_pay_balance',
      ledger: 'prepayDetailList',
      all: 'prepayAllDetailList',
    },
    list: { action: 'GetPrePayableList', rows: 'PrePayableList' },
    search: { searchType: 4, title: '预付款总流水搜索' },
    menu: '快速预付记账',
    offsets: [
      ['对冲应付款', 'PrePayable_HG_Payable'],
      ['对冲预收款', 'PreReceivable_HG_PrePayable'],
    ],
  },
}

/** Opens the form of an operation, if the user may enter any; tells whether it did. */
export function openOperation(add_type: AddType): boolean {
  const { module, refusal, entry } = advanceSides[advanceOperations[add_type].side]
  if (!getPms(module, 'add')) {
    toast(refusal)
    return false
  }
  openPage(entry.page, { add_type })
  return true
}
