/** What pays a bill instead of a payment account (`paytype_id`). */
export const pseudoAccountIds = { advanceReceived: -1, advancePaid: -2, pettyCash: -3 } as const

/** Whether a user raises or lowers a balance by hand (`op_type`, in page queries `type` and `change_type`). */
export const balanceChanges = { increase: 1, decrease: 2 } as const
export type BalanceChange = (typeof balanceChanges)[keyof typeof balanceChanges]
