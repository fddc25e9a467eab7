import {
  CategoryServiceUrl,
  EmployeeServiceUrl,
  FinanceServiceUrl,
  ProjectServiceUrl,
} from '@/shared/services'
import type { Source } from '@/components/itemPicker/items'

// The sorts of data that a sub-account, or somebody of the staff, may be kept to.

const categories = (category_type: string): Source => ({
  service: CategoryServiceUrl,
  action: 'GetCategoryList',
  rows: 'CategoryList',
  fields: { category_type, status: 1 },
  id: 'category_id',
  name: 'category_name',
})
const counterparties: Source = {
  service: FinanceServiceUrl,
  action: 'GetCustomerList',
  rows: 'CustomerList',
  fields: { add_type: 'pre_pay' },
  paged: true,
  id: 'id',
  name: 'customer_name',
}
const projects: Source = {
  service: ProjectServiceUrl,
  action: 'GetProjectList',
  rows: 'ProjectList',
  paged: true,
  id: 'id',
  name: 'project_name',
}
const departments: Source = {
  service: EmployeeServiceUrl,
  action: 'GetDepartmentList',
  rows: 'DepartmentList',
  fields: { pageSize: 1000, pageIndex: 1 },
  id: 'id',
  name: 'department_name',
}
const staff: Source = {
  service: EmployeeServiceUrl,
  action: 'GetEmployeeList',
  rows: 'EmployeeList',
  paged: true,
  id: 'id',
  name: 'real_name',
  flags: 'sync_worker',
}

export interface ScopeClass {
  title: string
  /** The title of its picker. */
  picks: string
  add: string
  /** The record's field that holds the chosen items, and the one that they are saved under. */
  list: string
  field: string
  source: Source
}
const scope = (title: string, add: string, name: string, source: Source, picks = title): ScopeClass => ({
  title,
  picks,
  add,
  list: `${name}_data_list`,
  field: `${name}_data`,
  source,
})

/** Those of a sub-account, by the code that pages pass on. */
export const accountClasses: Record<string, ScopeClass> = {
  1: scope('来往单位', '选择来往单位', 'payee', counterparties),
  2: scope('支付账户', '选择支付账户', 'paytype', categories('paytype')),
  3: scope('经手人', '选择经手人', 'sponsor', { ...categories('sponsor'), handlers: true }),
  4: scope('项目', '选择项目', 'project', projects),
  5: scope('部门', '选择部门', 'department', departments),
  6: scope('收入分类', '选择分类', 'incometype', categories('incometype')),
  7: scope('支出分类', '选择分类', 'expendituretype', categories('expendituretype')),
}
/** Those of somebody of the staff. Code 4 picks several of the staff for whoever asks. */
export const staffClasses: Record<string, ScopeClass> = {
  1: accountClasses[1]!,
  2: accountClasses[2]!,
  3: accountClasses[3]!,
  4: scope('员工选择', '', '', staff),
  5: scope('项目', '选择项目', 'project', projects, '项目选择'),
  6: scope('收入分类', '选择分类', 'incometype', categories('incometype'), '收入分类选择'),
  7: scope('支出分类', '选择分类', 'expendituretype', categories('expendituretype'), '支出分类选择'),
}
