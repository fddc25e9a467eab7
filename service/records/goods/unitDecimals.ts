import type { Book } from '../../core'
import { unit } from './products'

/**
 * Loads the units of measure and returns a function that tells whether quantities in a unit may have decimals (1) or not
 * (0). For a unit that isn't in the list, `fallbackUnit` counts. If that isn't either, decimals are allowed.
 */
export function unitDecimalsLookup(book: Book): (name: string, fallbackUnit?: string) => number {
  const units = new Map(book.all(unit).map((each) => [each.unit_name, each.allow_decimal]))
  return (name, fallbackUnit = '') => units.get(name) ?? units.get(fallbackUnit) ?? 1
}
