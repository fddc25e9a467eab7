import { type Book, type Effect, balance, int, notOverSettled, defineLedger, money, round } from '../../core'

// How much of bills, debts and contracts must be invoiced: income by the company, expenses by the supplier. Each record is
// an item of its side's ledger, and invoices reduce it. Amounts that need no invoice are in a second ledger, since they can
// still be invoiced. Payments of debts aren't invoiced themselves, nor are bills and debts of a contract.

/** Ledgers of the amounts to be invoiced and of those that need no invoice. `item` is the bill, `party` the counterparty. */
export const invoiceLedgers = {
  income: { uninvoicedLedger: 'income_invoice', unneededLedger: 'income_invoice.unneeded' },
  expenditure: { uninvoicedLedger: 'expenditure_invoice', unneededLedger: 'expenditure_invoice.unneeded' },
} as const
export type InvoiceLedgerSide = keyof typeof invoiceLedgers

for (const { uninvoicedLedger, unneededLedger } of Object.values(invoiceLedgers)) {
  defineLedger(
    uninvoicedLedger,
    notOverSettled('开票', (invoiced) => `该账单已开票${invoiced},请先删除相关发票`),
  )
  defineLedger(unneededLedger)
}

export const invoiceFields = {
  is_need_invoice: int,
  /** If the record needs no invoice: the amount that was invoiced all the same. */
  invoiced_amount: money,
}
interface Invoiced {
  id: number
  payee_id: number
  is_need_invoice: number
  invoiced_amount: number
}

/**
 * Returns the option `deriveFields` for bills, debts and contracts. This option is a function that calculates the field
 * `invoiced_amount`:
 * - For a record that needs no invoice: the amount that was invoiced all the same.
 * - For a record that needs an invoice: always 0.
 */
export const deriveInvoicedAmount =
  (side: InvoiceLedgerSide) =>
  ({ id: item, is_need_invoice }: Pick<Invoiced, 'id' | 'is_need_invoice'>, book: Book) => ({
    invoiced_amount:
      is_need_invoice === 1
        ? 0
        : round(-balance(book, invoiceLedgers[side].uninvoicedLedger, { item, without: item }).amount),
  })

/**
 * Returns the ledger postings that record whether `amount` has to be invoiced. Use them as effects of a bill, debt or
 * contract. Returns an empty array for a record without a counterparty.
 */
export function invoiceEffects(side: InvoiceLedgerSide, record: Invoiced, amount: number): Effect[] {
  const { id: item, payee_id: party, is_need_invoice, invoiced_amount } = record
  if (!party) return []
  // A record that needs no invoice may have got one all the same. Only the invoiced part then counts as to be invoiced.
  // The amount of a credit is below 0.
  const sign = Math.sign(amount)
  const invoicedPart = sign * Math.max(0, Math.min(sign * amount, sign * invoiced_amount))
  const amountToInvoice = is_need_invoice === 1 ? amount : invoicedPart
  const { uninvoicedLedger, unneededLedger } = invoiceLedgers[side]
  return [
    { ledger: uninvoicedLedger, item, party, amount: amountToInvoice },
    { ledger: unneededLedger, item, party, amount: round(amount - amountToInvoice) },
  ]
}
