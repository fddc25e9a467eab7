/** Receivables or payables (`cancellation_type`, `bad_type`, `debt_type`, `db_type` and `account_period_type`). */
export const debtSideCodes = { receivable: 1, payable: 2 } as const
export type DebtSideCode = (typeof debtSideCodes)[keyof typeof debtSideCodes]

/**
 * What a receivable or payable was made for (`relation_type`). `deal` means an order or a contract, and is only in replies:
 * if the field is above 0, the form doesn't let the user change the counterparty.
 */
export const debtRelationTypes = { none: 0, outsourcing: 4, deal: 5 } as const

/** Whether debts are due after some days or on a fixed day of the month (`…_account_period_rule` of counterparties). */
export const creditPeriodRules = { days: 1, fixedDay: 2 } as const

/** Whether a receivable or payable is settled (`status` in replies). */
export const debtStatuses = { open: 1, settled: 2 } as const

/** Approval of a bill that settles debts, in the list for all counterparties (`status` in replies). 0 for rejected bills. */
export const settlingBillStatuses = { pending: 1, approved: 2 } as const
