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
  defineLedger,
  money,
  refuse,
  rows,
  text,
} from '../../core'
import { type InvoicedSide, invoiceLedgers } from '../money/invoicing'

// Invoices to customers and from suppliers: each takes from what its bills have yet to be invoiced. One that came before
// its bills takes nothing until it is written off against them.

/** Invoices to customers (1), and from suppliers (2), each with the kinds that they are for and the codes of these. */
export const invoiceSides = {
  1: {
    name: 'income',
    ...invoiceLedgers.income,
    early: 'income_invoice.early',
    bills: { income: 1, receivable: 2, salesContract: 5 },
  },
  2: {
    name: 'expenditure',
    ...invoiceLedgers.expenditure,
    early: 'expenditure_invoice.early',
    bills: { expenditure: 3, payable: 4, purchaseContract: 5 },
  },
} as const satisfies Record<number, { name: InvoicedSide; [more: string]: unknown }>
export type InvoiceSide = (typeof invoiceSides)[keyof typeof invoiceSides]
export const billCodes: Record<string, number> = { ...invoiceSides[1].bills, ...invoiceSides[2].bills }

/** Party is the counterparty: what was invoiced before there were bills for it. */
for (const { early } of Object.values(invoiceSides)) defineLedger(early, undefined, { owner: 'party' })

export const typeOfInvoice = ({ invoice_type }: { invoice_type?: unknown }) =>
  Number(invoice_type) === 2 ? 2 : 1
export const sideOfInvoice = (invoice: { invoice_type?: unknown }): InvoiceSide =>
  invoiceSides[typeOfInvoice(invoice)]

type Bill = StoredRecord<any> & { payee_id: number }
/** The record of a bill that a request names by its id and the code of its kind. */
export function billOf(book: Book, id: string | undefined, code: string | undefined) {
  for (const invoice_type of [1, 2] as const) {
    const { name: side, bills } = invoiceSides[invoice_type]
    for (const [name, each] of Object.entries(bills)) {
      const kind = kinds.get(name)!
      const bill = each === Number(code) ? book.find(kind, id) : undefined
      if (bill) return { kind, bill: bill as Bill, side, invoice_type }
    }
  }
  return refuse('数据不存在或已被删除')
}

/** Issued for bills, or before them; or no more than an offset of a bill below 0 against others. */
export const invoiceStates = { issued: 1, early: 2, offset: 3 }

/** How the ledgers of bills tell invoices from offsets. */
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
  /** What it takes of each bill. */
  bill_list: rows({ id: idOf(Object.keys(billCodes), { isWeak: true }), money }),
  attach_list: attachments,
  answers: customFieldValues,
}
export type Invoice = StoredRecord<typeof shape>

export const invoice = defineKind('invoice', shape, {
  title: '发票',
  dataset: 'invoice',
  module: 'invoice_list',
  type: 'invoice_type',
  required: { payee_id: '请选择来往单位', date: '发票日期不能为空' },
  searchFields: ['invoice_title', 'invoice_no', 'payee_name', 'category_name', 'tax_number', 'remark'],
  effects(invoice): Effect[] {
    const { status, payee_id: party, amount, bill_list } = invoice
    const { awaits, early } = sideOfInvoice(invoice)
    if (status === invoiceStates.early) return [{ ledger: early, party, amount }]
    const flow = status === invoiceStates.offset ? invoiceFlows.offset : invoiceFlows.issued
    return bill_list.map(({ id: item, money }) => ({ ledger: awaits, item, party, amount: -money, flow }))
  },
})
