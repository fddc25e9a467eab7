import { getDivideMouth, getDivideSeason, getDivideWeek, getDivideYear } from '@/common/dates'
import { numFilter } from '@/common/numbers'

type Code = number | string
/** Functions that return the dates of a split, by the unit of time: 1 month, 2 week, 3 quarter, 4 year. */
const datesByUnit: Record<number, (start: string, count: number) => string[]> = {
  1: getDivideMouth,
  2: getDivideWeek,
  3: getDivideSeason,
  4: getDivideYear,
}

/** Splits an amount in yuan into `count` equal parts, rounded to cents. The last part takes the rounding difference. */
export function splitAmount(total: number, count: number): number[] {
  const withRemainder = (share: number) => {
    const last = numFilter(total - share * (count - 1))
    return [...Array.from({ length: count - 1 }, () => share), last]
  }
  const parts = withRemainder(numFilter(total / count))
  // With many small parts, rounding up could give the last part the opposite sign. Then the parts are rounded down.
  return parts.at(-1)! * total < 0 ? withRemainder(Math.trunc((total / count) * 100) / 100) : parts
}

/** Returns the sum of amounts, rounded to cents. Empty and invalid amounts count as 0. */
export const sumAmounts = (amounts: Code[]) =>
  numFilter(amounts.reduce((sum: number, amount) => sum + (Number(amount) || 0), 0))

/**
 * Returns `count` dates, the first of which is `start`. `unit` is the time between them: 1 month, 2 week, 3 quarter, 4 year.
 * Returns [] if `start` is empty or the unit unknown.
 */
export const instalmentDates = (unit: Code, start: string, count: number): string[] =>
  (start && datesByUnit[Number(unit)]?.(start, count)) || []
