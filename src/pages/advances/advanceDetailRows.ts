import type { RecordOf } from '@/common/replies'
import type { FinanceServiceUrl } from '@/shared/services'
import { billKinds, openRecord } from '@/common/recordPages'
import { type Row, openContract } from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type DetailRow, customFieldRows } from '@/components/record/recordView'
import type { AdvancePageSide } from './advancePageSides'

/** A record of an advance as the service sends it. */
export type Advance = RecordOf<
  typeof FinanceServiceUrl,
  'GetPreReceivableInfo' | 'GetPrePayableInfo',
  'PreReceivableInfo' | 'PrePayableInfo'
>

const above0 = (amount: unknown) => (Number(amount) > 0 ? amount : undefined)

/** Builds the rows with the fields of an advance, for its detail page. */
export function advanceDetailRows(info: Advance, side: AdvancePageSide): DetailRow[] {
  const { name, entryForm } = side
  const sponsor: DetailRow = ['经手人', info.sponsor_name, true]
  const concerns: DetailRow[] = [
    ['关联项目', info.project_name],
    ['关联部门', info.department_name],
  ]
  return [
    ['凭证编号', info.voucher_no, true],
    ['往来单位', info.payee_name, true],
    ['子单位', info.payee_project_name],
    ['款项类别', info.category_name, true],
    ['款项金额', info.amount, true],
    ['利息', above0(info.interest)],
    ['手续费', above0(info.charge_amount)],
    ['日期', info[entryForm.dateField], true],
    ['支付账户', info.paytype_name, true],
    ...(name === 'prereceivable' ? [sponsor, ...concerns] : [...concerns, sponsor]),
    ['录入员', info.user_name, true],
    ...customFieldRows(info),
    ['状态', info.status_cn, true],
    ['录入时间', info.add_time],
  ]
}

const linked = (title: string, amount: unknown, row: Row, open?: () => unknown): LinkedRecord => ({
  lines: [[title], [`金额: ${amount}元`, `日期: ${row.date}`], [`详细事项: ${row.remark}`]],
  open,
})
const advance = (row: Row) => linked(`类别: ${row.category_name}`, row.amount, row)

/**
 * Returns the lists of records that are linked to an advance, such as bills and contracts, for its detail page. Each list
 * has a title. The page hides empty lists.
 */
export function linkedRecordSections(info: Advance, side: AdvancePageSide) {
  const { name } = side
  const { bill_type } = side.bill
  const bill = (row: Row) =>
    linked(`类别: ${row.category_name}`, row.amount, row, () => openRecord(billKinds[bill_type], row.id))
  const contract = (row: Row) =>
    linked(`合同编号: ${row.contract_no}`, row.total_amount, row, () => openContract(row, bill_type ? 2 : 1))
  const order = (row: Row) =>
    linked(row.payee_name, row.amount, row, () =>
      openRecord(name === 'prereceivable' ? 'sales' : 'purchase', row.id, { op_type: row.op_type }),
    )
  const lists: [title: string, list: Row[] | undefined, show: (row: Row) => LinkedRecord][] =
    name === 'prereceivable'
      ? [
          ['关联预付款', info.prepayable_list, advance],
          ['关联收入', info.income_list, bill],
          ['关联合同', info.contract_list, contract],
          ['关联销售单', info.sale_list, order],
        ]
      : [
          ['关联预收款', info.prereceivable_list, advance],
          ['关联支出', info.expenditure_list, bill],
          ['关联合同', info.contract_list, contract],
          ['关联采购单', info.purchase_list, order],
        ]
  return lists.map(([title, list, show]) => ({ title, records: (list ?? []).map(show) }))
}
