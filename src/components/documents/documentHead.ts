import { requiredFieldChecks, emptyCounterparty } from '../moneyForm/moneyForm'
import { emptyPickerFields } from '../rows/recordPickers'
import type { SaveCheck } from '../save/useSave'

/** Fields that the head of a document can have. Each form chooses its rows, their order and their labels. */
export type HeadField =
  | 'payee'
  | 'date'
  | 'warehouse'
  | 'to_warehouse'
  | 'employee'
  | 'project'
  /** Project in which a member is served. */
  | 'shop'
  | 'department'
  | 'channel_source'
  | 'remark_print'
  | 'remark'
export type HeadRows = Partial<Record<HeadField, string>>

/**
 * Returns the rows of an order form: the label of each field, in display order. `employeeLabel` is the label of the field
 * `employee`. The row for the counterparty isn't included: `{ payee: '来往单位', ...orderHeadRows('销售员') }` adds it.
 */
export const orderHeadRows = (employeeLabel: string): HeadRows => ({
  date: '时间',
  warehouse: '仓库',
  employee: employeeLabel,
  project: '关联项目',
  department: '关联部门',
  channel_source: '渠道来源',
  remark_print: '备注(打印)',
  remark: '备注(不打印)',
})

/**
 * Returns the empty fields of a document form, such as counterparty, warehouse and date. The lines of goods aren't included.
 */
export const emptyHead = () => ({
  ...emptyCounterparty,
  ...emptyPickerFields('warehouse', 'to_warehouse', 'employee', 'project', 'department', 'channel_source'),
  date: '',
  remark_print: '',
  remark: '',
})
export type DocumentHead = ReturnType<typeof emptyHead>

/**
 * Returns the request fields of a document form, without its lines of goods. `rows` are the rows that the form shows, such
 * as `orderHeadRows(…)`. For example, the row `date` gives the field `date`, and the row `warehouse` gives `warehouse_id`
 * and `warehouse_name`.
 */
export function headRequestFields(form: DocumentHead, rows: HeadRows) {
  const names = Object.keys(rows).flatMap((field) =>
    field in form ? [field] : [`${field}_id`, `${field}_name`],
  )
  return Object.fromEntries(names.map((name) => [name, form[name as keyof DocumentHead]]))
}

const isSelected = (id: number | string) => Number(id) > 0

/**
 * Returns the save checks of a document form by name, such as `warehouse`, `date` and `lines`. Each form gives `useSave`
 * only those checks that it needs. Call this function at each save.
 */
export const headChecks = (form: DocumentHead, lines: unknown[]) =>
  ({
    warehouse: [!isSelected(form.warehouse_id), '请选择仓库'],
    payee: [!form.payee_name, '请选择来往单位'],
    date: [!form.date, '请选择时间'],
    lines: [!lines.length, '请添加产品'],
    ...requiredFieldChecks(form),
  }) satisfies Record<string, SaveCheck>
