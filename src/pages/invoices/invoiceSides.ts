import type { Flag } from '@/shared/flagNames'
import type { RowOf } from '@/common/replies'
import type { ContractInvoiceServiceUrl } from '@/shared/services'
import { invoiceTypes } from '@/shared/invoices'

// What differs between the pages for invoices to customers and from suppliers.

const sides = {
  [invoiceTypes.output]: {
    type: invoiceTypes.output,
    word: '销项',
    /** Label of the invoice title. */
    titled: '发票抬头',
    /** Type for the page that picks the counterparty. */
    add_type: 'income_invoice',
    amount: '收入金额',
    owed: '应收余额',
    /** Reload flags for bills that may have to be invoiced. */
    bills: ['sync_income_bill', 'sync_receivable', 'update_agreement_list'],
  },
  [invoiceTypes.input]: {
    type: invoiceTypes.input,
    word: '进项',
    titled: '销方公司',
    add_type: 'expenditure_invoice',
    amount: '支出金额',
    owed: '应付余额',
    bills: ['sync_spend_bill', 'sync_pay', 'update_agreement_list'],
  },
} as const satisfies Record<number, { bills: readonly Flag[]; [more: string]: unknown }>

/** Returns the side for the `invoice_type` in a page's query. Any other value than that of suppliers means customers. */
export const parseInvoiceSide = ({ invoice_type }: { invoice_type?: unknown }) =>
  sides[Number(invoice_type) === invoiceTypes.input ? invoiceTypes.input : invoiceTypes.output]

/** Reload flags for a changed invoice. */
export const invoiceFlags: Flag[] = ['sync_invoice_list', 'sync_invoice_customer_list']

/** An invoice as lists return it. */
export type Invoice = RowOf<typeof ContractInvoiceServiceUrl, 'GetInvoiceList', 'InvoiceList'>
