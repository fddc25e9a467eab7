import type { ModuleKey } from '../../../src/shared/rights'
import { type Right, rightsToSettle } from '../../core'
import { advanceSides } from '../money/advanceUse'
import { billSides } from '../money/bills'
import { debtSides } from '../money/debts'
import { purchaseContract, salesContract } from './contracts'
import { purchase, sales } from './documents'

/** What sales and purchases call the same things. */
export const tradeSides = {
  sales: {
    kind: sales,
    name: 'sales',
    id: 'salesId',
    modules: { 1: 'stock_sale_list', 2: 'stock_sale_refund_list' },
    /** The contracts that its orders deliver; their rights open those, too. */
    contract: { kind: salesContract, module: 'contract_list1', contract_type: 1 },
    /** How the numbers of its documents begin. */
    numbers: { 1: 'XS', 2: 'XT' },
    moves: { 1: 'sale', 2: 'saleReturn' },
    mode: 'sales_inventory_mode',
    price: 'sale_price',
    tax_rate: 'sale_tax_rate',
    bills: billSides.income,
    debts: debtSides.receivable,
    advances: advanceSides.prereceivable,
    lists: { bills: 'income_list', debts: 'receivable_list', advances: 'prereceivable_list' },
    /** What a book calls goods among the categories of bills, and of debts. */
    billType: ['incometype', '销售出货'],
    debtType: ['receivabletype', '货款'],
  },
  purchase: {
    kind: purchase,
    name: 'purchase',
    id: 'purchaseId',
    modules: { 1: 'stock_purchase_list', 2: 'stock_purchase_refund_list' },
    contract: { kind: purchaseContract, module: 'contract_list2', contract_type: 2 },
    numbers: { 1: 'CG', 2: 'CT' },
    moves: { 1: 'purchase', 2: 'purchaseReturn' },
    mode: 'purchase_inventory_mode',
    price: 'purchase_price',
    tax_rate: 'purchase_tax_rate',
    bills: billSides.expenditure,
    debts: debtSides.payable,
    advances: advanceSides.prepayable,
    lists: { bills: 'expenditure_list', debts: 'payable_list', advances: 'prepayable_list' },
    billType: ['expendituretype', '采购进货'],
    debtType: ['payabletype', '货款'],
  },
} as const
export type TradeSide = (typeof tradeSides)[keyof typeof tradeSides]

/** Whose rights open the money of a document, whatever state it is in. */
export const moneyModule = (
  { name, modules }: TradeSide,
  document: { op_type?: unknown; is_member_order?: unknown } = {},
): ModuleKey =>
  name === 'sales' && Number(document.is_member_order) === 1
    ? 'member_sale_list'
    : modules[opTypeOf(document)]

/** One of these rights settles a document. */
export const toSettle = (
  side: TradeSide,
  document: { op_type?: unknown; is_member_order?: unknown },
): Right[] => rightsToSettle(moneyModule(side, document))

/** Whatever a request says, only 2 is a return. */
export const opTypeOf = ({ op_type }: { op_type?: unknown }): 1 | 2 => (Number(op_type) === 2 ? 2 : 1)
