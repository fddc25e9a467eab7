import { employeeStatuses } from '../../../src/shared/staff'
import { type Actions, signedInAction, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { Book, refuse, sessions, sortNumberOrder } from '../../core'
import { toQrCodeUrl } from '../../records/masterData/qrCode'
import { department, employee } from '../../records/masterData/staff'
import { removePunchStaff } from '../../records/office/attendance'

/** Sign-in page of the employee app. */
const employeeAppUrl = 'https://staff.orvenla.example/login'

/** Returns the current names of departments by their ids. */
const departmentNames = (book: Book) =>
  new Map(book.all(department).map(({ id, department_name }) => [id, department_name]))

export const EmployeeService = {
  GetEmployeeList: signedInAction((fields, { book, hasRight }) => {
    const { status, department_id, keyword } = fields
    const where = { status, department_id }
    const { rows, count } = book.list(employee, { where, keyword, order: sortNumberOrder, page: fields })
    const names = departmentNames(book)
    return {
      EmployeeList: rows.map((person) => ({
        id: person.id,
        real_name: person.real_name,
        sex: person.sex,
        mobile: hasRight('employee_list.show') ? person.mobile : undefined,
        status: person.status,
        department_id: person.department_id,
        department_name: names.get(person.department_id) ?? '',
        is_bind_weixin: person.has_bind_wx,
      })),
      RecordCount: count,
    }
  }),

  GetEmployeeInfo: viewAction(employee, 'employeeId', (person, { book }) => ({
    EmployeeInfo: {
      ...person,
      department_name: departmentNames(book).get(person.department_id) ?? '',
      qrcodeimage: toQrCodeUrl(`${employeeAppUrl}?employee=${person.id}`),
    },
  })),

  SaveEmployee: actionWithRight(addOrEditRight('employee_list', 'employeeId'), (fields, { book, db }) => {
    const { employeeId, password, ...changes } = fields
    const isNew = !(Number(employeeId) > 0)
    const { id, department_id, status } = book.save(employee, changes, employeeId)
    if (!department_id) refuse('请选择部门')
    // An employee who has left no longer records attendance. The system does this, not the user, so it needs no permission.
    if (status === employeeStatuses.left)
      removePunchStaff(new Book(db, book.id, { user: { id: 0, name: '' }, now: book.actor.now }), id)
    if (isNew && password) sessions.setPassword(db, id, sessions.digest(password))
    return { id }
  }),

  DeleteEmployee: actionWithRight('employee_list.delete', ({ employeeId }, { book }) => {
    const { id } = book.get(employee, employeeId)
    if (book.isInUse(employee, id)) refuse('该员工已有单据记录,不能删除。如已离职,请将工作状态改为离职。')
    book.remove(employee, id)
  }),

  WeiXinUnbindByManager: actionWithRight('employee_list.edit', ({ employeeId }, { book }) => {
    book.patchAsUser(employee, employeeId, { has_bind_wx: 0, headimgurl: '', nickname: '' })
  }),

  GetDepartmentList: signedInAction((fields, { book }) => {
    const { rows, count } = book.list(department, { order: 'id', page: fields })
    return { DepartmentList: rows, RecordCount: count }
  }),

  GetDepartmentInfo: signedInAction(({ departmentId }, { book }) => ({
    departmentInfo: book.get(department, departmentId),
  })),

  SaveDepartment: actionWithRight('employee_list.add', (fields, { book }) => {
    return { id: book.save(department, fields, fields.departmentId).id }
  }),

  DeleteDepartment: actionWithRight('employee_list.add', ({ departmentId }, { book }) => {
    const { id } = book.get(department, departmentId)
    if (book.isInUse(department, id)) refuse('该部门已有员工或账单,不能删除')
    book.remove(department, id)
  }),
} satisfies Actions
