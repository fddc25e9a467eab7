import { numFilter } from '@/common/numbers'

/** An open debt as the settlement picker hands it over, with what is to be settled of it. */
export interface CancellationRow {
  id: number
  /** Empty where nothing was typed. */
  select_amount?: number | string
}

export const settledOf = ({ select_amount }: CancellationRow) => Number(select_amount) || 0

export const sumSettled = (rows: CancellationRow[]) =>
  numFilter(rows.reduce((sum, row) => sum + settledOf(row), 0))

/** The debts that a request settles, and how much of each: every row that was handed over, in its order. */
export const cancellationLists = (rows: CancellationRow[]) => ({
  cancellation_ids: rows.map(({ id }) => id).join(),
  cancellation_amount: rows.map(settledOf).join(),
})
