import { daysInMonth } from '../../../src/shared/calendar'
import type { StoredRecord } from '../../core'
import type { counterparty } from './counterparties'

/** When bills fall due: rule 1 so many days later, rule 2 on a day of the month. */
export interface CreditPeriod {
  rule: number
  /** Rule 1: the days. */
  days: number
  /** Rule 2: the day, cut where a month is too short, and the days that lie before it at least. */
  day: number
  least: number
  /** 1: not on a weekend but on the Monday after it. */
  postpone: number
}

const oneDay = 86_400_000
/** Days: what lies beyond is no date any more. */
const longest = 36_500

/** The due date of a bill; '' where no period was agreed. */
export function dueDate(billed: string, { rule, days, day, least, postpone }: CreditPeriod): string {
  const start = Date.parse(billed.slice(0, 10))
  const fixed = rule === 2
  if (Number.isNaN(start) || !(fixed ? day : days)) return ''

  const later = Math.min(Math.max(fixed ? least : days, 0), longest)
  let due = new Date(start + later * oneDay)
  if (fixed) {
    const earliest = due
    const inMonth = (months: number) => {
      const [year, month] = [earliest.getUTCFullYear(), earliest.getUTCMonth() + months]
      return new Date(Date.UTC(year, month, Math.min(day, daysInMonth(year, month + 1))))
    }
    due = inMonth(0) < earliest ? inMonth(1) : inMonth(0)
  }
  if (postpone === 1) {
    const weekday = due.getUTCDay()
    const free = weekday === 6 ? 2 : weekday === 0 ? 1 : 0
    due = new Date(due.getTime() + free * oneDay)
  }
  return due.toISOString().slice(0, 10)
}

/** When a bill of a day falls due, as agreed with the counterparty. */
export const dueDateOf = (
  party: StoredRecord<(typeof counterparty)['shape']>,
  side: 'receivable' | 'payable',
  billed: string,
) =>
  dueDate(billed, {
    rule: party[`${side}_account_period_rule`],
    days: party[`${side}_account_period_rule1`],
    day: party[`${side}_account_period_rule2`],
    least: party[`${side}_account_period_min`],
    postpone: party[`${side}_postpone_non_working_days`],
  })
