import { type Book, pickFields, round } from '../../core'
import { product } from '../goods/products'
import { namedLater, yetUnnamed } from '../goods/serials'
import { movedOf } from '../goods/steps'
import { commissionModes, commissionOf, commissions, takenBack } from './commission'
import { salesContract } from './contracts'
import { costOf } from './costs'
import { type Document, type DocumentLine, dealt, sales } from './documents'

/** What is kept of a deal's lines when it is taken back: somebody may have corrected it. */
export function formerLines(book: Book, document: Document): Document['former_lines'] {
  const { employee_id, product_list } = document
  const { unnamed } = movedOf(book, document)
  const nameable = new Map<number, number>()
  for (const id of new Set(product_list.map(({ product_id }) => product_id)))
    nameable.set(id, namedLater(book, id) + yetUnnamed(book, id))
  return product_list.map((line) => {
    const { id: line_id, product_id, unit, quantity, amount, cost } = line
    const sold = { line_id, product_id, unit, quantity, amount, employee_id, cost }
    const { cost_said, commission_mode } = line
    const moved = unnamed.get(line_id) ?? 0
    const had = { cost_said, commission_mode, moved, nameable: nameable.get(product_id)! }
    return { ...sold, ...pickFields(commissions, line), ...had }
  })
}

/** The line of the former deal that had the same goods: the same one, or one that somebody has entered anew since. */
function formerOf({ former_lines }: Document, { id, product_id, unit }: DocumentLine) {
  const same = former_lines.filter((line) => line.product_id === product_id && line.unit === unit)
  return same.find(({ line_id }) => line_id === id) ?? same[0]
}

/** Whether somebody has said what a line brings. Of older ones nobody knows that, so what they bring stays. */
const isTyped = (line: Document['former_lines'][number]) =>
  line.commission_mode
    ? line.commission_mode === commissionModes.typed
    : line.sales_commission_amount + line.technical_installation_fee > 0

/**
 * A sale's lines with what one of each costs, and what they bring to staff: until its deal as of now. What comes back goes by
 * its sale as that is now. Where a contract is delivered, the contract's lines bring that, and returns take it from those. A
 * sale that was taken back costs what it did, and brings what somebody has said as long as nothing else was sold.
 */
export function reckoned(book: Book, document: Document, cost_type: number): DocumentLine[] {
  const { order_status, relation_id, contract_id, employee_id, product_list } = document
  if (order_status === dealt.closed) return product_list
  const source = book.unrestricted.find(sales, relation_id)
  const contract = book.unrestricted.find(salesContract, source?.contract_id)
  return product_list.map((line) => {
    const from = source?.product_list.find(({ id }) => id === line.refund_product_id)
    const former = from ? undefined : formerOf(document, line)
    const reckon = () => round(costOf(book, line.product_id, cost_type) * line.ratio, 8)
    const cost_said = former?.cost_said ?? 0
    const cost = from?.cost ?? (former && (former.cost || cost_said) ? former.cost : reckon())
    if (contract_id) return { ...line, cost, cost_said }
    if (
      former &&
      isTyped(former) &&
      former.quantity === line.quantity &&
      former.amount === line.amount &&
      former.employee_id === employee_id
    )
      return {
        ...line,
        cost,
        cost_said,
        ...pickFields(commissions, former),
        commission_mode: commissionModes.typed,
      }
    const agreed = from && contract?.product_list.find(({ id }) => id === from.contract_product_id)
    const brings = from
      ? takenBack(agreed ?? from, line)
      : commissionOf(book.unrestricted.get(product, line.product_id, true), line, document)
    return { ...line, cost, cost_said, ...brings, commission_mode: commissionModes.reckoned }
  })
}
