import { type Actions, everybody, needs } from '../../actions'
import { refuse } from '../../books'
import { department, employee } from './kinds'

export const EmployeeService: Actions = {
  /** The staff, each with its department as that is called now. */
  GetEmployeeList: everybody((fields, { book, may }) => {
    const { status, department_id, keyword } = fields
    const where = { status, department_id }
    const { rows, count } = book.list(employee, { where, keyword, order: 'sort_id', page: fields })
    const names = new Map(book.all(department).map((each) => [each.id, each.department_name]))
    return {
      EmployeeList: rows.map((person) => ({
        id: person.id,
        real_name: person.real_name,
        sex: person.sex,
        mobile: may('employee_list.show') ? person.mobile : '',
        status: person.status,
        department_id: person.department_id,
        department_name: names.get(person.department_id) ?? '',
      })),
      RecordCount: count,
    }
  }),

  GetDepartmentList: everybody((fields, { book }) => {
    const { rows, count } = book.list(department, { order: 'id', page: fields })
    return { DepartmentList: rows, RecordCount: count }
  }),

  GetDepartmentInfo: everybody(({ departmentId }, { book }) => ({
    departmentInfo: book.get(department, departmentId),
  })),

  SaveDepartment: needs('employee_list.add', (fields, { book }) => {
    return { id: book.save(department, fields, fields.departmentId).id }
  }),

  DeleteDepartment: needs('employee_list.add', ({ departmentId }, { book }) => {
    const { id } = book.get(department, departmentId)
    if (book.inUse(department, id)) refuse('该部门已有员工或账单,不能删除')
    book.remove(department, id)
  }),
}
