import { ask } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/common/services'

interface Debt {
  payee_id: number | string
  date: string
  account_period: string
}

/** Sets when a debt of the form's day falls due, by the credit period of its counterparty: 1 as a customer, 2 as a supplier. */
export async function findDueDate(form: Debt, account_period_type: 1 | 2) {
  const { payee_id, date } = form
  if (!date || !(Number(payee_id) > 0)) return
  const fields = { account_period_type, payee_id, date }
  const quiet = { refused: 'silent', failed: 'silent' } as const
  const reply = await ask(FinanceServiceUrl, 'GetAccountPeriod', fields, quiet)
  // Without a credit period, what somebody has picked stays.
  if (reply?.account_period && form.date === date && form.payee_id === payee_id)
    form.account_period = reply.account_period
}
