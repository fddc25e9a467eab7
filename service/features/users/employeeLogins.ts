import { type Actions, actionWithRight } from '../../actions'
import { parseList, logOperation, refuse, sessions } from '../../core'
import { employee } from '../../records/masterData/staff'

// The sign-in of employees to the program for employees, and the data that they can select there.

const selectableData = ['payee', 'paytype', 'sponsor', 'project', 'incometype', 'expendituretype'] as const

export const EmployeeService = {
  ResetPassword: actionWithRight('employee_list.edit', ({ resetEmployeeId, password = '' }, { db, book }) => {
    const { id, real_name } = book.get(employee, resetEmployeeId)
    if (password.length < 6) refuse('密码不能小于6位')
    sessions.setPassword(db, id, sessions.digest(password))
    logOperation(book, '重置员工密码', real_name)
  }),

  SaveEmployeeSelectData: actionWithRight('employee_list.edit', (fields, { book }) => {
    const lists = selectableData.flatMap((name) => {
      const sentItems = fields[`${name}_data`]
      return sentItems === undefined ? [] : [[`${name}_data_list`, parseList(sentItems, `${name}_data`)]]
    })
    book.patchAsUser(employee, fields.employeeId, Object.fromEntries(lists))
  }),
} satisfies Actions
