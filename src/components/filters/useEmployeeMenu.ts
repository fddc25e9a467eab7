import { ref } from 'vue'
import { callService } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import { filterMenu } from './filterMenu'

/**
 * Returns a filter menu of employees (`employee_id`) as a ref. The menu contains "全部员工" (all employees) and, once they are
 * loaded, the first `pageSize` employees.
 */
export function useEmployeeMenu({ pageSize = 100 } = {}) {
  const createMenu = (...employees: [id: number, name: string][]) =>
    filterMenu('员工筛选', 'employee_id', [0, '全部员工'], ...employees)
  const employeeMenu = ref(createMenu())
  async function load() {
    const reply = await callService(EmployeeServiceUrl, 'GetEmployeeList', { pageSize, pageIndex: 1 })
    const employees: { id: number; real_name: string }[] = reply?.EmployeeList || []
    employeeMenu.value = createMenu(
      ...employees.map(({ id, real_name }): [number, string] => [id, real_name]),
    )
  }
  void load()
  return employeeMenu
}
