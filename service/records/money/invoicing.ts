import { type Book, type Effect, balance, int, notOverSettled, defineLedger, money, round } from '../../core'

// How much of bills, debts and contracts must be invoiced: income by the company, expenses by the supplier. Each record is
// an item of its side's ledger, and invoices reduce it. Amounts that need no invoice are in a second ledger, since they can
// still be invoiced. A payment is invoiced only for the part of its debts that needs no invoice itself. Bills and debts of a
// contract aren't invoiced.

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
  /**
   * Amount to which `is_need_invoice` doesn't apply. If the record needs no invoice, this amount was invoiced nonetheless. If
   * a debt needs one, this amount is invoiced with its payments.
   */
  invoiced_amount: money,
}
interface Invoiced {
  id: number
  payee_id: number
  is_need_invoice: number
  invoiced_amount: number
}

/** Returns the option `deriveFields` for bills, debts and contracts, which calculates the field `invoiced_amount`. */
export const deriveInvoicedAmount =
  (side: InvoiceLedgerSide) =>
  ({ id: item, is_need_invoice }: Pick<Invoiced, 'id' | 'is_need_invoice'>, book: Book) => {
    const { uninvoicedLedger, unneededLedger } = invoiceLedgers[side]
    const otherLedger = is_need_invoice === 1 ? unneededLedger : uninvoicedLedger
    return { invoiced_amount: round(-balance(book, otherLedger, { item, without: item }).amount) }
  }

interface Payment extends Pick<Invoiced, 'id' | 'payee_id' | 'is_need_invoice'> {
  user_id: number
  settled_list: { id: number; payee_id: number; money: number }[]
  /** The debts that were invoiced with the bill before it was changed. */
  invoiced_list: object[]
}

/**
 * Returns the field `invoiced_list` of a bill: the debts that are invoiced with this bill, because it needs an invoice and they
 * don't, each with the amount.
 */
export const deriveInvoicedDebts =
  (side: InvoiceLedgerSide) =>
  ({ id: without, payee_id, is_need_invoice, user_id, settled_list, ...before }: Payment, book: Book) => {
    // If all bills of the creator start with the need for an invoice, it wasn't chosen for this one. Then the debts decide.
    const isDefault = () =>
      !before.invoiced_list.length &&
      book.query('select 1 from records where id = @user_id and is_need_invoice = 1', { user_id }).length > 0
    if (!payee_id || is_need_invoice !== 1 || !settled_list.length || isDefault())
      return { invoiced_list: [] }
    const invoiced_list = settled_list.flatMap((debt) => {
      const unneeded = balance(book, invoiceLedgers[side].unneededLedger, { item: debt.id, without })
      const money = Math.min(debt.money, unneeded.amount)
      return money > 0 ? [{ id: debt.id, payee_id: debt.payee_id, money }] : []
    })
    return { invoiced_list }
  }

/**
 * Returns the ledger postings that record whether `amount` has to be invoiced. Use them as effects of a bill, debt or
 * contract. Returns an empty array for a record without a counterparty.
 */
export function invoiceEffects(side: InvoiceLedgerSide, record: Invoiced, amount: number): Effect[] {
  const { id: item, payee_id: party, is_need_invoice, invoiced_amount } = record
  if (!party) return []
  // The amount of a credit is below 0.
  const sign = Math.sign(amount)
  const exception = sign * Math.max(0, Math.min(sign * amount, sign * invoiced_amount))
  const amountToInvoice = is_need_invoice === 1 ? round(amount - exception) : exception
  const { uninvoicedLedger, unneededLedger } = invoiceLedgers[side]
  return [
    { ledger: uninvoicedLedger, item, party, amount: amountToInvoice },
    { ledger: unneededLedger, item, party, amount: round(amount - amountToInvoice) },
  ]
}
