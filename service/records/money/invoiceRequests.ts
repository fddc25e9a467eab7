import type { Context } from '../../actions'
import { type Book, jsonPath } from '../../core'
import { getSettlementSide } from './billSettlement'
import { type Bill, type BillSide, income } from './bills'
import { debtSides } from './debts'
import { deriveInvoicedAmount } from './invoicing'

// An invoice can be wanted for the payment of a debt that itself needs none. Payments of debts aren't invoiced themselves, so
// the debt then needs the invoice, as long as it has such a payment.

/** Returns the ids of the debts that are to be invoiced because of this bill. */
const findRequestedDebtIds = (bill?: Bill): number[] =>
  bill?.is_need_invoice === 1 && !bill.is_recyclebin
    ? bill.settled_list.filter(({ money }) => money).map(({ id }) => id)
    : []

/**
 * Updates which debts need an invoice because of a bill. Call it after the bill was saved or deleted, or settles other debts.
 * - `previousBill`: the bill before the change. Without it, the bill is new.
 */
export function updateInvoiceRequests(
  { book: visibleBook, user }: Context,
  side: BillSide,
  bill: Bill,
  previousBill?: Bill,
): void {
  const book = visibleBook.withHiddenRecords
  const { kind: debtKind } = debtSides[getSettlementSide(side.kind).ledger]
  const [requestedIds, previousIds] = [findRequestedDebtIds(bill), findRequestedDebtIds(previousBill)]
  const changeDebt = (id: number, is_need_invoice: 0 | 1) => {
    const invoiceSide = side.kind === income ? 'income' : 'expenditure'
    const { invoiced_amount } = deriveInvoicedAmount(invoiceSide)({ id, is_need_invoice }, book)
    const fields = { is_need_invoice, invoiced_amount, is_invoice_requested: is_need_invoice }
    book.patch(debtKind, id, fields, { ignorePeriodLocks: true })
  }

  // If all bills of the user start with the need for an invoice, it wasn't chosen for this one. Then the debt decides.
  const isChosen = user.is_need_invoice !== 1
  for (const id of requestedIds)
    if (isChosen && !previousIds.includes(id) && book.find(debtKind, id)?.is_need_invoice === 0)
      changeDebt(id, 1)
  for (const id of previousIds) {
    const isObsolete = !requestedIds.includes(id) && book.find(debtKind, id)?.is_invoice_requested === 1
    if (isObsolete && !hasInvoicedPayment(book, side, id)) changeDebt(id, 0)
  }
}

/** Returns whether a bill that needs an invoice settles the debt. `mentions` also contains bills that no longer do. */
const hasInvoicedPayment = (book: Book, { kind }: BillSide, debtId: number): boolean =>
  book.query(
    `select 1 from mentions cross join records on id = record
     where named = @debtId and book = @book and kind = @billKind and deleted = 0 and is_need_invoice = 1
       and exists (select 1 from json_each(fields, ${jsonPath(kind, 'settled_list')})
         where value ->> 'id' = @debtId and value ->> 'money' <> 0)
     limit 1`,
    { debtId, billKind: kind.name },
  ).length > 0
