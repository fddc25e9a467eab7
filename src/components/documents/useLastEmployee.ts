import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { onShow } from '@/shell/pages'
import type { DocumentHead } from './documentHead'

type Party = Pick<DocumentHead, 'payee_id' | 'employee_id' | 'employee_name'>

/**
 * Whoever has served a counterparty last probably does so again: choosing another one brings that employee. The
 * counterparty of a loaded record keeps its own; the form tells it to the function that comes back.
 */
export function useLastEmployee(form: Party, order_type: 1 | 2 | 11) {
  let payee = 0
  onShow(async () => {
    const payee_id = Number(form.payee_id)
    if (payee_id === payee) return
    payee = payee_id
    if (!(payee_id > 0)) return
    const silent = { refused: 'silent', failed: 'silent' } as const
    const reply = await callService(StockServiceUrl, 'GetLastPayeeEmployee', { payee_id, order_type }, silent)
    if (reply?.employee_id == null || Number(form.payee_id) !== payee_id) return
    form.employee_id = reply.employee_id
    form.employee_name = reply.employee_name
  })
  return (payee_id: unknown) => void (payee = Number(payee_id))
}
