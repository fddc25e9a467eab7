import { type Book, asLink, linked } from '../../books'
import type { Standing } from '../../books/kind'

const contracts = ['salesContract', 'purchaseContract']

/** The deals that a bill or debt belongs to, and those that count it in their profit, for its detail. */
export function dealsOf(book: Book, record: Standing) {
  const rows = (by: string, ...kinds: string[]) => linked(book, record, by, ...kinds).map(asLink)
  return {
    sales_list: rows('owner_id', 'sales'),
    purchase_list: rows('owner_id', 'purchase'),
    contract_list: rows('contract_id', ...contracts),
    sales_profit_list: rows('profit', 'sales'),
    contract_profit_list: rows('profit', ...contracts),
  }
}
