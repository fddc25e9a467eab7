import { reactive } from 'vue'
import { type Fields, callService, silent } from '@/common/serviceClient'
import { EmployeeServiceUrl, FinanceServiceUrl } from '@/shared/services'
import { employeeStatuses } from '@/shared/staff'
import { filterMenu } from '@/components/filters/filterMenu'
import { type List, type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import type { Department } from './useDepartments'

export interface EmployeeRow {
  id: number
  real_name: string
  sex: string
  mobile?: string
  /** A code from `employeeStatuses`. */
  status: number | string
  department_id?: number | string
  department_name?: string
  /** 1: has linked his account to the employee app. */
  is_bind_weixin?: number | string
}
/** An employee with his balance of loans or petty cash. */
export type EmployeeBalance = Pick<EmployeeRow, 'status' | 'department_name'> & {
  employee_id: number
  employee_name: string
  torepaid_amount: string
}

interface Options {
  /** Lists employees with their balances of loans or petty cash, instead of all employees. */
  source?: 'balances'
  /** Initial filter: a code from `employeeStatuses`, or 0 for all. */
  status?: number
  /** Additional request fields. */
  fields?: Fields
  /** Sends no `keyword` if the search text is empty. */
  omitsEmptyKeyword?: boolean
}

/**
 * Loads a paged `list` of employees with `filters`. Call `list.load()` after the user has changed a filter:
 * - `filters.keyword`: the search text.
 * - `filters.selectedOptions`: the selected status and department. `filters.menus` contains the options.
 *
 * Options:
 * - `source: 'balances'` loads employees with their balances of loans or petty cash.
 * - `status` is the initial filter: a code from `employeeStatuses`, or 0 for all.
 * - `fields` are further request fields.
 * - `omitsEmptyKeyword` sends no `keyword` if the search text is empty.
 */
export function useEmployees({ source, status = 0, fields = {}, omitsEmptyKeyword }: Options = {}) {
  const filters = reactive({
    keyword: '',
    selectedOptions: { status, department_id: 0 } as Record<string, number | string>,
    menus: [
      filterMenu(
        '工作状态',
        'status',
        [0, '全部'],
        [employeeStatuses.employed, '在职'],
        [employeeStatuses.left, '离职'],
      ),
      filterMenu('所属部门', 'department_id', [0, '全部分类']),
    ],
  })
  const selectedId = (key: string) => Number(filters.selectedOptions[key]) || undefined
  const options: ListOptions = {
    fields: () => ({
      keyword: omitsEmptyKeyword && !filters.keyword ? undefined : filters.keyword,
      status: selectedId('status'),
      department_id: selectedId('department_id'),
      ...fields,
    }),
    flags: 'sync_worker',
    refused: { state: 'nodata' },
  }
  const list: List<EmployeeRow> | List<EmployeeBalance> =
    source === 'balances'
      ? usePagedList({
          service: FinanceServiceUrl,
          action: 'GetLoanEmployeeList',
          rows: 'EmployeeList',
          ...options,
        })
      : usePagedList({
          service: EmployeeServiceUrl,
          action: 'GetEmployeeList',
          rows: 'EmployeeList',
          ...options,
        })

  async function loadDepartmentMenu() {
    const firstPage = { pageSize: 1000, pageIndex: 1 }
    const reply = await callService(EmployeeServiceUrl, 'GetDepartmentList', firstPage, silent)
    if (!reply) return
    const departments: Department[] = reply.DepartmentList || []
    const names = departments.map(({ id, department_name }): [number, string] => [id, department_name])
    filters.menus[1] = filterMenu('所属部门', 'department_id', [0, '全部部门'], ...names)
  }
  void loadDepartmentMenu()
  return { filters, list }
}
