import type { ContractType } from '@/shared/documents'
import { formatQuantity } from '@/common/numbers'
import { contractKinds, openRecord } from '@/common/recordPages'
import type { LinkedRecord } from './linkedRecords.vue'

// Shows sales documents, purchase documents and contracts in the `<LinkedRecords>` of a bill or a debt.

export type Row = Record<string, any>

const toLinkedRecord = (
  document: Row,
  totalLabel: string,
  open: () => unknown,
  additionalLines: string[][] = [],
): LinkedRecord => ({
  lines: [
    [`来往单位: ${document.payee_name}`],
    ...additionalLines,
    [`数量: ${formatQuantity(document.quantity)}`, `日期: ${document.date}`],
    [`${totalLabel}: ${document.total_amount}元`, `余额: ${document.amount_balance}元`],
    [`详细事项: ${document.remark}`],
  ],
  open,
})

/** Converts a sales document for `<LinkedRecords>`. */
export const toLinkedSale = (document: Row) =>
  toLinkedRecord(document, '销售金额', () => openRecord('sales', document.id, { op_type: document.op_type }))

/** Converts a purchase document for `<LinkedRecords>`. */
export const toLinkedPurchase = (document: Row) =>
  toLinkedRecord(document, '采购金额', () =>
    openRecord('purchase', document.id, { op_type: document.op_type }),
  )

/** Opens the detail page of a contract. `defaultType` applies if `contract_type` is missing. */
export const openContract = ({ id, contract_type }: Row, defaultType: ContractType) =>
  openRecord(contractKinds[contract_type as ContractType] ?? contractKinds[defaultType], id)

/**
 * Returns a function that converts a contract to an entry of `<LinkedRecords>`. `defaultType` is used for contracts without
 * `contract_type`.
 */
export const toLinkedContract = (defaultType: ContractType) => (document: Row) =>
  toLinkedRecord(document, '总金额', () => openContract(document, defaultType), [
    [`合同编号: ${document.contract_no}`],
  ])
