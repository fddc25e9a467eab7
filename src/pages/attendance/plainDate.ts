import { formatDate } from '@/common/dates'

// Punches are asked for by days and months without leading zeros: 2024-3-5, 2024-3.

export const plain = (date: string) => date.replace(/-0/g, '-')

/** The day that lies so many days after another. */
export function dayAfter(day: string, days: number) {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return plain(formatDate(new Date(year, month - 1, date + days)))
}
