import { contractTypes, type ContractType } from '@/shared/documents'
import { tradeSides } from '@/components/documents/tradeSides'
import { type FormSide, formSides } from '@/components/documents/formSides'
import type { PageName, Query } from '@/shell/pages'

// What differs between the pages for contracts with customers (1) and with suppliers (2).

export interface ContractSide {
  contract_type: ContractType
  label: '销售合同' | '采购合同'
  module: 'contract_list1' | 'contract_list2'
  editorPage: PageName
  /** Side of the orders that deliver it. */
  documentSide: FormSide
  /** Company option that says whether the amount of a new contract is calculated or entered. */
  amountTypeOption: 'sales_contract_amount_type' | 'purchase_contract_amount_type'
  /** Label of the button that adds goods. */
  addLabel: string
  /** Labels of the total quantity and of the paid amount. */
  quantityLabel: '销售总量' | '采购总量'
  paidLabel: '已收金额' | '已付金额'
}

export const contractSides: Record<'sales' | 'purchase', ContractSide> = {
  sales: {
    contract_type: contractTypes.sales,
    label: '销售合同',
    module: 'contract_list1',
    editorPage: 'editorSalesAgreement',
    documentSide: formSides.sales,
    amountTypeOption: 'sales_contract_amount_type',
    addLabel: '添加销售合同产品',
    quantityLabel: '销售总量',
    paidLabel: '已收金额',
  },
  purchase: {
    contract_type: contractTypes.purchase,
    label: '采购合同',
    module: 'contract_list2',
    editorPage: 'editorPurchaseAgreement',
    documentSide: formSides.purchase,
    amountTypeOption: 'purchase_contract_amount_type',
    addLabel: '添加产品',
    quantityLabel: '采购总量',
    paidLabel: '已付金额',
  },
}

/** Returns the side for the `contract_type` in a page's query. Any other value than that of sales means purchases. */
export const parseContractSide = ({ contract_type }: Query): ContractSide =>
  Number(contract_type) === contractTypes.sales ? contractSides.sales : contractSides.purchase

/**
 * Returns the reload flags to raise after a contract was changed. Pages that show contracts, orders, bills or debts reload
 * on these flags.
 */
export const contractFlags = ({ documentSide }: ContractSide) => [
  'update_agreement_list' as const,
  ...tradeSides[documentSide.name].flags,
]
