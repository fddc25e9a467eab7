import { daysInMonth } from '../../../src/shared/calendar'
import type { StoredRecord } from '../../core'
import type { counterparty } from './counterparties'

/** Rule for due dates. 1: a number of days after the bill. 2: on a fixed day of the month. */
export interface CreditPeriod {
  rule: number
  /** Rule 1: number of days. */
  days: number
  /** Rule 2: day of the month. In shorter months it is the last day. */
  dayOfMonth: number
  /** Rule 2: minimum number of days between the bill and its due date. */
  minDays: number
  /** 1: a due date on a weekend moves to the next Monday. */
  postponeWeekends: number
}

const oneDay = 86_400_000
/** Longest credit period in days. Beyond it, dates would become invalid. */
const maxDays = 36_500

/** Returns the due date of a bill (YYYY-MM-DD). Returns '' if `billDate` is invalid or the credit period is empty. */
export function calculateDueDate(
  billDate: string,
  { rule, days, dayOfMonth, minDays, postponeWeekends }: CreditPeriod,
): string {
  const start = Date.parse(billDate.slice(0, 10))
  const isFixedDay = rule === 2
  if (Number.isNaN(start) || !(isFixedDay ? dayOfMonth : days)) return ''

  const periodDays = Math.min(Math.max(isFixedDay ? minDays : days, 0), maxDays)
  let due = new Date(start + periodDays * oneDay)
  if (isFixedDay) {
    const earliest = due
    const inMonth = (months: number) => {
      const [year, month] = [earliest.getUTCFullYear(), earliest.getUTCMonth() + months]
      return new Date(Date.UTC(year, month, Math.min(dayOfMonth, daysInMonth(year, month + 1))))
    }
    due = inMonth(0) < earliest ? inMonth(1) : inMonth(0)
  }
  if (postponeWeekends === 1) {
    const weekday = due.getUTCDay()
    const daysToMonday = weekday === 6 ? 2 : weekday === 0 ? 1 : 0
    due = new Date(due.getTime() + daysToMonday * oneDay)
  }
  return due.toISOString().slice(0, 10)
}

/** Returns the due date of a bill by the credit period of its counterparty. Returns '' if no period was agreed. */
export const counterpartyDueDate = (
  party: StoredRecord<(typeof counterparty)['shape']>,
  side: 'receivable' | 'payable',
  billDate: string,
) =>
  calculateDueDate(billDate, {
    rule: party[`${side}_account_period_rule`],
    days: party[`${side}_account_period_rule1`],
    dayOfMonth: party[`${side}_account_period_rule2`],
    minDays: party[`${side}_account_period_min`],
    postponeWeekends: party[`${side}_postpone_non_working_days`],
  })
