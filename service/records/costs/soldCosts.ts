import { orderStatuses } from '../../../src/shared/documents'
import { type Book, type Kind, type StoredRecord, defineCostUpdate, findPeriodLock } from '../../core'
import { salesContract } from '../deals/contracts'
import { type Document, type DocumentLine, sales } from '../deals/documents'
import { soldCost } from '../deals/lineCosts'
import { findAllSalesReturns } from '../deals/returnedSales'

type SoldLine = Pick<DocumentLine, 'id' | 'product_id' | 'ratio' | 'cost' | 'cost_said'> &
  Partial<Pick<DocumentLine, 'refund_product_id'>>
/** What sales, returns and sales contracts have in common. */
type Deal = Pick<Document, 'id' | 'date'> &
  Partial<Pick<Document, 'order_status' | 'relation_id'>> & { product_list: SoldLine[] }

/** Calculates the costs in a sale, a return or a sales contract again. Costs that a user has entered stay. */
function updateSoldCosts(book: Book, kind: Kind, deal: Deal): void {
  // An open order gets its costs when it is closed. Contracts have no status.
  if (deal.order_status !== undefined && deal.order_status !== orderStatuses.closed) return
  const originalSale = book.withHiddenRecords.find(sales, deal.relation_id)
  const product_list = deal.product_list.map((line) => {
    const soldLine = originalSale?.product_list.find(({ id }) => id === line.refund_product_id)
    if (line.cost_said || soldLine?.cost_said) return line
    // Single bottles may come back of a box that was sold. So the unit of the returned line counts.
    return { ...line, cost: soldCost(book, soldLine ? originalSale! : deal, line) }
  })
  if (product_list.every(({ cost }, index) => cost === deal.product_list[index]!.cost)) return
  // A sale and its returns have the same cost prices. So they can only change together.
  const sale = originalSale ?? deal
  const returns = kind === sales ? findAllSalesReturns(book, sale) : []
  if ([deal, sale, ...returns].some((each) => findPeriodLock(book, kind, each))) return
  book.patch(kind, deal.id, { product_list } as Partial<StoredRecord<any>>, { keepsRevision: true })
  if (!originalSale) for (const each of returns) updateSoldCosts(book, kind, each)
}

for (const kind of [sales, salesContract] as Kind[])
  defineCostUpdate(kind, (deal, book) => updateSoldCosts(book, kind, deal as unknown as Deal))
