import { orderStatuses } from '../../../src/shared/documents'
import { type Book, defineCostUpdate, findPeriodLock } from '../../core'
import { salesContract } from '../deals/contracts'
import { type Document, sales } from '../deals/documents'
import { soldCost } from '../deals/lineCosts'
import { findAllSalesReturns } from '../deals/returnedSales'

/** Calculates the costs in a closed sale or return again. Costs that a user has entered stay. */
export function updateSoldCosts(document: Document, book: Book): void {
  if (document.order_status !== orderStatuses.closed) return
  const originalSale = book.find(sales, document.relation_id)
  const product_list = document.product_list.map((line) => {
    const soldLine = originalSale?.product_list.find(({ id }) => id === line.refund_product_id)
    if (line.cost_said || soldLine?.cost_said) return line
    // Single bottles may come back of a box that was sold. So the unit of the returned line counts.
    return { ...line, cost: soldCost(book, soldLine ? originalSale! : document, line) }
  })
  if (product_list.every(({ cost }, index) => cost === document.product_list[index]!.cost)) return
  // A sale and its returns have the same cost prices. So they can only change together.
  const sale = originalSale ?? document
  const returns = findAllSalesReturns(book, sale)
  if ([sale, ...returns].some((each) => findPeriodLock(book, sales, each))) return
  book.patch(sales, document.id, { product_list }, { keepsRevision: true })
  if (!originalSale) for (const each of returns) updateSoldCosts(each, book)
}
defineCostUpdate(sales, updateSoldCosts)

// The goods of a contract have the cost of the day on which it was signed, until they are delivered.
defineCostUpdate(salesContract, (contract, book) => {
  const product_list = contract.product_list.map((line) =>
    line.cost_said ? line : { ...line, cost: soldCost(book, contract, line) },
  )
  if (findPeriodLock(book, salesContract, contract)) return
  book.patch(salesContract, contract.id, { product_list }, { keepsRevision: true })
})
