import { type Book, round } from '../../books'
import { product } from '../goods/products'
import { commissionOf, takenBack } from './commission'
import { salesContract } from './contracts'
import { costOf } from './costs'
import { type Document, type DocumentLine, dealt, sales } from './documents'

/**
 * A sale's lines with what one of each costs, and what they bring to staff: until its deal as of now. What comes back goes by
 * what it was sold for. Where a contract is delivered, the contract's lines bring that, and returns take it from those.
 */
export function reckoned(book: Book, document: Document, cost_type: number): DocumentLine[] {
  const { order_status, relation_id, contract_id, product_list } = document
  if (order_status === dealt.closed) return product_list
  const source = book.whole.find(sales, relation_id)
  const contract = book.whole.find(salesContract, source?.contract_id)
  return product_list.map((line) => {
    const from = source?.product_list.find(({ id }) => id === line.refund_product_id)
    const cost = round(from?.cost ?? costOf(book, line.product_id, cost_type) * line.ratio, 8)
    if (contract_id) return { ...line, cost }
    const agreed = from && contract?.product_list.find(({ id }) => id === from.contract_product_id)
    const brings = from
      ? takenBack(agreed ?? from, line)
      : commissionOf(book.whole.get(product, line.product_id, true), line, document)
    return { ...line, cost, ...brings }
  })
}
