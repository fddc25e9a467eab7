import { measureApp } from './app'
import { benchService } from './service'

export interface Figure {
  what: string
  value: number
  unit: 'ms' | 'KB' | 'MB'
  /** What it should not exceed. */
  aim?: number
}

/** How fast and how large things are: each opened so many times, a list of so many rows, books of so many records. */
export async function measure({ runs = 15, rows = 5000, records = 100_000 } = {}): Promise<Figure[]> {
  const service = () =>
    benchService(records, runs).map(({ what, median: value, aim }): Figure => ({
      what: `service: ${what}`,
      value,
      unit: 'ms',
      aim,
    }))
  return [...(await measureApp(runs, rows)), ...service()]
}
