import type { PageName } from '@/shell/pages'

interface Picker {
  label: string
  page: PageName
  query?: Record<string, number>
}
const pickers = <Name extends string>(named: Record<Name, Picker>) => named
const category = (label: string, classifyType: number): Picker => ({
  label,
  page: 'commonSelectClassify',
  query: { classifyType, parent_id: 0, type_layer: 1, second_index: 0 },
})

/** The records that forms ask for, by the name under which their pickers write: `project_id` and `project_name`. */
export const records = pickers({
  payee: { label: '来往单位', page: 'commonSelectCustomer', query: { comeType: 0 } },
  payee_project: { label: '子单位', page: 'selectSecondCustomer' },
  project: { label: '关联项目', page: 'commonSelectProject' },
  department: { label: '关联部门', page: 'commonSelectDepartment' },
  employee: { label: '员工', page: 'workerSelect' },
  paytype: { label: '支付账户', page: 'commonSelectPayType' },
  sponsor: { label: '经手人', page: 'commonSelectClassify', query: { classifyType: 4 } },
  income_type: category('收入分类', 1),
  spend_type: category('支出分类', 2),
  receivable_type: category('应收款类别', 8),
  receivable_pay_type: category('应付款类别', 9),
})
export type RecordName = keyof typeof records

type Choices<Name extends string> = Record<`${Name}_id`, number | string> & Record<`${Name}_name`, string>

/** The fields of choices not made yet, and the name that their rows show: `unchosen('全部', 'project', 'payee')`. */
export const unchosen = <Name extends string>(shown: string, ...names: Name[]) =>
  Object.fromEntries(
    names.flatMap((name) => [
      [`${name}_id`, 0],
      [`${name}_name`, shown],
    ]),
  ) as Choices<Name>

/** The names of the fields that hold choices: `choiceFields('project', 'payee')`. */
export const choiceFields = <Name extends string>(...names: Name[]) =>
  Object.keys(unchosen('', ...names)) as (keyof Choices<Name>)[]
