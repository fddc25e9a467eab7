import type { Flag } from '@/shared/flagNames'
import { memberFlags } from '@/shared/memberFlows'
import type { ModuleKey } from '@/shared/rights'
import { documentTypes, type DocumentType, type TradeSideCode, tradeSideCodes } from '@/shared/documents'
import { shareTypes, type ShareType } from '@/shared/shares'
import { getPms } from '@/common/session'
import type { PageName } from '@/shell/pages'

// What differs between sales and purchases on all pages. Forms, lists and detail pages have additional tables.

/** Returns the type of a document in a page's query. Any other value than that of sales and purchases means a return. */
export const parseDocumentType = ({ op_type }: Record<string, string | undefined>): DocumentType =>
  Number(op_type) === documentTypes.order ? documentTypes.order : documentTypes.return

export interface TradeSide {
  name: 'sales' | 'purchase'
  /** Request field with the id of a document, and reply field with the document. */
  idField: 'salesId' | 'purchaseId'
  infoField: 'salesInfo' | 'purchaseInfo'
  loadAction: 'GetSalesInfo' | 'GetPurchaseInfo'
  /** Names of documents and returns, and the modules that control access to them. */
  kinds: Record<DocumentType, { label: string; module: ModuleKey }>
  /** Module that controls access to contracts. */
  contractModule: ModuleKey
  pages: Record<'detail' | 'editor' | 'finance' | 'remarks' | 'stockStep', PageName>
  /** Reload flags for everything that a document's money changes: documents, bills, debts and advances. */
  flags: Flag[]
  /** Code for links that share a document. */
  share_type: ShareType
  /** Code of the side in actions that serve both. */
  data_type: TradeSideCode
  /** Orders of members. The service decides what is possible with them, and their amounts are always visible. */
  isForMembers?: boolean
}

/**
 * Returns whether the user can see the amounts of documents. If they deliver a contract, the right to see the contract's
 * amounts is enough.
 */
export const canSeeAmounts = (
  { isForMembers, kinds, contractModule }: TradeSide,
  op_type: DocumentType,
  { isContractDelivery = false } = {},
) =>
  isForMembers ||
  getPms(kinds[op_type].module, 'viewfinanceinfo') === 1 ||
  (isContractDelivery && getPms(contractModule, 'viewfinanceinfo') === 1)

const sales: TradeSide = {
  name: 'sales',
  idField: 'salesId',
  infoField: 'salesInfo',
  loadAction: 'GetSalesInfo',
  kinds: {
    [documentTypes.order]: { label: '销售出货', module: 'stock_sale_list' },
    [documentTypes.return]: { label: '销售退货', module: 'stock_sale_refund_list' },
  },
  contractModule: 'contract_list1',
  pages: {
    detail: 'erpSalesOrderDetail',
    editor: 'editorSalesOrder',
    finance: 'editorSalesOrderFinance',
    remarks: 'editorSalesOrderMsg',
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
  share_type: shareTypes.sales,
  data_type: tradeSideCodes.sales,
}

export const tradeSides = {
  sales,
  /** Sales to members: with their discount, and paid from their cards. */
  members: {
    ...sales,
    isForMembers: true,
    kinds: {
      [documentTypes.order]: { ...sales.kinds[documentTypes.order], module: 'member_sale_list' },
      [documentTypes.return]: { ...sales.kinds[documentTypes.return], module: 'member_sale_list' },
    },
    pages: {
      ...sales.pages,
      detail: 'memberSalesOrderDetail',
      editor: 'memberOrderPayment',
      finance: 'memberOrderPaymentFinance',
    },
  },
  purchase: {
    name: 'purchase',
    idField: 'purchaseId',
    infoField: 'purchaseInfo',
    loadAction: 'GetPurchaseInfo',
    kinds: {
      [documentTypes.order]: { label: '采购进货', module: 'stock_purchase_list' },
      [documentTypes.return]: { label: '采购退货', module: 'stock_purchase_refund_list' },
    },
    contractModule: 'contract_list2',
    pages: {
      detail: 'erpPurchaseOrderDetail',
      editor: 'editorPurchaseOrder',
      finance: 'editorPurchaseOrderFinance',
      remarks: 'editorPurchaseOrderMsg',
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
    share_type: shareTypes.purchase,
    data_type: tradeSideCodes.purchase,
  },
} satisfies Record<string, TradeSide>

/**
 * Returns whether an order delivers a contract. Then its money is booked for the contract. True also if the user can't open
 * the contract.
 */
export const deliversContract = ({ contract_id, contract_list }: Record<string, any> = {}): boolean =>
  Number(contract_id) > 0 || contract_list?.length > 0
