import type { RecordOf } from '@/common/replies'
import type { FinanceServiceUrl } from '@/shared/services'
import { isSameValue } from '@/common/numbers'
import { type RecordKind, openRecord } from '@/common/recordPages'
import type { State } from '@/components/listItems/listItem'
import { type Row, linkedContract, linkedPurchase, linkedSale } from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type Fact, answersOf } from '@/components/record/recordView'
import type { DebtSide } from '../debtSides'

/** A receivable or payable as its service tells of it. */
export type Debt = RecordOf<
  typeof FinanceServiceUrl,
  'GetReceivableInfo' | 'GetPayableInfo',
  'ReceivableInfo' | 'PayableInfo'
>

const audited: Record<number, State['look']> = { 1: 'awaiting', 2: 'rejected' }

/** Until it is approved that counts; then whether anything is still open. */
export function stateOf({ audit_status, audit_status_cn, status }: Debt): State | undefined {
  const look = audited[audit_status]
  if (look) return { text: audit_status_cn, look }
  if (status === 1) return { text: '待处理', look: 'awaiting' }
  if (status === 2) return { text: '已处理', look: 'approved' }
}

export const rowsOf = (debt: Debt, { owed }: DebtSide): Fact[] => [
  ['来往单位', debt.payee_name],
  ['子单位', debt.payee_project_name],
  [`${owed}余额`, debt.amount_balance],
  ['账单日期', debt.date],
  ['账期', debt.account_period],
  ['关联项目', debt.project_name],
  ['关联部门', debt.department_name],
  ['是否开票', debt.is_need_invoice === 1 ? '是' : '否'],
  ...answersOf(debt),
  ['录入时间', debt.add_time],
]

/** A debt that this one was set off against. */
const offset =
  (owed: DebtSide['owed']) =>
  (each: Row): LinkedRecord => ({
    lines: [
      [`类别: ${each.category_name}`],
      [`日期: ${each.date}`, `本次对冲: ${each.hg_amount}元`],
      [`${owed}金额: ${each.amount}元`, `${owed}余额: ${each.amount_balance}元`],
      ...(each.detail ? [[`详细事项: ${each.detail}`]] : []),
    ],
  })

/** Opens a linked record; one without an id its reader finds in the list of such alone. */
const opener = (kind: RecordKind, { id }: Row) =>
  isSameValue(id, 0) ? undefined : () => openRecord(kind, id)

/** A bill that has settled a part of it. */
const bill =
  (kind: 'income' | 'expenditure') =>
  (each: Row): LinkedRecord => ({
    lines: [
      [`类别: ${each.category_name}`],
      [`日期: ${each.date}`, `本次核销: ${each.amount}元`],
      ...(each.detail ? [[`详细事项: ${each.detail}`]] : []),
    ],
    open: opener(kind, each),
  })

const badDebt = (each: Row): LinkedRecord => ({
  lines: [[`坏账金额: ${each.amount}元`], [`日期: ${each.date}`]],
  open: opener('accountBad', each),
})

const task = (id: number): LinkedRecord => ({
  lines: [['委外加工任务']],
  open: () => openRecord('outTask', id),
})

/** What the debt is linked to, each list a section of its own. */
export function linkedTo(debt: Debt, { billType, what }: DebtSide) {
  const contract_type = billType === 0 ? 1 : 2
  const setOff = (title: string) => (what === title ? `负数对冲${title}` : `对冲${title}`)
  const lists: [title: string, list: Row[] | undefined, show: (each: Row) => LinkedRecord][] = [
    ['关联销售单', debt.sales_list, linkedSale],
    ['计入利润的销售单', debt.sales_profit_list, linkedSale],
    ['关联采购单', debt.purchase_list, linkedPurchase],
    ['关联合同', debt.contract_list, linkedContract(contract_type)],
    ['计入利润的合同', debt.contract_profit_list, linkedContract(contract_type)],
    ['关联收入账单', debt.income_list, bill('income')],
    ['关联支出账单', debt.expenditure_list, bill('expenditure')],
    [setOff('应收款'), debt.hg_receivable_list, offset('应收')],
    [setOff('应付款'), debt.hg_payable_list, offset('应付')],
    ['坏账记录', debt.bad_list, badDebt],
  ]
  const sections = lists.map(([title, list, show]) => ({ title, records: (list ?? []).map(show) }))
  const { relation_type, relation_id, action_list } = debt
  if (billType === 1 && relation_type === 4 && relation_id && action_list?.view_relation !== 0)
    sections.unshift({ title: '关联委外加工', records: [task(relation_id)] })
  return sections
}
