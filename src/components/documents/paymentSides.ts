import { type DocumentTwin, type OpType, documentSides } from './documentSides'

/** What the finance steps of sales and purchases differ in. */
export interface PaymentSide {
  document: DocumentTwin
  action: 'SalesPayment' | 'PurchasePayment'
  /** Under which categories the money is filed, and which of them is meant for it. */
  categories: { of: 'income_type' | 'spend_type'; type: 'incometype' | 'expendituretype'; usual: string }
  /** Asks for the second level. */
  secondLevel: string
  /** Money without a second level is refused, where its category has one. */
  asksSecondLevel: boolean
  /** The accounts charge for it by their rules; else a charge is only typed. */
  chargesByRule: boolean
  /** Several accounts pay no more than there is to pay. */
  capsAccounts: boolean
  /** What is open with the counterparty afterwards, and what it holds, or is held, in advance. */
  debt: '应收款' | '应付款'
  advance: { name: '预收货款' | '预付货款'; op_type: 1 | 2 }
  /** The petty cash of the document's employee can cover it, too. */
  fromPettyCash: boolean
  /** What stays open is shown without what covers it. */
  showsCovered: boolean
  account_period_type: Record<OpType, 1 | 2>
  texts: Record<OpType, { title: string; about: string; amount: string; open: string; hint: string }>
}

export const paymentSides: Record<'sales' | 'purchase', PaymentSide> = {
  sales: {
    document: documentSides.sales,
    action: 'SalesPayment',
    categories: { of: 'income_type', type: 'incometype', usual: '销售出货' },
    secondLevel: '请选择二级类别',
    asksSecondLevel: false,
    chargesByRule: true,
    capsAccounts: false,
    debt: '应收款',
    advance: { name: '预收货款', op_type: 1 },
    fromPettyCash: false,
    showsCovered: true,
    account_period_type: { 1: 1, 2: 2 },
    texts: {
      1: {
        title: '编辑销售出货财务',
        about: '销售出货基本信息',
        amount: '本次实收',
        open: '应收余额',
        hint: '输入实收金额，剩余未支付款项将自动记入应收款',
      },
      2: {
        title: '编辑销售退货财务',
        about: '销售退货基本信息',
        amount: '本次实退',
        open: '应退余额',
        hint: '输入实退金额，剩余未支付款项将自动冲抵应收款',
      },
    },
  },
  purchase: {
    document: documentSides.purchase,
    action: 'PurchasePayment',
    categories: { of: 'spend_type', type: 'expendituretype', usual: '采购进货' },
    secondLevel: '请选择支出类别',
    asksSecondLevel: true,
    chargesByRule: false,
    capsAccounts: true,
    debt: '应付款',
    advance: { name: '预付货款', op_type: 2 },
    fromPettyCash: true,
    showsCovered: false,
    account_period_type: { 1: 2, 2: 1 },
    texts: {
      1: {
        title: '编辑采购进货财务',
        about: '采购进货基本信息',
        amount: '本次实付',
        open: '应付余额',
        hint: '输入实付金额，剩余未支付款项将自动记入应付款账户',
      },
      2: {
        title: '编辑采购退货财务',
        about: '采购退货基本信息',
        amount: '本次实退',
        open: '应退余额',
        hint: '输入实退金额，剩余未支付款项将自动冲抵应付款',
      },
    },
  },
}
