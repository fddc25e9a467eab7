import { getDivideMouth, getDivideSeason, getDivideWeek, getDivideYear } from '@/common/dates'
import { numFilter } from '@/common/numbers'

// One amount in instalments that follow each other by the week, month, quarter or year.

type Code = number | string
const series: Record<number, (start: string, count: number) => string[]> = {
  1: getDivideMouth,
  2: getDivideWeek,
  3: getDivideSeason,
  4: getDivideYear,
}

/** Equal shares to the cent; the last one takes what is left. */
export function sharesOf(total: number, count: number): number[] {
  const shares = (share: number) => {
    const last = numFilter(total - share * (count - 1))
    return [...Array.from({ length: count - 1 }, () => share), last]
  }
  const rounded = shares(numFilter(total / count))
  // So many small shares rounded up would leave a last one of the other sign.
  return rounded.at(-1)! * total < 0 ? shares(Math.trunc((total / count) * 100) / 100) : rounded
}

export const sumOf = (amounts: Code[]) =>
  numFilter(amounts.reduce((sum: number, amount) => sum + (Number(amount) || 0), 0))

/** The dates of a series; none where its start or its unit is missing. */
export const datesOf = (unit: Code, start: string, count: number): string[] =>
  (start && series[Number(unit)]?.(start, count)) || []
