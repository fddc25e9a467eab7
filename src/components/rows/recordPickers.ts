import { categoryTypeCodes } from '@/shared/categoryTypes'
import { partyPickerTypes } from '@/components/counterparties/partyTypes'
import type { PageName } from '@/shell/pages'

interface Picker {
  label: string
  page: PageName
  query?: Record<string, number>
}
const definePickers = <Name extends string>(pickers: Record<Name, Picker>) => pickers
const category = (label: string, classifyType: number): Picker => ({
  label,
  page: 'commonSelectClassify',
  query: { classifyType, parent_id: 0, type_layer: 1, second_index: 0 },
})

// Query fields of the category picker, for pages with fields for both income and expense categories.

/** The picker returns `income_parent_id` or `spend_parent_id` instead of `parent_id`. */
export const separateCategoryFields = { come_type: 1 }
/** The picker returns the subcategory as `category_id3` instead of `category_id2`. */
export const thirdCategoryPair = { second_type: 1 }

/**
 * Label and picker page of each record that forms can reference. The keys are the field names without their ending: the
 * picker of `project` writes `project_id` and `project_name`.
 */
export const recordPickers = definePickers({
  payee: { label: '来往单位', page: 'commonSelectCustomer', query: { comeType: partyPickerTypes.plain } },
  payee_project: { label: '子单位', page: 'selectSecondCustomer' },
  project: { label: '关联项目', page: 'commonSelectProject' },
  department: { label: '关联部门', page: 'commonSelectDepartment' },
  employee: { label: '员工', page: 'workerSelect' },
  paytype: { label: '支付账户', page: 'commonSelectPayType' },
  sponsor: {
    label: '经手人',
    page: 'commonSelectClassify',
    query: { classifyType: categoryTypeCodes.handler },
  },
  income_type: category('收入分类', categoryTypeCodes.income),
  spend_type: category('支出分类', categoryTypeCodes.expense),
  receivable_type: category('应收款类别', categoryTypeCodes.receivable),
  receivable_pay_type: category('应付款类别', categoryTypeCodes.payable),
})
export type PickableRecord = keyof typeof recordPickers

type PickerFields<Name extends string> = Record<`${Name}_id`, number | string> &
  Record<`${Name}_name`, string>

/** Returns the form fields of empty pickers. `emptyPickerFields('project')` gives `{ project_id: 0, project_name: '' }`. */
export const emptyPickerFields = <Name extends string>(...names: Name[]) => pickerFieldsShowing('', ...names)

/**
 * Returns the form fields of pickers without a selection that show a text, such as "全部".
 *
 *     pickerFieldsShowing('全部', 'project')   // { project_id: 0, project_name: '全部' }
 */
export const pickerFieldsShowing = <Name extends string>(shownName: string, ...names: Name[]) =>
  Object.fromEntries(
    names.flatMap((name) => [
      [`${name}_id`, 0],
      [`${name}_name`, shownName],
    ]),
  ) as PickerFields<Name>

/** Returns the field names of records: `pickerFieldNames('project')` gives `['project_id', 'project_name']`. */
export const pickerFieldNames = <Name extends string>(...names: Name[]) =>
  Object.keys(emptyPickerFields(...names)) as (keyof PickerFields<Name>)[]
