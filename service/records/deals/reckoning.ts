import { type Book, pick, round } from '../../books'
import { product } from '../goods/products'
import { commissionOf, commissions, takenBack } from './commission'
import { salesContract } from './contracts'
import { costOf } from './costs'
import { type Document, type DocumentLine, dealt, sales } from './documents'

/** What is kept of a deal's lines when it is taken back: somebody may have corrected it. */
export const formerLines = ({ employee_id, product_list }: Document): Document['former_lines'] =>
  product_list.map((line) => {
    const { id: line_id, product_id, unit, quantity, amount, cost } = line
    return { line_id, product_id, unit, quantity, amount, employee_id, cost, ...pick(commissions, line) }
  })

/** The line of the former deal that had the same goods: the same one, or one that somebody has entered anew since. */
function formerOf({ former_lines }: Document, { id, product_id, unit }: DocumentLine) {
  const same = former_lines.filter((line) => line.product_id === product_id && line.unit === unit)
  return same.find(({ line_id }) => line_id === id) ?? same[0]
}

/**
 * A sale's lines with what one of each costs, and what they bring to staff: until its deal as of now. What comes back goes by
 * what it was sold for. Where a contract is delivered, the contract's lines bring that, and returns take it from those. A
 * deal that was taken back costs what it did, and brings the same as long as nothing else was sold.
 */
export function reckoned(book: Book, document: Document, cost_type: number): DocumentLine[] {
  const { order_status, relation_id, contract_id, employee_id, product_list } = document
  if (order_status === dealt.closed) return product_list
  const source = book.whole.find(sales, relation_id)
  const contract = book.whole.find(salesContract, source?.contract_id)
  return product_list.map((line) => {
    const from = source?.product_list.find(({ id }) => id === line.refund_product_id)
    const former = formerOf(document, line)
    const reckon = () => round(costOf(book, line.product_id, cost_type) * line.ratio, 8)
    const cost = former?.cost || (from?.cost ?? reckon())
    if (contract_id) return { ...line, cost }
    const isSame =
      (former?.sales_commission_amount || former?.technical_installation_fee) &&
      former.quantity === line.quantity &&
      former.amount === line.amount &&
      former.employee_id === employee_id
    if (isSame) return { ...line, cost, ...pick(commissions, former) }
    const agreed = from && contract?.product_list.find(({ id }) => id === from.contract_product_id)
    const brings = from
      ? takenBack(agreed ?? from, line)
      : commissionOf(book.whole.get(product, line.product_id, true), line, document)
    return { ...line, cost, ...brings }
  })
}
