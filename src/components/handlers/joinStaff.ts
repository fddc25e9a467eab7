import { type Ref, ref, watch } from 'vue'
import { companyOptions } from '@/common/companyCache'
import { type Fields, callService } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import type { List } from '../pagedList/usePagedList'

// Who handles bills: the entries of a list and, where the company wants it, its staff without an entry of their own.

interface Handler {
  category_id: number
  category_name: string
}
interface Employee {
  id: number
  real_name: string
}

/** The handlers, and after them the staff whose names are not among them yet. */
export function withStaff<Row extends Handler>(handlers: Row[], staff: Employee[]): (Row | Handler)[] {
  const all: (Row | Handler)[] = [...handlers]
  for (const { id, real_name } of staff)
    if (!all.some(({ category_name }) => category_name === real_name))
      all.push({ category_id: id, category_name: real_name })
  return all
}

/** The whole staff, however many pages of it there are. */
async function wholeStaff(fields: Fields): Promise<Employee[] | undefined> {
  const staff: Employee[] = []
  for (let pageIndex = 1, count = 0; ; pageIndex++) {
    const asked = { pageSize: 100, pageIndex, ...fields }
    const reply = await callService(EmployeeServiceUrl, 'GetEmployeeList', asked)
    if (!reply) return
    staff.push(...reply.EmployeeList)
    count ||= Number(reply.RecordCount) // some services count with the first page alone
    if (!reply.EmployeeList.length || !(count > staff.length)) return staff
  }
}

/** Adds the staff to a list of handlers whenever that comes anew. Tells whether all who handle bills are there. */
export function joinStaff(list: List<Handler>, fields: Fields = {}): Ref<boolean> {
  const isWhole = ref(companyOptions().is_sponsor_include_employee !== 1)
  if (isWhole.value) return isWhole
  watch(
    () => list.first,
    async (first) => {
      if (!first) return
      isWhole.value = false
      const before = list.state
      list.state = 'loading'
      const staff = await wholeStaff(fields)
      if (first !== list.first) return
      if (staff) {
        list.rows = withStaff(list.rows, staff)
        list.count = list.rows.length
        isWhole.value = true
      }
      list.state = list.rows.length ? 'noMore' : before
    },
  )
  return isWhole
}
