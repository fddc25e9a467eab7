import type { Lines } from '../lines/useLines'
import { type PlannedLine, amountOf } from '../lines/plannedLines'
import { bookChecks, lacks } from '../moneyForm/moneyForm'
import { unchosen } from '../rows/records'
import type { Check } from '../save/useSave'
import type { ProcedureLine } from './procedures'
import { type HeadRows, type PlanCheck, type PlannedList, type TaskSide, taskStates } from './taskSides'

/** What a plan says before its lines, as nobody has filled it in yet. Pickers write into it by these names. */
export const emptyHead = () => ({
  task_name: '',
  product_id: 0 as number | string,
  product_name: '',
  unit: '',
  quantity: '' as number | string,
  ...unchosen('', 'payee', 'project', 'department'),
  planned_completion_date: '',
  date: '',
  is_in_order: 0 as number | string,
  remark: '',
  status: taskStates.draft as number | string,
})
export type TaskHead = ReturnType<typeof emptyHead>

/** The names under which the rows of a head are saved; any other by its own. */
const named: Partial<Record<keyof HeadRows, (keyof TaskHead)[]>> = {
  product: ['product_id', 'product_name', 'unit'],
  payee: ['payee_id', 'payee_name'],
}
const common = ['remark', 'project_id', 'project_name', 'department_id', 'department_name'] as const

export const headFields = (form: TaskHead, rows: HeadRows) =>
  Object.fromEntries(
    [...(Object.keys(rows) as (keyof HeadRows)[]).flatMap((row) => named[row] ?? [row]), ...common].map(
      (name) => [name, form[name as keyof TaskHead]],
    ),
  )

export interface PlanLines {
  material: Lines<PlannedLine>
  product: Lines<PlannedLine>
  process: Lines<ProcedureLine>
}

/**
 * What stops the save of a plan, each by itself, for every kind of task has an order of its own. Procedures stand behind a
 * tab: `openSteps` shows it to whoever has forgotten them.
 */
export const planChecks = (
  form: TaskHead,
  lines: PlanLines,
  rows: HeadRows,
  openSteps: () => void,
): Record<PlanCheck, Check> => ({
  task_name: [!form.task_name, rows.payee ? '请输入委外任务名称' : '请输入生产任务名称'],
  product_id: [lacks(form, 'product'), '请选择加工产品'],
  quantity: [!Number(form.quantity), '请输入生产数量'],
  payee: [lacks(form, 'payee'), '请选择供应商'],
  planned_completion_date: [!form.planned_completion_date, '请选择计划完工日期'],
  date: [!form.date, '请输入生产日期'],
  material: [!lines.material.rows.length, '请选择物料信息'],
  process() {
    if (lines.process.rows.length) return false
    openSteps()
    return '请选择工序信息'
  },
  product: [!lines.product.rows.length, rows.payee ? '请选择委外加工产品' : '请选择生产成品'],
  ...bookChecks(form),
})

/** What a plan has behind tabs. */
export const planTabs = ({ goods, steps, pictures }: TaskSide['plan']) => [
  ...goods.map(({ name, tab }) => ({ name, title: tab })),
  ...(steps ? [{ name: 'process', title: '生产工序' }] : []),
  ...(pictures ? [{ name: 'pictures', title: '产品设计图' }] : []),
]

/** A line of goods as it is saved. */
export const sentGoods =
  ({ price }: Pick<PlannedList, 'price'>) =>
  (line: PlannedLine) => ({
    id: line.id,
    product_id: line.product_id,
    product_name: line.product_name,
    spec: line.spec,
    unit: line.unit,
    [price ?? 'purchase_price']: line.purchase_price,
    quantity: line.quantity,
    amount: amountOf(line),
    remark: line.remark,
  })

/** A procedure as it is saved: its people as joined lists. */
export const sentProcedure = ({ employee_list, employee_list_cn: _, ...line }: ProcedureLine) => ({
  ...line,
  employee_ids: employee_list.map(({ employee_id }) => employee_id).join(),
  employee_names: employee_list.map(({ employee_name }) => employee_name.replaceAll(',', '，')).join(),
})
