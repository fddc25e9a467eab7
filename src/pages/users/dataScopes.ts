import {
  CategoryServiceUrl,
  EmployeeServiceUrl,
  FinanceServiceUrl,
  ProjectServiceUrl,
} from '@/shared/services'
import { categoryStatuses } from '@/shared/categoryTypes'
import { employeeScopeCodes, userScopeCodes } from '@/shared/users'
import type { ItemSource } from '@/components/itemPicker/pickerItems'

// The classes of data to which the permissions of a user or an employee can be restricted, such as accounts and projects.

const categories = (category_type: string): ItemSource => ({
  service: CategoryServiceUrl,
  action: 'GetCategoryList',
  rows: 'CategoryList',
  fields: { category_type, status: categoryStatuses.shown },
  idField: 'category_id',
  nameField: 'category_name',
})
const counterparties: ItemSource = {
  service: FinanceServiceUrl,
  action: 'GetCustomerList',
  rows: 'CustomerList',
  fields: { add_type: 'pre_pay' },
  isPaged: true,
  idField: 'id',
  nameField: 'customer_name',
}
const projects: ItemSource = {
  service: ProjectServiceUrl,
  action: 'GetProjectList',
  rows: 'ProjectList',
  isPaged: true,
  idField: 'id',
  nameField: 'project_name',
}
const departments: ItemSource = {
  service: EmployeeServiceUrl,
  action: 'GetDepartmentList',
  rows: 'DepartmentList',
  fields: { pageSize: 1000, pageIndex: 1 },
  idField: 'id',
  nameField: 'department_name',
}
const employees: ItemSource = {
  service: EmployeeServiceUrl,
  action: 'GetEmployeeList',
  rows: 'EmployeeList',
  isPaged: true,
  idField: 'id',
  nameField: 'real_name',
  flags: 'sync_worker',
}

export interface DataScope {
  title: string
  pickerTitle: string
  /** Label of the button that opens the picker. */
  addText: string
  /** Field of the user or employee that contains the selected items. */
  listField: string
  /** Request field that saves them. */
  requestField: string
  source: ItemSource
}
/** Creates a class of data. `fieldPrefix` is the start of the names of its fields, such as 'payee' for counterparties. */
const createScope = (
  title: string,
  addText: string,
  fieldPrefix: string,
  source: ItemSource,
  pickerTitle = title,
): DataScope => ({
  title,
  pickerTitle,
  addText,
  listField: `${fieldPrefix}_data_list`,
  requestField: `${fieldPrefix}_data`,
  source,
})

/** Data permissions of a user, by the code `classifyType` in the query of the pages. */
export const userDataScopes: Record<string, DataScope> = {
  [userScopeCodes.counterparties]: createScope('来往单位', '选择来往单位', 'payee', counterparties),
  [userScopeCodes.accounts]: createScope('支付账户', '选择支付账户', 'paytype', categories('paytype')),
  [userScopeCodes.handlers]: createScope('经手人', '选择经手人', 'sponsor', {
    ...categories('sponsor'),
    includesStaff: true,
  }),
  [userScopeCodes.projects]: createScope('项目', '选择项目', 'project', projects),
  [userScopeCodes.departments]: createScope('部门', '选择部门', 'department', departments),
  [userScopeCodes.incomeCategories]: createScope(
    '收入分类',
    '选择分类',
    'incometype',
    categories('incometype'),
  ),
  [userScopeCodes.expenseCategories]: createScope(
    '支出分类',
    '选择分类',
    'expendituretype',
    categories('expendituretype'),
  ),
}
/** Data permissions of an employee, by `classifyType`. `employees` is no permission: it selects several for another page. */
export const employeeDataScopes: Record<string, DataScope> = {
  [employeeScopeCodes.counterparties]: userDataScopes[userScopeCodes.counterparties]!,
  [employeeScopeCodes.accounts]: userDataScopes[userScopeCodes.accounts]!,
  [employeeScopeCodes.handlers]: userDataScopes[userScopeCodes.handlers]!,
  [employeeScopeCodes.employees]: createScope('员工选择', '', '', employees),
  [employeeScopeCodes.projects]: createScope('项目', '选择项目', 'project', projects, '项目选择'),
  [employeeScopeCodes.incomeCategories]: createScope(
    '收入分类',
    '选择分类',
    'incometype',
    categories('incometype'),
    '收入分类选择',
  ),
  [employeeScopeCodes.expenseCategories]: createScope(
    '支出分类',
    '选择分类',
    'expendituretype',
    categories('expendituretype'),
    '支出分类选择',
  ),
}
