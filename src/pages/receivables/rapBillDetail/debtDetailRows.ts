import type { RecordOf } from '@/common/replies'
import type { FinanceServiceUrl } from '@/shared/services'
import { auditStatuses } from '@/shared/approvals'
import { contractTypes } from '@/shared/documents'
import { debtRelationTypes, debtStatuses } from '@/shared/debts'
import { isSameValue } from '@/common/numbers'
import { type RecordKind, openRecord, debtTypes } from '@/common/recordPages'
import type { RecordState } from '@/components/listItems/listItem'
import {
  type Row,
  toLinkedContract,
  toLinkedPurchase,
  toLinkedSale,
} from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type DetailRow, customFieldRows } from '@/components/record/recordView'
import type { DebtPageSide } from '../debtPageSides'

/** A receivable or payable as the service sends it. */
export type Debt = RecordOf<
  typeof FinanceServiceUrl,
  'GetReceivableInfo' | 'GetPayableInfo',
  'ReceivableInfo' | 'PayableInfo'
>

const classNameByApproval: Record<number, RecordState['className']> = {
  [auditStatuses.pending]: 'awaiting',
  [auditStatuses.rejected]: 'rejected',
}

/**
 * Returns the text and the CSS class of a debt's status: awaiting approval, rejected, open or settled. Returns undefined if
 * the status is unknown.
 */
export function debtDisplayState({ audit_status, audit_status_cn, status }: Debt): RecordState | undefined {
  const className = classNameByApproval[audit_status]
  if (className) return { text: audit_status_cn, className: className }
  if (status === debtStatuses.open) return { text: '待处理', className: 'awaiting' }
  if (status === debtStatuses.settled) return { text: '已处理', className: 'approved' }
}

/** Builds the rows with the fields of a debt, for its detail page. */
export const debtDetailRows = (debt: Debt, { amountPrefix }: DebtPageSide): DetailRow[] => [
  ['来往单位', debt.payee_name],
  ['子单位', debt.payee_project_name],
  [`${amountPrefix}余额`, debt.amount_balance],
  ['账单日期', debt.date],
  ['账期', debt.account_period],
  ['关联项目', debt.project_name],
  ['关联部门', debt.department_name],
  ['是否开票', debt.is_need_invoice === 1 ? '是' : '否'],
  ...customFieldRows(debt),
  ['录入时间', debt.add_time],
]

/** Creates the function that shows a debt which this one was offset against. */
const toOffsetDebt =
  (amountPrefix: DebtPageSide['amountPrefix']) =>
  (row: Row): LinkedRecord => ({
    lines: [
      [`类别: ${row.category_name}`],
      [`日期: ${row.date}`, `本次对冲: ${row.hg_amount}元`],
      [`${amountPrefix}金额: ${row.amount}元`, `${amountPrefix}余额: ${row.amount_balance}元`],
      ...(row.detail ? [[`详细事项: ${row.detail}`]] : []),
    ],
  })

/** Opens a related record. Without an id, the user may only see it in lists. */
const openLinkedRecord = (kind: RecordKind, { id }: Row) =>
  isSameValue(id, 0) ? undefined : () => openRecord(kind, id)

/**
 * Creates the function that shows a bill which has settled a part of the debt, or will once it is approved. A bill that the
 * user may not see has only an amount.
 */
const toSettlingBill =
  (kind: 'income' | 'expenditure') =>
  (row: Row): LinkedRecord => {
    const amount = `${row.is_pending ? '待审核' : '本次核销'}: ${row.amount}元`
    if (!row.date) return { lines: [[amount]] }
    return {
      lines: [
        [`类别: ${row.category_name}`],
        [`日期: ${row.date}`, amount],
        ...(row.detail ? [[`详细事项: ${row.detail}`]] : []),
      ],
      open: openLinkedRecord(kind, row),
    }
  }

const toWriteOff = (row: Row): LinkedRecord => ({
  lines: [[`坏账金额: ${row.amount}元`], [`日期: ${row.date}`]],
  open: openLinkedRecord('accountBad', row),
})

const toTask = (id: number): LinkedRecord => ({
  lines: [['委外加工任务']],
  open: () => openRecord('outTask', id),
})

/**
 * Builds the sections of a debt's detail page that list linked records, such as orders, contracts and bills. Sections
 * without records are included. The page hides them.
 */
export function debtLinkedRecordSections(debt: Debt, { billType, label }: DebtPageSide) {
  const contract_type = billType === debtTypes.receivable ? contractTypes.sales : contractTypes.purchase
  // A negative receivable is offset against receivables, a negative payable against payables.
  const offsetTitle = (title: string) => (label === title ? `负数对冲${title}` : `对冲${title}`)
  const lists: [title: string, list: Row[] | undefined, show: (row: Row) => LinkedRecord][] = [
    ['关联销售单', debt.sales_list, toLinkedSale],
    ['计入利润的销售单', debt.sales_profit_list, toLinkedSale],
    ['关联采购单', debt.purchase_list, toLinkedPurchase],
    ['关联合同', debt.contract_list, toLinkedContract(contract_type)],
    ['计入利润的合同', debt.contract_profit_list, toLinkedContract(contract_type)],
    ['关联收入账单', debt.income_list, toSettlingBill('income')],
    ['关联支出账单', debt.expenditure_list, toSettlingBill('expenditure')],
    [offsetTitle('应收款'), debt.hg_receivable_list, toOffsetDebt('应收')],
    [offsetTitle('应付款'), debt.hg_payable_list, toOffsetDebt('应付')],
    ['坏账记录', debt.bad_list, toWriteOff],
  ]
  const sections = lists.map(([title, list, toRecord]) => ({ title, records: (list ?? []).map(toRecord) }))
  const isForTask = billType === debtTypes.payable && debt.relation_type === debtRelationTypes.outsourcing
  const { relation_id: taskId } = debt
  const canOpenTask = debt.action_list?.view_relation !== 0
  if (isForTask && taskId && canOpenTask)
    sections.unshift({ title: '关联委外加工', records: [toTask(taskId)] })
  return sections
}
