import { measureApp } from './app'
import { benchService } from './service'

export interface Measurement {
  name: string
  value: number
  unit: 'ms' | 'KB' | 'MB'
  /** The value should not exceed this. */
  target?: number
}

/**
 * Measures speed and size of the app and the service. `runs` is how often each measurement is repeated, `rows` the length of
 * the list that is scrolled, and `records` the number of bills and of orders in the database.
 */
export async function measure({ runs = 15, rows = 5000, records = 100_000 } = {}): Promise<Measurement[]> {
  const service = () =>
    benchService(records, runs).map(({ name, median, target }): Measurement => ({
      name: `service: ${name}`,
      value: median,
      unit: 'ms',
      target,
    }))
  return [...(await measureApp(runs, rows)), ...service()]
}
