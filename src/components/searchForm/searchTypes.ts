// What a search form searches for (`searchType` in its query).

/** Form for income or expense bills. */
export const billSearchTypes = { income: 1, expense: 2 } as const
export type BillSearchType = (typeof billSearchTypes)[keyof typeof billSearchTypes]

/** Form for sales, purchases and their returns. */
export const documentSearchTypes = { sale: 1, saleReturn: 2, purchase: 3, purchaseReturn: 4 } as const
export type DocumentSearchType = (typeof documentSearchTypes)[keyof typeof documentSearchTypes]

/** Form for all debts or all advances. */
export const balanceSearchTypes = { receivable: 1, payable: 2, advanceReceived: 3, advancePaid: 4 } as const
export type BalanceSearchType = (typeof balanceSearchTypes)[keyof typeof balanceSearchTypes]
