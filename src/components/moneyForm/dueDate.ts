import { callService, silent } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import type { DebtSideCode } from '@/shared/debts'

interface Debt {
  payee_id: number | string
  date: string
  account_period: string
}

/**
 * Fetches the due date of a debt by the credit period of its counterparty. `account_period_type`: that of a
 * customer for receivables, that of a supplier for payables. Undefined without date or counterparty.
 */
async function fetchDueDate(
  { payee_id, date }: Omit<Debt, 'account_period'>,
  account_period_type: DebtSideCode,
) {
  if (!date || !(Number(payee_id) > 0)) return
  const fields = { account_period_type, payee_id, date }
  return (await callService(FinanceServiceUrl, 'GetAccountPeriod', fields, silent))?.account_period
}

/**
 * Recalculates the due date of a debt (`form.account_period`) from the credit terms of its counterparty. Call it after the
 * user has changed the date or the counterparty. Without credit terms, the due date doesn't change. Returns the new due date,
 * or '' if it hasn't been recalculated.
 * - `account_period_type`: whether it is a receivable or a payable.
 */
export async function updateDueDate(form: Debt, account_period_type: DebtSideCode) {
  const { payee_id, date, account_period } = form
  const dueDate = await fetchDueDate(form, account_period_type)
  // While the request was under way, the user may have changed the form or entered a due date.
  const hasFormChanged =
    form.date !== date || form.payee_id !== payee_id || form.account_period !== account_period
  if (!dueDate || hasFormChanged) return ''
  form.account_period = dueDate
  return dueDate
}

/**
 * Creates a function that fills in the due date in a payment form (`form.account_period`) by the credit terms of the
 * counterparty. Call it with the order or contract to pay, and again after the user has changed the date. A due date that the
 * user has chosen or removed stays.
 * - `account_period_type`: whether the rest becomes a receivable or a payable.
 */
export function createDueDateFiller(
  form: Pick<Debt, 'account_period'>,
  account_period_type: DebtSideCode,
): (order: Omit<Debt, 'account_period'>) => Promise<void> {
  let calculatedDueDate = ''
  let latestOrder: object
  return async (order) => {
    latestOrder = order
    const dueDate = await fetchDueDate(order, account_period_type)
    const isStillWanted = order === latestOrder && form.account_period === calculatedDueDate
    if (dueDate && isStillWanted) calculatedDueDate = form.account_period = dueDate
  }
}
