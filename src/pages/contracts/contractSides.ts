import { documentSides } from '@/components/documents/documentSides'
import { type FormSide, formSides } from '@/components/documents/formSides'
import type { PageName, Query } from '@/shell/pages'

// Contracts with customers (1) and with suppliers (2), and what their pages differ in.

export interface ContractSide {
  contract_type: 1 | 2
  what: '销售合同' | '采购合同'
  module: 'contract_list1' | 'contract_list2'
  editor: PageName
  /** The orders that deliver it, and how its lines are entered. */
  form: FormSide
  /** Which of the company's options tells how the amount of a new one is known. */
  amountType: 'sales_contract_amount_type' | 'purchase_contract_amount_type'
  /** How goods are added to it. */
  add: string
  /** What its totals call the goods, and money that has been paid. */
  quantity: '销售总量' | '采购总量'
  paid: '已收金额' | '已付金额'
}

export const contractSides: Record<'sales' | 'purchase', ContractSide> = {
  sales: {
    contract_type: 1,
    what: '销售合同',
    module: 'contract_list1',
    editor: 'editorSalesAgreement',
    form: formSides.sales,
    amountType: 'sales_contract_amount_type',
    add: '添加销售合同产品',
    quantity: '销售总量',
    paid: '已收金额',
  },
  purchase: {
    contract_type: 2,
    what: '采购合同',
    module: 'contract_list2',
    editor: 'editorPurchaseAgreement',
    form: formSides.purchase,
    amountType: 'purchase_contract_amount_type',
    add: '添加产品',
    quantity: '采购总量',
    paid: '已付金额',
  },
}

/** Whatever a page was opened with, or without, only 1 is a sales contract. */
export const contractSideOf = ({ contract_type }: Query): ContractSide =>
  Number(contract_type) === 1 ? contractSides.sales : contractSides.purchase

/** Raised with whatever a contract has led to: its orders, bills and debts. */
export const flagsOf = ({ form }: ContractSide) => [
  'update_agreement_list' as const,
  ...documentSides[form.side].flags,
]
