// Dates are strings such as "2024-02-29", in the app and in the service.

/** Returns the number of days in a month. Months count from 1, and 13 is January of the next year. */
export const daysInMonth = (year: number, month: number) => new Date(Date.UTC(year, month, 0)).getUTCDate()

/** Returns the first and the last day of the month in which `day` lies. Also accepts a month, such as "2024-02". */
export function monthRange(day: string): { from: string; to: string } {
  const month = day.slice(0, 7)
  const [year, number] = month.split('-').map(Number) as [number, number]
  return { from: `${month}-01`, to: `${month}-${daysInMonth(year, number)}` }
}
