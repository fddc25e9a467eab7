import type { Actions } from './actions'
import { department, employee } from './kinds/staff'

export const EmployeeService: Actions = {
  GetEmployeeList: (fields, { book }) => {
    const { rows, count } = book.list(employee, { keyword: fields.keyword, order: 'id', page: fields })
    return { EmployeeList: rows, RecordCount: count }
  },

  GetDepartmentList: (fields, { book }) => {
    const { rows, count } = book.list(department, { order: 'id', page: fields })
    return { DepartmentList: rows, RecordCount: count }
  },

  GetDepartmentInfo: ({ departmentId }, { book }) => ({ departmentInfo: book.get(department, departmentId) }),

  SaveDepartment: (fields, { book, need }) => {
    need('employee_list', 'add')
    return { id: book.save(department, fields, fields.departmentId).id }
  },

  DeleteDepartment: ({ departmentId }, { book, need }) => {
    need('employee_list', 'add')
    book.remove(department, departmentId)
  },
}
