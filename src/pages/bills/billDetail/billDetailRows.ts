import type { RecordOf } from '@/common/replies'
import type { FinanceServiceUrl } from '@/shared/services'
import { billRelationTypes } from '@/shared/bills'
import { revocationStatuses } from '@/shared/approvals'
import { isSameValue } from '@/common/numbers'
import { type RecordKind, billTypes, debtKinds, openRecord } from '@/common/recordPages'
import { type RecordState, billState } from '@/components/listItems/listItem'
import {
  type Row,
  toLinkedContract,
  toLinkedPurchase,
  toLinkedSale,
} from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type DetailRow, type TappableRow, customFieldRows } from '@/components/record/recordView'
import type { BillDetailSide } from './billDetailSides'

/** An income or expense bill as the service sends it. */
export type Bill = RecordOf<
  typeof FinanceServiceUrl,
  'GetIncomeInfo' | 'GetExpenditureInfo',
  'IncomeInfo' | 'ExpenditureInfo'
>

export const isDeleted = (bill: Bill) => bill.is_recyclebin === 1

/** Returns the status to be shown for a bill, or undefined if there is none. */
export const billDisplayState = (bill: Bill): RecordState | undefined =>
  bill.revoke_status === revocationStatuses.open
    ? { text: '撤销待审核', className: 'awaiting' }
    : billState(bill)

/**
 * Returns the question to ask before a bill is deleted. If the bill was made from another record, such as a debt, the
 * question warns that this record changes, too.
 */
export function deletionQuestion({ relation_type }: Bill, { debt }: BillDetailSide) {
  if (!(Number(relation_type) > 0)) return '确定删除吗？'
  return `确定删除吗？关联${relation_type === billRelationTypes.debt ? debt.name : '账单'}将撤回数据!`
}

/** Returns how much the bill can still settle, in yuan: its amount, or the open amount if that is less. */
export const settleableAmount = ({ money, cancellation_amount }: Bill) =>
  Number(money) > Number(cancellation_amount) ? cancellation_amount : money

const positiveOrEmpty = (value: unknown) => (Number(value) > 0 ? value : '')

/** Builds the rows with the fields of a bill, for its detail page. `more` contains rows that are hidden at first. */
export function billDetailRows(
  bill: Bill,
  { bill_type, dateField }: BillDetailSide,
): { rows: DetailRow[]; more: DetailRow[] } {
  const pettyCashAmount = bill.petty_cash_list?.[0]?.money ?? '0'
  const pettyCashRow: DetailRow = ['备用金抵扣', pettyCashAmount]
  const isExpense = bill_type === billTypes.expense
  const isPaidByPettyCash = isExpense && Number(pettyCashAmount) > 0
  const showsBalances = bill.show_balance === 1
  return {
    rows: [
      ['账单日期', bill[dateField]],
      ['支付账户', bill.paytype_name],
      ['手续费', positiveOrEmpty(bill.charge_amount)],
      ...(isPaidByPettyCash ? [pettyCashRow] : []),
      ['坏账金额', positiveOrEmpty(bill.bad_amount)],
      ['来往单位', bill.payee_name],
      ['子单位', bill.payee_project_name],
      ['经手人', bill.sponsor_name],
      ['关联项目', bill.project_name],
      ['关联部门', bill.department_name],
      ['标签', bill.tags],
      ...customFieldRows(bill),
    ],
    more: [
      ...(isExpense && !isPaidByPettyCash ? [pettyCashRow] : []),
      ['是否开票', bill.is_need_invoice === 1 ? '是' : '否'],
      ['记账后账户余额', bill.balance, showsBalances && `${bill.balance ?? ''}`], // A balance of 0 is shown, too.
      ['记账后总余额', bill.total_balance, showsBalances && `${bill.total_balance ?? ''}`],
      ['录入员', bill.user_name],
      ['录入时间', bill.add_time],
      ['更新时间', bill.last_modify_time],
    ],
  }
}

/** Builds rows that open a related record when they are tapped, such as the expense claim that the bill pays. */
export function relatedRecordRows(bill: Bill): TappableRow[] {
  const canOpenSource = bill.action_list?.view_relation !== 0
  /** Returns the id of the record that the bill was made from, if it is of this type and the user may open it. */
  const sourceId = (relation_type: number) =>
    canOpenSource && isSameValue(bill.relation_type, relation_type) && bill.relation_id
  const links: [label: string, id: unknown, kind: RecordKind][] = [
    ['预收款', bill.prereceivable_id, 'prereceivable'],
    ['预付款', bill.prepayable_id, 'prepayable'],
    ['报销单', sourceId(billRelationTypes.expenseClaim), 'reimbursement'],
    ['备用金', bill.petty_cash_list?.[0]?.id, 'pettyCash'],
    ['委外加工任务', sourceId(billRelationTypes.outsourcing), 'outTask'],
    ['坏账', bill.bad_id, 'accountBad'],
    ['收入账单', bill.income_id, 'income'],
    ['支出账单', bill.expenditure_id, 'expenditure'],
  ]
  return links
    .filter(([, id]) => Number(id) > 0)
    .map(([label, id, kind]) => ({ label: `关联${label}`, run: () => openRecord(kind, Number(id)) }))
}

/**
 * Builds the sections of a bill's detail page that list settled debts, orders and contracts. Sections without records are
 * returned too, but the page doesn't show them.
 */
export function billLinkedRecordSections(
  bill: Bill,
  { bill_type, contract_type, debt, amountPrefix }: BillDetailSide,
) {
  const toSettledDebt = (row: Row): LinkedRecord => ({
    lines: [
      [`类别: ${row.category_name}`],
      [`本次核销: ${row.cancellation_amount}元`, `日期: ${row.date}`],
      [`${amountPrefix}金额: ${row.amount}元`, `${amountPrefix}余额: ${row.amount_balance}元`],
      [`详细事项: ${row.remark}`],
    ],
    // Without an id, the user may only see the debt in lists.
    open: isSameValue(row.id, 0) ? undefined : () => openRecord(debtKinds[bill_type], row.id),
  })
  const lists: [title: string, list: Row[] | undefined, show: (row: Row) => LinkedRecord][] = [
    [`已核销${debt.name}`, bill.cancellation_list, toSettledDebt],
    ['关联销售单', bill.sales_list, toLinkedSale],
    ['计入利润的销售单', bill.sales_profit_list, toLinkedSale],
    ['关联采购单', bill.purchase_list, toLinkedPurchase],
    ['关联合同', bill.contract_list, toLinkedContract(contract_type)],
    ['计入利润的合同', bill.contract_profit_list, toLinkedContract(contract_type)],
  ]
  return lists.map(([title, list, toRecord]) => ({ title, records: (list ?? []).map(toRecord) }))
}
