import { daysInMonth } from '../../../src/shared/calendar'
import { creditPeriodRules } from '../../../src/shared/debts'
import type { StoredRecord } from '../../core'
import type { counterparty } from './counterparties'

/** Rule for due dates. `rule` is a code from `creditPeriodRules`. */
export interface CreditPeriod {
  rule: number
  /** Number of days after the bill, for the rule `days`. */
  days: number
  /** For the rule `fixedDay`: the day of the month. In shorter months it is the last day. */
  dayOfMonth: number
  /** For the rule `fixedDay`: minimum number of days between the bill and its due date. */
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
  const isFixedDay = rule === creditPeriodRules.fixedDay
  if (Number.isNaN(start) || !(isFixedDay ? dayOfMonth : days)) return ''

  const periodDays = Math.min(Math.max(isFixedDay ? minDays : days, 0), maxDays)
  const earliest = new Date(start + periodDays * oneDay)
  const due = isFixedDay ? nextFixedDay(earliest, dayOfMonth) : earliest
  const postponed = postponeWeekends === 1 ? postponeWeekend(due) : due
  return postponed.toISOString().slice(0, 10)
}

/** Returns the next Monday if a date is on a weekend, else the date itself. */
function postponeWeekend(date: Date): Date {
  const weekday = date.getUTCDay()
  const [isSunday, isSaturday] = [weekday === 0, weekday === 6]
  if (!isSunday && !isSaturday) return date
  return new Date(date.getTime() + (isSaturday ? 2 : 1) * oneDay)
}

/** Returns the first date from `earliest` on with this day of the month. In shorter months it is the last day. */
function nextFixedDay(earliest: Date, dayOfMonth: number): Date {
  const fixedDayAfter = (months: number) => {
    const [year, month] = [earliest.getUTCFullYear(), earliest.getUTCMonth() + months]
    return new Date(Date.UTC(year, month, Math.min(dayOfMonth, daysInMonth(year, month + 1))))
  }
  const inSameMonth = fixedDayAfter(0)
  return inSameMonth < earliest ? fixedDayAfter(1) : inSameMonth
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
