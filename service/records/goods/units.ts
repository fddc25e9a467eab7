import type { Book } from '../../core'
import { unit } from './products'

/** Whether quantities in a unit may have decimals; one that the book doesn't list goes by another. */
export function decimals(book: Book): (name: string, otherwise?: string) => number {
  const units = new Map(book.all(unit).map((each) => [each.unit_name, each.allow_decimal]))
  return (name, otherwise = '') => units.get(name) ?? units.get(otherwise) ?? 1
}
