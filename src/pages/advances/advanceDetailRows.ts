import type { RecordOf } from '@/common/replies'
import type { FinanceServiceUrl } from '@/shared/services'
import { contractTypes } from '@/shared/documents'
import { billKinds, openRecord } from '@/common/recordPages'
import { type Row, openContract } from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { evenIfEmpty, type DetailRow, customFieldRows } from '@/components/record/recordView'
import type { AdvancePageSide } from './advancePageSides'

/** A record of an advance as the service sends it. */
export type Advance = RecordOf<
  typeof FinanceServiceUrl,
  'GetPreReceivableInfo' | 'GetPrePayableInfo',
  'PreReceivableInfo' | 'PrePayableInfo'
>

const above0 = (amount: unknown) => (Number(amount) > 0 ? amount : undefined)

export function advanceDetailRows(info: Advance, side: AdvancePageSide): DetailRow[] {
  const handler: DetailRow = ['经手人', info.sponsor_name, evenIfEmpty]
  const projectAndDepartment: DetailRow[] = [
    ['关联项目', info.project_name],
    ['关联部门', info.department_name],
  ]
  const isReceived = side.name === 'prereceivable'
  return [
    ['凭证编号', info.voucher_no, evenIfEmpty],
    ['往来单位', info.payee_name, evenIfEmpty],
    ['子单位', info.payee_project_name],
    ['款项类别', info.category_name, evenIfEmpty],
    ['款项金额', info.amount, evenIfEmpty],
    ['利息', above0(info.interest)],
    ['手续费', above0(info.charge_amount)],
    ['日期', info[side.entryForm.dateField], evenIfEmpty],
    ['支付账户', info.paytype_name, evenIfEmpty],
    ...(isReceived ? [handler, ...projectAndDepartment] : [...projectAndDepartment, handler]),
    ['录入员', info.user_name, evenIfEmpty],
    ...customFieldRows(info),
    ['状态', info.status_cn, evenIfEmpty],
    ['录入时间', info.add_time],
  ]
}

const toLinkedRecord = (title: string, amount: unknown, row: Row, open?: () => unknown): LinkedRecord => ({
  lines: [[title], [`金额: ${amount}元`, `日期: ${row.date}`], [`详细事项: ${row.remark}`]],
  open,
})
const toAdvance = (row: Row) => toLinkedRecord(`类别: ${row.category_name}`, row.amount, row)

/**
 * Returns the lists of records that are linked to an advance, such as bills and contracts, for its detail page. Each list
 * has a title. The page hides empty lists.
 */
export function linkedRecordSections(info: Advance, side: AdvancePageSide) {
  const isReceived = side.name === 'prereceivable'
  const toBill = (row: Row) =>
    toLinkedRecord(`类别: ${row.category_name}`, row.amount, row, () =>
      openRecord(billKinds[side.bill.bill_type], row.id),
    )
  const toContract = (row: Row) =>
    toLinkedRecord(`合同编号: ${row.contract_no}`, row.total_amount, row, () =>
      openContract(row, isReceived ? contractTypes.sales : contractTypes.purchase),
    )
  const toOrder = (row: Row) =>
    toLinkedRecord(row.payee_name, row.amount, row, () =>
      openRecord(isReceived ? 'sales' : 'purchase', row.id, { op_type: row.op_type }),
    )
  const lists: [title: string, list: Row[] | undefined, toRecord: (row: Row) => LinkedRecord][] = isReceived
    ? [
        ['关联预付款', info.prepayable_list, toAdvance],
        ['关联收入', info.income_list, toBill],
        ['关联合同', info.contract_list, toContract],
        ['关联销售单', info.sale_list, toOrder],
      ]
    : [
        ['关联预收款', info.prereceivable_list, toAdvance],
        ['关联支出', info.expenditure_list, toBill],
        ['关联合同', info.contract_list, toContract],
        ['关联采购单', info.purchase_list, toOrder],
      ]
  return lists.map(([title, list, toRecord]) => ({ title, records: (list ?? []).map(toRecord) }))
}
