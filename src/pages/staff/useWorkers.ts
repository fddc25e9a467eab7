import { reactive } from 'vue'
import { type Fields, callService } from '@/common/serviceClient'
import { EmployeeServiceUrl, FinanceServiceUrl } from '@/shared/services'
import { menu } from '@/components/filters/menu'
import { type List, type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import type { Department } from './useDepartments'

export interface Worker {
  id: number
  real_name: string
  sex: string
  mobile?: string
  /** 1 in service, 2 left. */
  status: number | string
  department_id?: number | string
  department_name?: string
  /** 1: has bound the staff's own program. */
  is_bind_weixin?: number | string
}
/** Somebody with what is still held of a loan or of petty cash: `id` and `real_name` go by other names there. */
export type Holder = Pick<Worker, 'status' | 'department_name'> & {
  employee_id: number
  employee_name: string
  torepaid_amount: string
}

interface Options {
  /** Other people than all the staff. */
  of?: 'holders'
  /** The work status that the list starts with. */
  status?: number
  /** What the question holds besides the filters. */
  fields?: Fields
  /** Sends the search text only where there is one. */
  typedOnly?: boolean
}

/** The staff, with the search text, work status and department that narrow them. */
export function useWorkers({ of, status = 0, fields = {}, typedOnly }: Options = {}) {
  const filters = reactive({
    keyword: '',
    answers: { status, department_id: 0 } as Record<string, number | string>,
    menus: [
      menu('工作状态', 'status', [0, '全部'], [1, '在职'], [2, '离职']),
      menu('所属部门', 'department_id', [0, '全部分类']),
    ],
  })
  const chosen = (key: string) => Number(filters.answers[key]) || undefined
  const options: ListOptions = {
    fields: () => ({
      keyword: typedOnly && !filters.keyword ? undefined : filters.keyword,
      status: chosen('status'),
      department_id: chosen('department_id'),
      ...fields,
    }),
    flags: 'sync_worker',
    refused: { state: 'nodata' },
  }
  const list: List<Worker> | List<Holder> =
    of === 'holders'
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

  async function offerDepartments() {
    const every = { pageSize: 1000, pageIndex: 1 }
    const quiet = { refused: 'silent', failed: 'silent' } as const
    const reply = await callService(EmployeeServiceUrl, 'GetDepartmentList', every, quiet)
    if (!reply) return
    const departments: Department[] = reply.DepartmentList || []
    const names = departments.map(({ id, department_name }): [number, string] => [id, department_name])
    filters.menus[1] = menu('所属部门', 'department_id', [0, '全部部门'], ...names)
  }
  void offerDepartments()
  return { filters, list }
}
