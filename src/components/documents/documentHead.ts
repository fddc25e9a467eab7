import { bookChecks, noPayee } from '../moneyForm/moneyForm'
import { unchosen } from '../rows/records'
import type { Check } from '../save/useSave'

/** What the heads of documents ask for. A form names its rows in its own order, each with its own label. */
export type HeadField =
  | 'payee'
  | 'date'
  | 'warehouse'
  | 'to_warehouse'
  | 'employee'
  | 'project'
  /** The project in which a member is served. */
  | 'shop'
  | 'department'
  | 'channel_source'
  | 'remark_print'
  | 'remark'
export type HeadRows = Partial<Record<HeadField, string>>

/** The head of an order, below its counterparty. */
export const orderRows = (employee: string): HeadRows => ({
  date: '时间',
  warehouse: '仓库',
  employee,
  project: '关联项目',
  department: '关联部门',
  channel_source: '渠道来源',
  remark_print: '备注(打印)',
  remark: '备注(不打印)',
})

/** The fields of a head as nobody has filled them in yet. Pickers write into the form by these names. */
export const emptyHead = () => ({
  ...noPayee,
  ...unchosen('', 'warehouse', 'to_warehouse', 'employee', 'project', 'department', 'channel_source'),
  date: '',
  remark_print: '',
  remark: '',
})
export type DocumentHead = ReturnType<typeof emptyHead>

/** What the given rows of a head hold, as it is saved. */
export const headFields = (form: DocumentHead, rows: HeadRows) =>
  Object.fromEntries(
    (Object.keys(rows) as HeadField[]).flatMap((field) =>
      (field in form ? [field] : [`${field}_id`, `${field}_name`]).map((name) => [
        name,
        form[name as keyof DocumentHead],
      ]),
    ),
  )

const chosen = (id: number | string) => Number(id) > 0

/** What stops the save of a document, each by itself, for every form has an order of its own. */
export const headChecks = (form: DocumentHead, lines: unknown[]) =>
  ({
    warehouse: [!chosen(form.warehouse_id), '请选择仓库'],
    payee: [!form.payee_name, '请选择来往单位'],
    date: [!form.date, '请选择时间'],
    lines: [!lines.length, '请添加产品'],
    ...bookChecks(form),
  }) satisfies Record<string, Check>
