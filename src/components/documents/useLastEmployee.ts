import { isSameValue } from '@/common/numbers'
import { callService, silent } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import type { LastEmployeeSource } from '@/shared/documents'
import { onShow } from '@/shell/pages'
import type { DocumentHead } from './documentHead'

/**
 * Fills in the employee who last served a counterparty, each time the user selects another counterparty in `form`. The form also
 * gets the department of this employee. It keeps its own if the employee is the same as before, or has no department.
 * - `order_type`: where to look for the employee. `all` means all documents and contracts.
 * - Returns a function `keepEmployeeOf(payee_id)`. Call it after loading a stored record into the form. The record's
 *   employee then stays until the user selects another counterparty.
 */
export function useLastEmployee(form: DocumentHead, order_type: LastEmployeeSource) {
  let currentPayeeId = 0
  onShow(async () => {
    const payee_id = Number(form.payee_id)
    if (payee_id === currentPayeeId) return
    currentPayeeId = payee_id
    if (!(payee_id > 0)) return
    const previousEmployee = form.employee_id
    const reply = await callService(StockServiceUrl, 'GetLastPayeeEmployee', { payee_id, order_type }, silent)
    // While the request was under way, the user may have selected another counterparty or employee.
    const hasFormChanged = Number(form.payee_id) !== payee_id || form.employee_id !== previousEmployee
    if (reply?.employee_id == null || hasFormChanged || isSameValue(reply.employee_id, previousEmployee))
      return
    const { employee_id, employee_name, department_id, department_name } = reply
    Object.assign(form, { employee_id, employee_name }, department_id && { department_id, department_name })
  })
  return (payee_id: unknown) => void (currentPayeeId = Number(payee_id))
}
