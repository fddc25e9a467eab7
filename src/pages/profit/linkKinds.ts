import type { Flag } from '@/shared/flagNames'
import { documentTypes } from '@/shared/documents'
import { type ProfitLinkType, profitLinkTypes } from '@/shared/profit'
import { type RecordKind, openRecord } from '@/common/recordPages'
import type { ListRecord } from '@/components/listItems/listItem'
import { type PageName, returnResult } from '@/shell/pages'

// Types of records that can be linked to the profit of an order or contract, by their `relation_type`.

interface LinkKind {
  name: string
  addLabel: string
  /** The page that selects a record to link. */
  picker?: PageName
  query?: Record<string, string | number>
  kind?: RecordKind
  /** Raised when such a record changes. */
  flag: Flag
}

const kinds: Record<number, LinkKind> = {
  [profitLinkTypes.expense]: {
    name: '其它支出',
    addLabel: '关联支出单',
    picker: 'erpSalesProfitsOtherSpendSelect',
    kind: 'expenditure',
    flag: 'sync_spend_bill',
  },
  [profitLinkTypes.income]: {
    name: '其它收入',
    addLabel: '关联收入单',
    picker: 'erpSalesProfitsOtherIncomeSelect',
    kind: 'income',
    flag: 'sync_income_bill',
  },
  [profitLinkTypes.payable]: {
    name: '其它应付款',
    addLabel: '关联应付款',
    picker: 'erpSalesProfitsOtherPaySelect',
    kind: 'payable',
    flag: 'sync_pay',
  },
  [profitLinkTypes.receivable]: {
    name: '其它应收款',
    addLabel: '关联应收款',
    picker: 'erpSalesProfitsOtherReceiveSelect',
    kind: 'receivable',
    flag: 'sync_receivable',
  },
  [profitLinkTypes.purchase]: {
    name: '原材料',
    addLabel: '关联原材料',
    picker: 'erpSalesProfitsOtherCostSelect',
    query: { op_type: documentTypes.order, order_from: "''" },
    kind: 'purchase',
    flag: 'update_purchase_list',
  },
}
/** Returns the type of linked records with this `relation_type`; one without a picker if the type is unknown. */
export const getLinkKind = (type: unknown): LinkKind =>
  kinds[Number(type)] ?? { name: '其它', addLabel: '添加关联', flag: 'sync_pay' }

/** A linked record, as the picker returns it and the service stores it. */
export interface ProfitLink {
  relation_id: number | string
  relation_type_name?: string
  relation_type?: number | string
  date: string
  amount: number | string
  remark: string
  category_name?: string
}

/** Closes a picker and returns the selected record, to link it to the profit of an order or contract. */
export function returnProfitLink(type: ProfitLinkType, row: ListRecord): void {
  const isBill = type === profitLinkTypes.expense || type === profitLinkTypes.income
  // Bills, debts and purchases have different names for these fields.
  returnResult({
    selectBill: {
      relation_id: row.id,
      relation_type_name: kinds[type]!.name,
      relation_type: type,
      date: row.expenditure_date || row.income_date || row.date,
      amount: row.money ?? row.total_amount ?? row.amount,
      remark: isBill ? row.detail : row.remark,
      category_name: isBill ? row.category_name : row.payee_name,
    } satisfies ProfitLink,
  })
}

/** Opens a record that is linked to the profit of an order or contract. `type` is the link's `relation_type`. */
export const openLinkedRecord = (type: unknown, { relation_id }: ProfitLink) => {
  const { kind } = getLinkKind(type)
  if (kind) openRecord(kind, relation_id)
}
