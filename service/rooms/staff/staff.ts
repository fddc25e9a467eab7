import type { Actions } from '../../actions'
import { refuse } from '../../books'
import { isNamed } from '../../books/references'
import { department, employee } from './kinds'

export const EmployeeService: Actions = {
  /** The staff, each with its department as that is called now. */
  GetEmployeeList: (fields, { book }) => {
    const { status, department_id, keyword } = fields
    const where = { status, department_id }
    const { rows, count } = book.list(employee, { where, keyword, order: 'sort_id', page: fields })
    const names = new Map(book.all(department).map((each) => [each.id, each.department_name]))
    return {
      EmployeeList: rows.map((person) => ({
        id: person.id,
        real_name: person.real_name,
        sex: person.sex,
        mobile: person.mobile,
        status: person.status,
        department_id: person.department_id,
        department_name: names.get(person.department_id) ?? '',
      })),
      RecordCount: count,
    }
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
    const { id } = book.get(department, departmentId)
    if (isNamed(book, 'department_id', id)) refuse('该部门已有员工或账单,不能删除')
    book.remove(department, id)
  },
}
