// Days are texts such as 2024-02-29, in the app and in the books alike.

/** How many days a month has, counted from 1; 13 is January of the next year. */
export const daysIn = (year: number, month: number) => new Date(Date.UTC(year, month, 0)).getUTCDate()

/** The first and the last day of the month in which a day lies; '2024-02' names one as well. */
export function monthOf(day: string): { from: string; to: string } {
  const month = day.slice(0, 7)
  const [year, number] = month.split('-').map(Number) as [number, number]
  return { from: `${month}-01`, to: `${month}-${daysIn(year, number)}` }
}
