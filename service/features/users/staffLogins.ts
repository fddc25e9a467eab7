import { type Actions, actionWithRight } from '../../actions'
import { parseList, logOperation, refuse, sessions } from '../../core'
import { employee } from '../../records/basics/staff'

// How the staff sign in to their own program, and with which data they work there.

const lists = ['payee', 'paytype', 'sponsor', 'project', 'incometype', 'expendituretype'] as const

export const EmployeeService = {
  ResetPassword: actionWithRight('employee_list.edit', ({ resetEmployeeId, password = '' }, { db, book }) => {
    const { id, real_name } = book.get(employee, resetEmployeeId)
    if (password.length < 6) refuse('密码不能小于6位')
    sessions.setPassword(db, id, sessions.digest(password))
    logOperation(book, '重置员工密码', real_name)
  }),

  SaveEmployeeSelectData: actionWithRight('employee_list.edit', (fields, { book }) => {
    const chosen = lists.flatMap((name) => {
      const given = fields[`${name}_data`]
      return given === undefined ? [] : [[`${name}_data_list`, parseList(given, `${name}_data`)]]
    })
    book.patchAsUser(employee, fields.employeeId, Object.fromEntries(chosen))
  }),
} satisfies Actions
