import { callService } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'

interface Debt {
  payee_id: number | string
  date: string
  account_period: string
}

/**
 * Fetches the due date of a debt by the credit period of its counterparty. `account_period_type`: 1 as a customer, 2 as a
 * supplier. Undefined without date or counterparty.
 */
async function fetchDueDate({ payee_id, date }: Omit<Debt, 'account_period'>, account_period_type: number) {
  if (!date || !(Number(payee_id) > 0)) return
  const fields = { account_period_type, payee_id, date }
  const silent = { refused: 'silent', failed: 'silent' } as const
  return (await callService(FinanceServiceUrl, 'GetAccountPeriod', fields, silent))?.account_period
}

/**
 * Recalculates the due date of a debt (`form.account_period`) from the credit terms of its counterparty. Call it after the
 * user has changed the date or the counterparty. Without credit terms, the due date doesn't change.
 * - `account_period_type`: 1 receivable, 2 payable.
 */
export async function updateDueDate(form: Debt, account_period_type: 1 | 2) {
  const { payee_id, date } = form
  const due = await fetchDueDate(form, account_period_type)
  if (due && form.date === date && form.payee_id === payee_id) form.account_period = due
}

/**
 * Fills in the due date in a payment form (`form.account_period`), unless the form already has one. The due date is
 * calculated from the credit terms of the counterparty.
 * - `order`: the order or contract to pay.
 * - `account_period_type`: 1 receivable, 2 payable.
 */
export async function prefillDueDate(
  form: Pick<Debt, 'account_period'>,
  order: Omit<Debt, 'account_period'>,
  account_period_type: number,
) {
  const due = await fetchDueDate(order, account_period_type)
  if (due && !form.account_period) form.account_period = due
}
