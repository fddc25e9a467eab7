import { formatQuantity } from '@/common/numbers'
import { contractKinds, openRecord } from '@/common/recordPages'
import type { LinkedRecord } from './linkedRecords.vue'

// How sales and purchase documents and contracts show among the links of a bill or a debt.

export type Row = Record<string, any>

const linked = (each: Row, total: string, open: () => unknown, number: string[][] = []): LinkedRecord => ({
  lines: [
    [`来往单位: ${each.payee_name}`],
    ...number,
    [`数量: ${formatQuantity(each.quantity)}`, `日期: ${each.date}`],
    [`${total}: ${each.total_amount}元`, `余额: ${each.amount_balance}元`],
    [`详细事项: ${each.remark}`],
  ],
  open,
})

export const linkedSale = (each: Row) =>
  linked(each, '销售金额', () => openRecord('sales', each.id, { op_type: each.op_type }))

export const linkedPurchase = (each: Row) =>
  linked(each, '采购金额', () => openRecord('purchase', each.id, { op_type: each.op_type }))

/** Opens a contract as what it is: with a customer (1) or a supplier (2), the usual one where it doesn't say. */
export const openContract = ({ id, contract_type }: Row, usual: 1 | 2) =>
  openRecord(contractKinds[contract_type as 1 | 2] ?? contractKinds[usual], id)

export const linkedContract = (usual: 1 | 2) => (each: Row) =>
  linked(each, '总金额', () => openContract(each, usual), [[`合同编号: ${each.contract_no}`]])
