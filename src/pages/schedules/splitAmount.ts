import { instalmentIntervals } from '@/components/moneyForm/instalments'
import { getDivideMouth, getDivideSeason, getDivideWeek, getDivideYear } from '@/common/dates'
import { roundToCents } from '@/common/numbers'

type Code = number | string
/** Functions that return the dates of a split, by their interval. */
const datesByUnit: Record<number, (start: string, count: number) => string[]> = {
  [instalmentIntervals.month]: getDivideMouth,
  [instalmentIntervals.week]: getDivideWeek,
  [instalmentIntervals.quarter]: getDivideSeason,
  [instalmentIntervals.year]: getDivideYear,
}

/** Splits an amount in yuan into `count` equal parts, rounded to cents. The last part takes the rounding difference. */
export function splitAmount(total: number, count: number): number[] {
  /** Returns parts of the given size, and the rest as the last part. */
  const splitBy = (size: number) => {
    const lastPart = roundToCents(total - size * (count - 1))
    return [...Array.from({ length: count - 1 }, () => size), lastPart]
  }
  const parts = splitBy(roundToCents(total / count))
  // With many small parts, rounding up could give the last part the opposite sign. Then the parts are rounded down.
  const hasOppositeSign = parts.at(-1)! * total < 0
  return hasOppositeSign ? splitBy(Math.trunc((total / count) * 100) / 100) : parts
}

/** Returns the sum of amounts, rounded to cents. Empty and invalid amounts count as 0. */
export const sumAmounts = (amounts: Code[]) =>
  roundToCents(amounts.reduce((sum: number, amount) => sum + (Number(amount) || 0), 0))

/**
 * Returns `count` dates, the first of which is `start`. `unit` is a code from `instalmentIntervals`.
 * Returns [] if `start` is empty or the unit unknown.
 */
export const instalmentDates = (unit: Code, start: string, count: number): string[] =>
  (start && datesByUnit[Number(unit)]?.(start, count)) || []
