import { type Book, type Effect, balance, int, notOverSettled, defineLedger, money, round } from '../../core'

// What of bills, debts and contracts awaits an invoice: of an income one to the customer, of an expense one from the
// supplier. Each is an item of its side's ledger, and invoices take from it. What needs none stands in a second ledger, so
// that it can be asked for all the same. What settles a debt, or was booked for a contract, awaits none of its own.

/** Item is the bill, party its counterparty. */
export const invoiceLedgers = {
  income: { awaits: 'income_invoice', unneeded: 'income_invoice.unneeded' },
  expenditure: { awaits: 'expenditure_invoice', unneeded: 'expenditure_invoice.unneeded' },
} as const
export type InvoicedSide = keyof typeof invoiceLedgers

for (const { awaits, unneeded } of Object.values(invoiceLedgers)) {
  defineLedger(
    awaits,
    notOverSettled('开票', (invoiced) => `该账单已开票${invoiced},请先删除相关发票`),
  )
  defineLedger(unneeded)
}

export const invoiced = {
  is_need_invoice: int,
  /** What invoices cover of what needs none any more: the rest of it is left out. */
  invoiced_amount: money,
}
interface Invoiced {
  id: number
  payee_id: number
  is_need_invoice: number
  invoiced_amount: number
}

/** How much invoices cover by now of what needs none. */
export const coveredOf =
  (side: InvoicedSide) =>
  ({ id: item, is_need_invoice }: Pick<Invoiced, 'id' | 'is_need_invoice'>, book: Book) => ({
    invoiced_amount:
      is_need_invoice === 1
        ? 0
        : round(-balance(book, invoiceLedgers[side].awaits, { item, without: item }).amount),
  })

/** What of a record's amount is to be invoiced, and what of it needs no invoice. */
export function toInvoice(side: InvoicedSide, record: Invoiced, amount: number): Effect[] {
  const { id: item, payee_id: party, is_need_invoice, invoiced_amount } = record
  if (!party) return []
  const sign = Math.sign(amount)
  const covered = sign * Math.max(0, Math.min(sign * amount, sign * invoiced_amount))
  const needed = is_need_invoice === 1 ? amount : covered
  const { awaits, unneeded } = invoiceLedgers[side]
  return [
    { ledger: awaits, item, party, amount: needed },
    { ledger: unneeded, item, party, amount: round(amount - needed) },
  ]
}
