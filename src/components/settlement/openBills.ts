import { roundToCents } from '@/common/numbers'
import { allocateInOrder } from '@/shared/allocateInOrder'
import { type SettledBill, settledAmount, sumSettledAmounts } from './settledBills'

/** What is open of a bill: a receivable, a payable, or the amount to be invoiced. */
export type OpenBillType = '应收' | '应付' | '开票'
/** What the user does with open bills: settle them, offset them or invoice them. */
export type SettlementAction = '核销' | '对冲' | '开票'

/**
 * A debt that isn't fully settled, or a bill that isn't fully invoiced. `select_amount` is the amount that the user settles
 * or invoices now.
 */
export interface OpenBill extends SettledBill {
  /** Unused. */
  select: 0
  payee_id: number | string
  payee_name: string
  amount: number
  /** Open amount in yuan. A bill with 0 or less can't be settled. */
  amount_balance: number
  select_amount: number | string
  category_id: number | string
  category_name: string
  date: string
  remark: string
  add_time: string
  payee_project_name: string
}

/**
 * Converts the rows of a reply to open bills, for pickers in which the user enters how much of each bill to settle.
 * `initialAmount` is the amount that is entered at first: 0 or nothing.
 */
export const toOpenBills = (
  list: Record<string, any>[] = [],
  { initialAmount = '' }: { initialAmount?: 0 | '' } = {},
): OpenBill[] =>
  list.map((row) => ({
    id: row.id,
    select: 0, // unused
    payee_id: row.payee_id,
    payee_name: row.payee_name,
    amount: roundToCents(row.amount),
    amount_balance: roundToCents(row.amount_balance),
    select_amount: initialAmount,
    category_id: row.category_id,
    category_name: row.category_name,
    date: row.date,
    remark: row.remark,
    add_time: row.add_time,
    payee_project_name: row.payee_project_name,
  }))

export const sumOpenAmounts = (bills: OpenBill[]) =>
  bills.reduce((sum, { amount_balance }) => roundToCents(sum + amount_balance), 0)

/**
 * Divides `total` (in yuan) among the bills in their order. Each bill is settled in full until nothing is left. Further
 * bills get 0. Replaces the amounts that the user has entered (`select_amount`).
 */
export function allocateTotal(bills: OpenBill[], total: number | string): void {
  const amounts = allocateInOrder(
    bills.map(({ amount_balance }) => amount_balance),
    Number(total) || 0,
  )
  bills.forEach((bill, index) => (bill.select_amount = amounts[index]!))
}

/**
 * Returns the highest amount that the user can enter for `bill`, in yuan. The amount is limited by:
 * - the open amount of `bill`
 * - `limit`, the maximum for all `bills` together, minus the amounts entered for the other bills
 */
export function maxSettledAmount(bill: OpenBill, bills: OpenBill[], limit = Infinity): number {
  const enteredForOthers = roundToCents(sumSettledAmounts(bills) - settledAmount(bill))
  return roundToCents(Math.max(0, Math.min(bill.amount_balance, limit - enteredForOthers)))
}

export interface SettlementErrors {
  /** Message for an amount that exceeds the open amount of a bill. */
  exceedsOpenAmount: string
  /** Message if no amount was entered. */
  nothingSettled: string
}

/**
 * Returns an error message if the amounts entered for open bills can't be saved, otherwise undefined. `errors` contains the
 * messages that differ between pages. `limit` is the maximum for all bills together, in yuan.
 */
export function settlementError(bills: OpenBill[], errors: SettlementErrors, limit = Infinity) {
  for (const bill of bills) {
    const amount = roundToCents(settledAmount(bill))
    if (amount < 0) return '填写金额不能小于0 '
    if (amount > Math.max(bill.amount_balance, 0)) return errors.exceedsOpenAmount
  }
  const sum = sumSettledAmounts(bills)
  if (!(sum > 0)) return errors.nothingSettled
  return sum > limit ? '核销列表项总额不能大于可核销总额' : undefined
}

/** Returns the bills with their entered amounts rounded to cents. Empty amounts stay empty. */
export const normalizeSettledAmounts = (bills: OpenBill[]): OpenBill[] =>
  bills.map((bill) => ({
    ...bill,
    select_amount: settledAmount(bill) ? roundToCents(settledAmount(bill)) : bill.select_amount,
  }))
