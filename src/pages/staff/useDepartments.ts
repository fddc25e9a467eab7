import { usePagedList } from '@/components/pagedList/usePagedList'
import { EmployeeServiceUrl } from '@/shared/services'

export interface Department {
  id: number
  department_name: string
  remark: string
  add_time: string
}

/** Creates a list of all departments, for `<PagedList>`. It reloads after a department was saved or deleted. */
export const useDepartments = () =>
  usePagedList({
    service: EmployeeServiceUrl,
    action: 'GetDepartmentList',
    rows: 'DepartmentList',
    size: 1000,
    flags: 'sync_department',
    overlay: false,
    refused: { state: 'keep' },
    failed: 'silent',
  })
