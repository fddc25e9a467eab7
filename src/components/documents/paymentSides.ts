import { documentTypes, type DocumentType } from '@/shared/documents'
import { debtSideCodes, type DebtSideCode } from '@/shared/debts'
import { advanceSideCodes, type AdvanceSideCode } from '@/shared/advanceOperations'
import { type TradeSide, tradeSides } from './tradeSides'

/** What differs between the payment pages of sales and purchases. */
export interface PaymentSide {
  document: TradeSide
  action: 'SalesPayment' | 'PurchasePayment'
  /** Categories of the bills. `defaultName` is the name of the default category. */
  categories: {
    of: 'income_type' | 'spend_type'
    type: 'incometype' | 'expendituretype'
    defaultName: string
  }
  /** Placeholder for the second level of the category. */
  secondLevelPlaceholder: string
  /** Whether a second level is required if the category has one. */
  requiresSecondLevel: boolean
  /** Whether the handling charge is calculated by the rules of the account. Otherwise it is only entered. */
  chargesByRule: boolean
  /** Whether several accounts together can't pay more than is due. */
  limitsAccounts: boolean
  /** Words for the debt that remains and for the advance that can pay the document. */
  debtLabel: '应收款' | '应付款'
  advance: { name: '预收货款' | '预付货款'; op_type: AdvanceSideCode }
  /** Whether petty cash of the document's employee can pay it, too. */
  canUsePettyCash: boolean
  /** Whether the open amount is shown before an advance is deducted. */
  includesDeduction: boolean
  account_period_type: Record<DocumentType, DebtSideCode>
  texts: Record<DocumentType, { title: string; about: string; amount: string; open: string; hint: string }>
}

export const paymentSides: Record<'sales' | 'purchase', PaymentSide> = {
  sales: {
    document: tradeSides.sales,
    action: 'SalesPayment',
    categories: { of: 'income_type', type: 'incometype', defaultName: '销售出货' },
    secondLevelPlaceholder: '请选择二级类别',
    requiresSecondLevel: false,
    chargesByRule: true,
    limitsAccounts: false,
    debtLabel: '应收款',
    advance: { name: '预收货款', op_type: advanceSideCodes.received },
    canUsePettyCash: false,
    includesDeduction: true,
    account_period_type: {
      [documentTypes.order]: debtSideCodes.receivable,
      [documentTypes.return]: debtSideCodes.payable,
    },
    texts: {
      [documentTypes.order]: {
        title: '编辑销售出货财务',
        about: '销售出货基本信息',
        amount: '本次实收',
        open: '应收余额',
        hint: '输入实收金额，剩余未支付款项将自动记入应收款',
      },
      [documentTypes.return]: {
        title: '编辑销售退货财务',
        about: '销售退货基本信息',
        amount: '本次实退',
        open: '应退余额',
        hint: '输入实退金额，剩余未支付款项将自动冲抵应收款',
      },
    },
  },
  purchase: {
    document: tradeSides.purchase,
    action: 'PurchasePayment',
    categories: { of: 'spend_type', type: 'expendituretype', defaultName: '采购进货' },
    secondLevelPlaceholder: '请选择支出类别',
    requiresSecondLevel: true,
    chargesByRule: false,
    limitsAccounts: true,
    debtLabel: '应付款',
    advance: { name: '预付货款', op_type: advanceSideCodes.paid },
    canUsePettyCash: true,
    includesDeduction: false,
    account_period_type: {
      [documentTypes.order]: debtSideCodes.payable,
      [documentTypes.return]: debtSideCodes.receivable,
    },
    texts: {
      [documentTypes.order]: {
        title: '编辑采购进货财务',
        about: '采购进货基本信息',
        amount: '本次实付',
        open: '应付余额',
        hint: '输入实付金额，剩余未支付款项将自动记入应付款账户',
      },
      [documentTypes.return]: {
        title: '编辑采购退货财务',
        about: '采购退货基本信息',
        amount: '本次实退',
        open: '应退余额',
        hint: '输入实退金额，剩余未支付款项将自动冲抵应付款',
      },
    },
  },
}
