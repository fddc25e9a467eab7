import { roundToCents } from '@/common/numbers'

/** An open debt or bill that the user has selected, with the amount to be settled. */
export interface SettledBill {
  id: number
  /** In yuan. Empty if the user has entered nothing. */
  select_amount?: number | string
}

export const settledAmount = ({ select_amount }: SettledBill) => Number(select_amount) || 0

export const sumSettledAmounts = (rows: SettledBill[]) =>
  roundToCents(rows.reduce((sum, row) => sum + settledAmount(row), 0))

/**
 * Returns the request fields for the debts or bills to be settled. Ids (`cancellation_ids`) and amounts
 * (`cancellation_amount`) become comma-separated texts.
 */
export const settlementRequestFields = (rows: SettledBill[]) => ({
  cancellation_ids: rows.map(({ id }) => id).join(),
  cancellation_amount: rows.map(settledAmount).join(),
})
