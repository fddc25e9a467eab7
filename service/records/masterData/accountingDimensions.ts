import { idOf, text } from '../../core'

/**
 * Fields of a money record by which reports are grouped: counterparty, sub-unit, project, department and employee. Spread
 * them into the fields of a kind.
 */
export const accountingDimensions = {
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
