import type { Book } from '../../core'
import { unit } from './products'

/**
 * Returns a function `allowDecimal(unitName, fallbackUnit)`, which returns 1 if quantities in this unit can have decimals,
 * otherwise 0. For an unknown unit, `fallbackUnit` decides. If both units are unknown, decimals are allowed.
 */
export function unitDecimalsLookup(book: Book): (unitName: string, fallbackUnit?: string) => number {
  const units = new Map(book.all(unit).map((each) => [each.unit_name, each.allow_decimal]))
  return (unitName, fallbackUnit = '') => units.get(unitName) ?? units.get(fallbackUnit) ?? 1
}
