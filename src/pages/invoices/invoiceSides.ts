import type { Flag } from '@/shared/flagNames'
import type { RowOf } from '@/common/replies'
import type { ContractInvoiceServiceUrl } from '@/shared/services'

// Invoices go to customers (1) or come from suppliers (2). This is all that differs on the phone.

const sides = {
  1: {
    type: 1,
    word: '销项',
    /** Whom its title names. */
    titled: '发票抬头',
    /** Under which the picker of counterparties knows what awaits an invoice. */
    add_type: 'income_invoice',
    amount: '收入金额',
    owed: '应收余额',
    /** Raised when a bill was changed that may await one. */
    bills: ['sync_income_bill', 'sync_receivable', 'update_agreement_list'],
  },
  2: {
    type: 2,
    word: '进项',
    titled: '销方公司',
    add_type: 'expenditure_invoice',
    amount: '支出金额',
    owed: '应付余额',
    bills: ['sync_spend_bill', 'sync_pay', 'update_agreement_list'],
  },
} as const satisfies Record<number, { bills: readonly Flag[]; [more: string]: unknown }>

export const sideOf = ({ invoice_type }: { invoice_type?: unknown }) =>
  sides[Number(invoice_type) === 2 ? 2 : 1]

/** Raised by whatever changes an invoice. */
export const invoiceFlags: Flag[] = ['sync_invoice_list', 'sync_invoice_customer_list']

/** An invoice as lists tell of it. */
export type Invoice = RowOf<typeof ContractInvoiceServiceUrl, 'GetInvoiceList', 'InvoiceList'>

/** The status of an invoice that was entered before its bills. */
export const earlier = 2
