import { isDeepStrictEqual } from 'node:util'
import { documentTypes, orderStatuses } from '../../../src/shared/documents'
import type { Book } from '../../core'
import { commissionModes, updateCommissions } from './commissions'
import { type Document, type DocumentLine, sales } from './documents'
import { returnedValuesLookup } from './lineCosts'

// A return reverses the costs, commissions and sales figures of its sale, also if these are corrected later.

type Seller = Pick<Document, 'employee_id' | 'employee_name'>

/** Returns all returns of a sale that aren't deleted, also tentative ones. */
export const findAllSalesReturns = (book: Book, { id }: Pick<Document, 'id'>) =>
  book.withHiddenRecords.all(sales, {
    where: { relation_id: id, op_type: documentTypes.return },
    order: 'id',
  })

/**
 * Returns the lines of a sales document after another employee has replaced its former one (`document.employee_id`). He gets
 * the former one's sales commissions.
 *
 * Commissions for returned goods and for deliveries of a contract stay: the original sale and the contract determine who has
 * earned them.
 */
export const replaceSeller = (
  { contract_id, employee_id: formerId, product_list }: Document,
  { employee_id, employee_name }: Seller,
): DocumentLine[] =>
  product_list.map((line) => {
    const isEarnedHere = !contract_id && !line.refund_product_id
    return isEarnedHere && line.sales_employee_id === formerId
      ? { ...line, sales_employee_id: employee_id, sales_employee_name: employee_name }
      : line
  })

/**
 * Updates the returns of a sale. Call it after costs, commissions or the employee of the sale have changed. Costs and
 * commissions that a user has entered for a return stay.
 * - `former`: the sale before the change. Returns that have its employee get the new one.
 *
 * Refuses the change if it affects a return in a locked period.
 */
export function updateReturns(book: Book, sale: Document, former: Document = sale): void {
  const findReturnedValues = returnedValuesLookup(sale)
  for (const returned of findAllSalesReturns(book, sale)) {
    const isClosed = returned.order_status === orderStatuses.closed
    const { employee_id, employee_name } = returned.employee_id === former.employee_id ? sale : returned
    const product_list = replaceSeller(returned, { employee_id, employee_name }).map((line) => {
      // A tentative return gets its costs and commissions when it is closed.
      const returnedValues = isClosed && findReturnedValues(line)
      if (!returnedValues) return line
      const { cost, ...commissions } = returnedValues
      return {
        ...line,
        ...(!line.cost_said && { cost }),
        ...(line.commission_mode !== commissionModes.entered && commissions),
      }
    })
    const changes = { employee_id, employee_name, product_list }
    if (isDeepStrictEqual({ ...returned, ...changes }, returned)) continue
    const changed = book.patch(sales, returned.id, changes)
    if (isClosed) updateCommissions(book, changed, { number: changed.order_no, isReturn: true })
  }
}
