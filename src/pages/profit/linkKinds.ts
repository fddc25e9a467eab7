import type { Flag } from '@/shared/flagNames'
import { type RecordKind, openRecord } from '@/common/recordPages'
import type { ListRecord } from '@/components/listItems/listItem'
import { type PageName, returnResult } from '@/shell/pages'

// The records that can be linked to what an order or contract has earned, by the codes that services have for them.

interface LinkKind {
  name: string
  add: string
  picker?: PageName
  query?: Record<string, string | number>
  /** What is linked, and the flag that tells of its changes. */
  kind?: RecordKind
  flag: Flag
}

const kinds: Record<number, LinkKind> = {
  1: {
    name: '其它支出',
    add: '关联支出单',
    picker: 'erpSalesProfitsOtherSpendSelect',
    kind: 'expenditure',
    flag: 'sync_spend_bill',
  },
  2: {
    name: '其它收入',
    add: '关联收入单',
    picker: 'erpSalesProfitsOtherIncomeSelect',
    kind: 'income',
    flag: 'sync_income_bill',
  },
  3: {
    name: '其它应付款',
    add: '关联应付款',
    picker: 'erpSalesProfitsOtherPaySelect',
    kind: 'payable',
    flag: 'sync_pay',
  },
  4: {
    name: '其它应收款',
    add: '关联应收款',
    picker: 'erpSalesProfitsOtherReceiveSelect',
    kind: 'receivable',
    flag: 'sync_receivable',
  },
  6: {
    name: '原材料',
    add: '关联原材料',
    picker: 'erpSalesProfitsOtherCostSelect',
    query: { op_type: 1, order_from: "''" },
    kind: 'purchase',
    flag: 'update_purchase_list',
  },
}
export const linkKindOf = (type: unknown): LinkKind =>
  kinds[Number(type)] ?? { name: '其它', add: '添加关联', flag: 'sync_pay' }

/** A linked record, as its picker hands it back and services keep it. */
export interface Link {
  relation_id: number | string
  relation_type_name?: string
  relation_type?: number | string
  date: string
  amount: number | string
  remark: string
  category_name?: string
}

/** Hands a picked record back to the page of links below. */
export function handLink(type: 1 | 2 | 3 | 4 | 6, row: ListRecord): void {
  const bill = type <= 2
  returnResult({
    selectBill: {
      relation_id: row.id,
      relation_type_name: kinds[type]!.name,
      relation_type: type,
      date: row.expenditure_date || row.income_date || row.date,
      amount: row.money ?? row.total_amount ?? row.amount,
      remark: bill ? row.detail : row.remark,
      category_name: bill ? row.category_name : row.payee_name,
    } satisfies Link,
  })
}

export const openLink = (type: unknown, { relation_id }: Link) => {
  const { kind } = linkKindOf(type)
  if (kind) openRecord(kind, relation_id)
}
