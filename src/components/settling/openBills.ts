import { numFilter } from '@/common/numbers'
import { allocateInOrder } from '@/shared/allocateInOrder'
import { type CancellationRow, settledOf, sumSettled } from './cancellation'

/** What is open of a bill, and what is done about it. */
export type Owed = '应收' | '应付' | '开票'
export type Word = '核销' | '对冲' | '开票'

/** An open debt, or a bill that awaits its invoice, as pickers list it: with what is open of it, and what is to be settled now. */
export interface OpenBill extends CancellationRow {
  select: 0
  payee_id: number | string
  payee_name: string
  amount: number
  /** 0 or below for what can't be settled. */
  amount_balance: number
  select_amount: number | string
  category_id: number | string
  category_name: string
  date: string
  remark: string
  add_time: string
  payee_project_name: string
}

/** The rows of a reply, with nothing chosen yet. */
export const openBills = (list: Record<string, any>[] = [], select_amount: 0 | '' = ''): OpenBill[] =>
  list.map((row) => ({
    id: row.id,
    select: 0,
    payee_id: row.payee_id,
    payee_name: row.payee_name,
    amount: numFilter(row.amount),
    amount_balance: numFilter(row.amount_balance),
    select_amount,
    category_id: row.category_id,
    category_name: row.category_name,
    date: row.date,
    remark: row.remark,
    add_time: row.add_time,
    payee_project_name: row.payee_project_name,
  }))

export const sumOpen = (bills: OpenBill[]) =>
  bills.reduce((sum, { amount_balance }) => numFilter(sum + amount_balance), 0)

/** Spreads a total over the bills in their order, whatever was chosen of them before. */
export function allocate(bills: OpenBill[], total: number | string): void {
  const amounts = allocateInOrder(
    bills.map(({ amount_balance }) => amount_balance),
    Number(total) || 0,
  )
  bills.forEach((bill, index) => (bill.select_amount = amounts[index]!))
}

/** How much of a bill can be chosen, where all of them together have a limit. */
export function mostOf(bill: OpenBill, bills: OpenBill[], limit = Infinity): number {
  const room = limit - numFilter(sumSettled(bills) - settledOf(bill))
  return numFilter(Math.max(0, Math.min(bill.amount_balance, room)))
}

export interface Refusals {
  /** More than is open of a bill. */
  beyond: string
  nothing: string
}

/** Why the chosen amounts can't be taken, if so. */
export function refusalOf(bills: OpenBill[], { beyond, nothing }: Refusals, limit = Infinity) {
  for (const bill of bills) {
    const amount = numFilter(settledOf(bill))
    if (amount < 0) return '填写金额不能小于0 '
    if (amount > Math.max(bill.amount_balance, 0)) return beyond
  }
  const sum = sumSettled(bills)
  if (!(sum > 0)) return nothing
  return sum > limit ? '核销列表项总额不能大于可核销总额' : undefined
}

/** The bills as they are handed over: all of them, what was typed as a number. */
export const handedOver = (bills: OpenBill[]): OpenBill[] =>
  bills.map((bill) => ({
    ...bill,
    select_amount: settledOf(bill) ? numFilter(settledOf(bill)) : bill.select_amount,
  }))
