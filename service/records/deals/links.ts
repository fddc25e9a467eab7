import { type Book, kinds } from '../../books'
import type { Standing } from '../../books/kind'
import { shownDocument } from './shownDocument'
import type { Document } from './documents'
import { tradeSides } from './sides'

/**
 * The sale or purchase that a bill, debt or advance belongs to, for its detail: `sales_list` and `purchase_list`, each
 * with one document or none.
 */
export function documentsOf(book: Book, { owner_id }: Pick<Standing, 'owner_id'>) {
  const owner = (name: keyof typeof tradeSides) => {
    const found = owner_id ? book.whole.find(kinds.get(name)!, owner_id) : undefined
    return found ? [shownDocument(tradeSides[name], found as Document)] : []
  }
  return { sales_list: owner('sales'), purchase_list: owner('purchase') }
}
