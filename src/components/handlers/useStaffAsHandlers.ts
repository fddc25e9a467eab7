import { type Ref, ref, watch } from 'vue'
import { companyOptions } from '@/common/companyCache'
import { type Fields, callService } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import type { List } from '../pagedList/usePagedList'

// Handlers of bills are the entries of a category list. If the company wants it, all employees are handlers, too.

interface Handler {
  category_id: number
  category_name: string
}
interface Employee {
  id: number
  real_name: string
}

/** Returns the handlers, followed by the employees. Employees with the name of a handler are left out. */
export function mergeStaff<Row extends Handler>(handlers: Row[], staff: Employee[]): (Row | Handler)[] {
  const merged: (Row | Handler)[] = [...handlers]
  for (const { id, real_name } of staff)
    if (!merged.some(({ category_name }) => category_name === real_name))
      merged.push({ category_id: id, category_name: real_name })
  return merged
}

/** Loads all employees, page by page. Returns undefined if a request fails. */
async function loadAllStaff(fields: Fields): Promise<Employee[] | undefined> {
  const staff: Employee[] = []
  for (let pageIndex = 1, count = 0; ; pageIndex++) {
    const request = { pageSize: 100, pageIndex, ...fields }
    const reply = await callService(EmployeeServiceUrl, 'GetEmployeeList', request)
    if (!reply) return
    staff.push(...reply.EmployeeList)
    count ||= Number(reply.RecordCount)
    const isLastPage = !reply.EmployeeList.length || !(count > staff.length)
    if (isLastPage) return staff
  }
}

/**
 * Adds all employees to a list of handlers, if the company's settings let employees handle bills. Handlers are the persons
 * named on bills.
 * - `list`: its first page must contain all handlers, because no further pages are loaded.
 * - `fields`: additional request fields for loading the employees.
 * - Returns a ref that is true when the list is complete. It stays false if the employees can't be loaded.
 */
export function useStaffAsHandlers(list: List<Handler>, fields: Fields = {}): Ref<boolean> {
  const employeesHandleBills = companyOptions().is_sponsor_include_employee === 1
  const isComplete = ref(!employeesHandleBills)
  if (!employeesHandleBills) return isComplete
  watch(
    () => list.firstReply,
    async (firstReply) => {
      if (!firstReply) return
      isComplete.value = false
      const previousState = list.state
      list.state = 'loading'
      const staff = await loadAllStaff(fields)
      const isReloaded = firstReply !== list.firstReply
      if (isReloaded) return
      if (staff) {
        list.rows = mergeStaff(list.rows, staff)
        list.count = list.rows.length
        isComplete.value = true
      }
      list.state = list.rows.length ? 'noMore' : previousState
    },
  )
  return isComplete
}
