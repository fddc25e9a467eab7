import { reactive } from 'vue'
import { ask } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/common/settings'
import type { FilterMenu } from '@/components/filters/filterBar.vue'
import { usePagedList } from '@/components/pagedList/usePagedList'
import type { Department } from './useDepartments'

export interface Worker {
  id: number
  real_name: string
  sex: string
  mobile: string
  /** 1 in service, 2 left. */
  status: number | string
  department_id?: number | string
  department_name?: string
}

/** The staff, with the search text, work status and department that narrow them. */
export function useWorkers({ status = 0 } = {}) {
  const filters = reactive({
    keyword: '',
    answers: { status, department_id: 0 } as Record<string, number | string>,
    menus: [
      menu('工作状态', 'status', ['全部', '在职', '离职']),
      menu('所属部门', 'department_id', ['全部分类']),
    ],
  })
  const chosen = (key: string) => Number(filters.answers[key]) || undefined
  const list = usePagedList<Worker>({
    service: EmployeeServiceUrl,
    action: 'GetEmployeeList',
    rows: 'EmployeeList',
    fields: () => ({
      keyword: filters.keyword,
      status: chosen('status'),
      department_id: chosen('department_id'),
    }),
    flags: 'sync_worker',
    refused: { state: 'nodata' },
  })

  async function offerDepartments() {
    const every = { pageSize: 1000, pageIndex: 1 }
    const quiet = { refused: 'silent', failed: 'silent' } as const
    const reply = await ask(EmployeeServiceUrl, 'GetDepartmentList', every, quiet)
    if (!reply) return
    const departments: Department[] = reply.DepartmentList || []
    filters.menus[1]!.groups[0]!.options = [
      { value: 0, label: '全部部门' },
      ...departments.map(({ id, department_name }) => ({ value: id, label: department_name })),
    ]
  }
  void offerDepartments()
  return { filters, list }
}

const menu = (title: string, key: string, labels: string[]): FilterMenu => ({
  title,
  groups: [{ key, options: labels.map((label, value) => ({ label, value })) }],
})
