import { idOf, text } from '../../core'

/** Whom a record of money is with, and what it concerns: spread it into the record's fields. */
export const concerning = {
  payee_id: idOf('counterparty'),
  payee_name: text,
  payee_project_id: idOf('subUnit'),
  payee_project_name: text,
  project_id: idOf('project'),
  project_name: text,
  department_id: idOf('department'),
  department_name: text,
  employee_id: idOf('employee'),
}
