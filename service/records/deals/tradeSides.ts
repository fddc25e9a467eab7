import type { ModuleKey } from '../../../src/shared/rights'
import { documentTypes, type DocumentType, contractTypes } from '../../../src/shared/documents'
import { type Right, rightsToSettle } from '../../core'
import { advanceSides } from '../money/advanceSides'
import { billSides } from '../money/bills'
import { debtSides } from '../money/debts'
import { purchaseContract, salesContract } from './contracts'
import { purchase, sales } from './documents'

/** What differs between sales and purchases: kinds, rights, fields of requests and replies. */
export const tradeSides = {
  sales: {
    kind: sales,
    name: 'sales',
    idField: 'salesId',
    modules: { [documentTypes.order]: 'stock_sale_list', [documentTypes.return]: 'stock_sale_refund_list' },
    /** Contracts that its orders deliver. */
    contract: { kind: salesContract, module: 'contract_list1', contract_type: contractTypes.sales },
    /** Prefixes of document numbers. */
    numberPrefixes: { [documentTypes.order]: 'XS', [documentTypes.return]: 'XT' },
    stockMoves: { [documentTypes.order]: 'sale', [documentTypes.return]: 'saleReturn' },
    stockModeSetting: 'sales_inventory_mode',
    priceField: 'sale_price',
    taxRateField: 'sale_tax_rate',
    bills: billSides.income,
    debts: debtSides.receivable,
    advances: advanceSides.prereceivable,
    replyLists: { bills: 'income_list', debts: 'receivable_list', advances: 'prereceivable_list' },
    /** Default category of bills and of debts for goods: type and name. */
    billCategory: ['incometype', '销售出货'],
    debtCategory: ['receivabletype', '货款'],
  },
  purchase: {
    kind: purchase,
    name: 'purchase',
    idField: 'purchaseId',
    modules: {
      [documentTypes.order]: 'stock_purchase_list',
      [documentTypes.return]: 'stock_purchase_refund_list',
    },
    contract: { kind: purchaseContract, module: 'contract_list2', contract_type: contractTypes.purchase },
    numberPrefixes: { [documentTypes.order]: 'CG', [documentTypes.return]: 'CT' },
    stockMoves: { [documentTypes.order]: 'purchase', [documentTypes.return]: 'purchaseReturn' },
    stockModeSetting: 'purchase_inventory_mode',
    priceField: 'purchase_price',
    taxRateField: 'purchase_tax_rate',
    bills: billSides.expenditure,
    debts: debtSides.payable,
    advances: advanceSides.prepayable,
    replyLists: { bills: 'expenditure_list', debts: 'payable_list', advances: 'prepayable_list' },
    billCategory: ['expendituretype', '采购进货'],
    debtCategory: ['payabletype', '货款'],
  },
} as const
export type TradeSide = (typeof tradeSides)[keyof typeof tradeSides]

/**
 * Returns the module whose rights control access to the amounts and payments of a document. An empty `document` means a sale
 * or purchase that is no return.
 */
export const moneyModule = (
  { name, modules }: TradeSide,
  document: { op_type?: unknown; is_member_order?: unknown } = {},
): ModuleKey =>
  name === 'sales' && Number(document.is_member_order) === 1
    ? 'member_sale_list'
    : modules[parseDocumentType(document)]

/** Returns the rights that allow a user to settle a document. One of them is enough. */
export const rightsToSettleDocument = (
  side: TradeSide,
  document: { op_type?: unknown; is_member_order?: unknown },
): Right[] => rightsToSettle(moneyModule(side, document))

/** Returns the type of a document. Any other value than that of returns means a sale or purchase. */
export const parseDocumentType = ({ op_type }: { op_type?: unknown }): DocumentType =>
  Number(op_type) === documentTypes.return ? documentTypes.return : documentTypes.order
