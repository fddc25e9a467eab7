import type { FormLines } from '../lines/useFormLines'
import { type PlannedLine, plannedLineAmount } from '../lines/plannedLines'
import { requiredFieldChecks, isReferenceMissing } from '../moneyForm/moneyForm'
import { emptyPickerFields } from '../rows/recordPickers'
import type { SaveCheck } from '../save/useSave'
import type { ProcedureLine } from './procedures'
import {
  type PlanRowLabels,
  type PlanCheckName,
  type PlannedGoodsList,
  type TaskConfig,
  taskStates,
} from './taskConfig'

/** Returns the empty form for the plan of a production task, without its materials, products and procedures. */
export const emptyPlanForm = () => ({
  task_name: '',
  product_id: 0 as number | string,
  product_name: '',
  unit: '',
  quantity: '' as number | string,
  ...emptyPickerFields('payee', 'project', 'department'),
  planned_completion_date: '',
  date: '',
  is_in_order: 0 as number | string,
  remark: '',
  status: taskStates.draft as number | string,
})
export type PlanForm = ReturnType<typeof emptyPlanForm>

/** Request fields of the rows whose names differ from them. */
const fieldsByRow: Partial<Record<keyof PlanRowLabels, (keyof PlanForm)[]>> = {
  product: ['product_id', 'product_name', 'unit'],
  payee: ['payee_id', 'payee_name'],
}
const commonFields = ['remark', 'project_id', 'project_name', 'department_id', 'department_name'] as const

/**
 * Converts the form of a production plan to request fields. `labels` contains the rows that the form shows: only their
 * fields are included, and always remark, project and department.
 */
export const planRequestFields = (form: PlanForm, labels: PlanRowLabels) =>
  Object.fromEntries(
    [
      ...(Object.keys(labels) as (keyof PlanRowLabels)[]).flatMap((row) => fieldsByRow[row] ?? [row]),
      ...commonFields,
    ].map((name) => [name, form[name as keyof PlanForm]]),
  )

export interface PlanLines {
  material: FormLines<PlannedLine>
  product: FormLines<PlannedLine>
  process: FormLines<ProcedureLine>
}

/**
 * Returns all save checks for the plan of a production task, by name. Each kind of task selects the checks that it needs. If
 * the procedures are missing, `openProcedures` is called to show their tab.
 */
export const planSaveChecks = (
  form: PlanForm,
  lines: PlanLines,
  labels: PlanRowLabels,
  openProcedures: () => void,
): Record<PlanCheckName, SaveCheck> => ({
  // Only outsourced tasks have the row `payee`, their supplier.
  task_name: [!form.task_name, labels.payee ? '请输入委外任务名称' : '请输入生产任务名称'],
  product_id: [isReferenceMissing(form, 'product'), '请选择加工产品'],
  quantity: [!Number(form.quantity), '请输入生产数量'],
  payee: [isReferenceMissing(form, 'payee'), '请选择供应商'],
  planned_completion_date: [!form.planned_completion_date, '请选择计划完工日期'],
  date: [!form.date, '请输入生产日期'],
  material: [!lines.material.rows.length, '请选择物料信息'],
  process() {
    if (lines.process.rows.length) return false
    openProcedures()
    return '请选择工序信息'
  },
  product: [!lines.product.rows.length, labels.payee ? '请选择委外加工产品' : '请选择生产成品'],
  ...requiredFieldChecks(form),
})

/** Returns the tabs of a production plan: one for each list of goods, and optional ones for procedures and pictures. */
export const planTabs = ({ goodsLists, hasProcedures, hasPictures }: TaskConfig['plan']) => [
  ...goodsLists.map(({ name, tab }) => ({ name, title: tab })),
  ...(hasProcedures ? [{ name: 'process', title: '生产工序' }] : []),
  ...(hasPictures ? [{ name: 'pictures', title: '产品设计图' }] : []),
]

/**
 * Returns a function that converts a line of a production plan to request fields. `priceField` is the request field for the
 * price, by default `purchase_price`.
 */
export const goodsRequestFields =
  ({ priceField }: Pick<PlannedGoodsList, 'priceField'>) =>
  (line: PlannedLine) => ({
    id: line.id,
    product_id: line.product_id,
    product_name: line.product_name,
    spec: line.spec,
    unit: line.unit,
    [priceField ?? 'purchase_price']: line.purchase_price,
    quantity: line.quantity,
    amount: plannedLineAmount(line),
    remark: line.remark,
  })

/**
 * Converts a procedure in a production plan to request fields. Its `employee_list` becomes `employee_ids` and
 * `employee_names`, two texts separated by commas.
 */
export const procedureRequestFields = ({ employee_list, employee_list_cn: _, ...line }: ProcedureLine) => ({
  ...line,
  employee_ids: employee_list.map(({ employee_id }) => employee_id).join(),
  employee_names: employee_list.map(({ employee_name }) => employee_name.replaceAll(',', '，')).join(),
})
