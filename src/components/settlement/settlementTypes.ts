/** What the pages that select open bills are for (`comeType`). */
export const settlementTypes = { receive: 1, pay: 2, writeOffReceivable: 3, writeOffPayable: 4 } as const
export type SettlementType = (typeof settlementTypes)[keyof typeof settlementTypes]

/** What a page with open bills does with the selected ones (`nextType`). */
export const nextTypes = {
  /** Returns them to the form, which is below the picker of counterparties. */
  returnTwoPages: 0,
  openForm: 1,
  /** Returns them to the form, which is directly below. */
  returnOnePage: 2,
  /** Returns bills to invoice, also over two pages. */
  returnInvoiceBills: 3,
  /** Settles them at once with an existing bill. */
  settleNow: 10,
} as const
