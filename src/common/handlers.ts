import { EmployeeServiceUrl } from '@/shared/services'
import { companyOptions } from './companyRecords'
import { type Fields, ask } from './serviceClient'

// Who handles bills: the entries of a list and, where the company wants it, its staff without an entry of their own.

interface Handler {
  category_id: number
  category_name: string
}
interface Employee {
  id: number
  real_name: string
}

/** Whether staff handles bills, too. */
export const staffHandles = () => companyOptions().is_sponsor_include_employee === 1

/** The staff to choose a handler from; nothing where it could not be had. */
export const handlingStaff = async (fields: Fields = {}): Promise<Employee[] | undefined> =>
  (await ask(EmployeeServiceUrl, 'GetEmployeeList', { pageSize: 100, pageIndex: 1, ...fields }))?.EmployeeList

/** The handlers, and after them the staff whose names are not among them yet. */
export function withStaff<Row extends Handler>(handlers: Row[], staff: Employee[]): (Row | Handler)[] {
  const all: (Row | Handler)[] = [...handlers]
  for (const { id, real_name } of staff)
    if (!all.some(({ category_name }) => category_name === real_name))
      all.push({ category_id: id, category_name: real_name })
  return all
}
