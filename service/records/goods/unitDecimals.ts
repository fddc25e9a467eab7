import type { Book } from '../../core'
import { unit } from './products'

/**
 * Returns a function `allowDecimal(unitName, fallbackUnit)`. It returns 1 if quantities in this unit can have decimals,
 * otherwise 0. `fallbackUnit` decides if the book's list of units doesn't contain the unit. If that is missing, too,
 * decimals are allowed.
 */
export function unitDecimalsLookup(book: Book): (name: string, fallbackUnit?: string) => number {
  const units = new Map(book.all(unit).map((each) => [each.unit_name, each.allow_decimal]))
  return (name, fallbackUnit = '') => units.get(name) ?? units.get(fallbackUnit) ?? 1
}
