import { usePagedList } from '@/components/pagedList/usePagedList'
import { EmployeeServiceUrl } from '@/shared/services'

export interface Department {
  id: number
  department_name: string
  remark: string
  add_time: string
}

/** Loads all departments as a list for `<PagedList>`. */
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
