import { ref } from 'vue'
import { callService } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import { menu } from './menu'

/** A menu of the staff, as many as there is room for: everybody, until the names are there. */
export function staffMenu(pageSize = 100) {
  const make = (...names: [id: number, name: string][]) =>
    menu('员工筛选', 'employee_id', [0, '全部员工'], ...names)
  const staff = ref(make())
  async function load() {
    const reply = await callService(EmployeeServiceUrl, 'GetEmployeeList', { pageSize, pageIndex: 1 })
    const people: { id: number; real_name: string }[] = reply?.EmployeeList || []
    staff.value = make(...people.map(({ id, real_name }): [number, string] => [id, real_name]))
  }
  void load()
  return staff
}
