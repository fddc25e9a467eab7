/** Type of an invoice (`invoice_type`): to a customer (output), or from a supplier (input). */
export const invoiceTypes = { output: 1, input: 2 } as const
export type InvoiceType = (typeof invoiceTypes)[keyof typeof invoiceTypes]

/** Whether an invoice covers bills, was issued before them, or offsets a negative bill against others (`status`). */
export const invoiceStatuses = { issued: 1, preInvoice: 2, offset: 3 } as const
