import { callService } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'

interface Debt {
  payee_id: number | string
  date: string
  account_period: string
}

/** When a debt of a day falls due, by the credit period of its counterparty: 1 as a customer, 2 as a supplier. */
async function dueDateOf({ payee_id, date }: Omit<Debt, 'account_period'>, account_period_type: number) {
  if (!date || !(Number(payee_id) > 0)) return
  const fields = { account_period_type, payee_id, date }
  const quiet = { refused: 'silent', failed: 'silent' } as const
  return (await callService(FinanceServiceUrl, 'GetAccountPeriod', fields, quiet))?.account_period
}

/** Follows the day and the counterparty of a debt's form. */
export async function findDueDate(form: Debt, account_period_type: 1 | 2) {
  const { payee_id, date } = form
  const due = await dueDateOf(form, account_period_type)
  // Without a credit period, what somebody has picked stays.
  if (due && form.date === date && form.payee_id === payee_id) form.account_period = due
}

/** Fills it in where an order or a contract is paid, unless somebody was quicker. */
export async function offerDueDate(
  form: Pick<Debt, 'account_period'>,
  order: Omit<Debt, 'account_period'>,
  account_period_type: number,
) {
  const due = await dueDateOf(order, account_period_type)
  if (due && !form.account_period) form.account_period = due
}
