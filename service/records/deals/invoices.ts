import { invoiceTypes, invoiceStatuses } from '../../../src/shared/invoices'
import {
  type Book,
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  kinds,
  anyBalance,
  defineLedger,
  money,
  refuse,
  rows,
  text,
} from '../../core'
import { type InvoiceLedgerSide, invoiceLedgers } from '../money/invoicing'

// Invoices to customers and from suppliers. An invoice reduces the amount of its bills that is still to be invoiced. A
// pre-invoice is issued before there are bills, and does so only when it is assigned to bills later.

/**
 * Invoices to customers (1) and from suppliers (2), with the kinds of record that they can cover and the codes of these
 * kinds in requests.
 */
export const invoiceSides = {
  [invoiceTypes.output]: {
    name: 'income',
    ...invoiceLedgers.income,
    preInvoiceLedger: 'income_invoice.early',
    billCodes: { income: 1, receivable: 2, salesContract: 5 },
  },
  [invoiceTypes.input]: {
    name: 'expenditure',
    ...invoiceLedgers.expenditure,
    preInvoiceLedger: 'expenditure_invoice.early',
    billCodes: { expenditure: 3, payable: 4, purchaseContract: 5 },
  },
} as const satisfies Record<number, { name: InvoiceLedgerSide; [more: string]: unknown }>
export type InvoiceSide = (typeof invoiceSides)[keyof typeof invoiceSides]
export const billCodesByKind: Record<string, number> = {
  ...invoiceSides[invoiceTypes.output].billCodes,
  ...invoiceSides[invoiceTypes.input].billCodes,
}

/** Total of pre-invoices that aren't assigned to bills yet. The party is the counterparty. */
for (const { preInvoiceLedger } of Object.values(invoiceSides))
  defineLedger(preInvoiceLedger, anyBalance, { owner: 'party' })

/** Returns 2 for an invoice from a supplier. Any other value means an invoice to a customer, 1. */
export const parseInvoiceType = ({ invoice_type }: { invoice_type?: unknown }) =>
  Number(invoice_type) === invoiceTypes.input ? invoiceTypes.input : invoiceTypes.output
/** Returns the entry of `invoiceSides` for an invoice or a request. */
export const getInvoiceSide = (invoice: { invoice_type?: unknown }): InvoiceSide =>
  invoiceSides[parseInvoiceType(invoice)]

type Bill = StoredRecord<any> & { payee_id: number }
/**
 * Returns the record for which an invoice is entered: a bill, a debt or a contract. Refuses if there is no such record.
 * - `kindCode`: 1 income bill, 2 receivable, 3 expense bill, 4 payable, 5 contract.
 *
 * The result contains:
 * - `bill`: the record. It has this name for debts and contracts too.
 * - `kind`: the kind of the record.
 * - `side`: 'income' for an invoice to a customer, 'expenditure' for an invoice from a supplier.
 * - `invoice_type`: 1 for an invoice to a customer, 2 for an invoice from a supplier.
 */
export function requireBillToInvoice(book: Book, id: string | undefined, kindCode: string | undefined) {
  for (const invoice_type of [invoiceTypes.output, invoiceTypes.input] as const) {
    const { name: side, billCodes } = invoiceSides[invoice_type]
    for (const [kindName, code] of Object.entries(billCodes)) {
      const kind = kinds.get(kindName)!
      // Contracts of both sides have the same code.
      const bill = code === Number(kindCode) ? book.find(kind, id) : undefined
      if (bill) return { kind, bill: bill as Bill, side, invoice_type }
    }
  }
  return refuse('数据不存在或已被删除')
}

/** Flows of the ledgers for amounts that are still to be invoiced. */
export const invoiceFlows = { issued: 1, offset: 2 }

const shape = {
  invoice_type: int,
  status: int,
  payee_id: idOf('counterparty'),
  payee_name: text,
  amount: money,
  category_id: idOf('category.invoicetype'),
  category_name: text,
  date,
  invoice_title: text,
  tax_number: text,
  invoice_no: text,
  remark: text,
  /** Amount that it covers of each bill. */
  bill_list: rows({ id: idOf(Object.keys(billCodesByKind), { isWeak: true }), money }),
  attach_list: attachments,
  answers: customFieldValues,
}
export type Invoice = StoredRecord<typeof shape>

export const invoice = defineKind('invoice', shape, {
  title: '发票',
  dataset: 'invoice',
  module: 'invoice_list',
  hasPeriodLocks: false,
  type: 'invoice_type',
  required: { payee_id: '请选择来往单位', date: '发票日期不能为空' },
  searchFields: ['invoice_title', 'invoice_no', 'payee_name', 'category_name', 'tax_number', 'remark'],
  effects(invoice): Effect[] {
    const { status, payee_id: party, amount, bill_list } = invoice
    const { uninvoicedLedger, preInvoiceLedger } = getInvoiceSide(invoice)
    if (status === invoiceStatuses.preInvoice) return [{ ledger: preInvoiceLedger, party, amount }]
    const flow = status === invoiceStatuses.offset ? invoiceFlows.offset : invoiceFlows.issued
    return bill_list.map(({ id: billId, money: coveredAmount }) => ({
      ledger: uninvoicedLedger,
      item: billId,
      party,
      amount: -coveredAmount,
      flow,
    }))
  },
})
