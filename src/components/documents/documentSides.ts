import type { Flag } from '@/shared/flagNames'
import { memberFlags } from '@/shared/memberFlows'
import type { ModuleKey } from '@/shared/rights'
import { getPms } from '@/common/session'
import type { PageName } from '@/shell/pages'

// Sales and purchases are twins. This is what every page of theirs has to know; what only forms or only details differ
// in stands with those.

/** 1: the document itself, 2: a return. */
export type OpType = 1 | 2
/** Whatever a page was opened with, only 1 is no return. */
export const typeAsked = ({ op_type }: Record<string, string | undefined>): OpType =>
  Number(op_type) === 1 ? 1 : 2

export interface DocumentTwin {
  side: 'sales' | 'purchase'
  /** The field that names a document in requests, and the one that holds it in replies. */
  id: 'salesId' | 'purchaseId'
  info: 'salesInfo' | 'purchaseInfo'
  get: 'GetSalesInfo' | 'GetPurchaseInfo'
  /** What documents and returns are called, and whose rights open them. */
  kinds: Record<OpType, { what: string; module: ModuleKey }>
  /** Whose rights open the contracts that it may deliver. */
  contracts: ModuleKey
  pages: Record<'detail' | 'editor' | 'finance' | 'followUp' | 'stockStep', PageName>
  /** Raised with whatever changes a document's money: the lists of documents, bills, debts and advances. */
  flags: Flag[]
  /** The code under which links to a document are made. */
  share_type: 4 | 5
  /** The code of the side where one action serves both. */
  data_type: 1 | 2
  /** Orders of members: what may be done with them the service says, and nothing of them is hidden. */
  members?: boolean
}

/** Whether the user sees what documents come to; what delivers contracts also by the right to the money of those. */
export const seesMoney = ({ members, kinds, contracts }: DocumentTwin, op_type: OpType, delivers = false) =>
  members ||
  getPms(kinds[op_type].module, 'viewfinanceinfo') === 1 ||
  (delivers && getPms(contracts, 'viewfinanceinfo') === 1)

const sales: DocumentTwin = {
  side: 'sales',
  id: 'salesId',
  info: 'salesInfo',
  get: 'GetSalesInfo',
  kinds: {
    1: { what: '销售出货', module: 'stock_sale_list' },
    2: { what: '销售退货', module: 'stock_sale_refund_list' },
  },
  contracts: 'contract_list1',
  pages: {
    detail: 'erpSalesOrderDetail',
    editor: 'editorSalesOrder',
    finance: 'editorSalesOrderFinance',
    followUp: 'editorSalesOrderMsg',
    stockStep: 'erpSalesOrderStockInOut',
  },
  flags: [
    'update_purchase_list',
    'sync_income_bill',
    'sync_income_bill_project',
    'sync_receivable',
    'sync_receivable_project',
    'advance_sync',
    'advance_manage',
    'sync_statistic_summary',
    ...memberFlags,
  ],
  share_type: 4,
  data_type: 1,
}

export const documentSides = {
  sales,
  /** Sales to members, at the discount of their grade and paid from their cards. */
  members: {
    ...sales,
    members: true,
    kinds: {
      1: { ...sales.kinds[1], module: 'member_sale_list' },
      2: { ...sales.kinds[2], module: 'member_sale_list' },
    },
    pages: {
      ...sales.pages,
      detail: 'memberSalesOrderDetail',
      editor: 'memberOrderPayment',
      finance: 'memberOrderPaymentFinance',
    },
  },
  purchase: {
    side: 'purchase',
    id: 'purchaseId',
    info: 'purchaseInfo',
    get: 'GetPurchaseInfo',
    kinds: {
      1: { what: '采购进货', module: 'stock_purchase_list' },
      2: { what: '采购退货', module: 'stock_purchase_refund_list' },
    },
    contracts: 'contract_list2',
    pages: {
      detail: 'erpPurchaseOrderDetail',
      editor: 'editorPurchaseOrder',
      finance: 'editorPurchaseOrderFinance',
      followUp: 'editorPurchaseOrderMsg',
      stockStep: 'erpPurchaseOrderStockInOut',
    },
    flags: [
      'update_purchase_list',
      'sync_spend_bill',
      'sync_spend_bill_project',
      'sync_pay',
      'sync_pay_project',
      'prepay_sync',
      'prepay_manage',
      'loan_sync',
      'loan_manage',
      'sync_statistic_summary',
    ],
    share_type: 5,
    data_type: 2,
  },
} satisfies Record<string, DocumentTwin>

/** Whether an order delivers a contract, which is paid in its place: also where its user may not open that. */
export const ofContract = ({ contract_id, contract_list }: Record<string, any> = {}): boolean =>
  Number(contract_id) > 0 || contract_list?.length > 0
