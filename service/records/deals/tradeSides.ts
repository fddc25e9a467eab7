import type { ModuleKey } from '../../../src/shared/rights'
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
    modules: { 1: 'stock_sale_list', 2: 'stock_sale_refund_list' },
    /** Contracts that its orders deliver. */
    contract: { kind: salesContract, module: 'contract_list1', contract_type: 1 },
    /** Prefixes of document numbers. */
    numberPrefixes: { 1: 'XS', 2: 'XT' },
    stockMoves: { 1: 'sale', 2: 'saleReturn' },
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
    modules: { 1: 'stock_purchase_list', 2: 'stock_purchase_refund_list' },
    contract: { kind: purchaseContract, module: 'contract_list2', contract_type: 2 },
    numberPrefixes: { 1: 'CG', 2: 'CT' },
    stockMoves: { 1: 'purchase', 2: 'purchaseReturn' },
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
    : modules[parseOpType(document)]

/** Returns the rights that allow a user to settle a document. One of them is enough. */
export const rightsToSettleDocument = (
  side: TradeSide,
  document: { op_type?: unknown; is_member_order?: unknown },
): Right[] => rightsToSettle(moneyModule(side, document))

/** Returns 2 for a return. Any other value means a sale or purchase, 1. */
export const parseOpType = ({ op_type }: { op_type?: unknown }): 1 | 2 => (Number(op_type) === 2 ? 2 : 1)
