/** Loans to employees, or petty cash (`loan_type`, `come_loan_type` and `fund_type`). */
export const loanTypes = { loan: 1, pettyCash: 2 } as const
export type LoanType = (typeof loanTypes)[keyof typeof loanTypes]

/** Type of a record of loans or petty cash (`category_id`). It isn't the id of a category. */
export const loanCategoryIds = {
  loan: 1,
  repayment: 2,
  pettyCashTaken: 3,
  pettyCashSpent: 4,
  pettyCashReturned: 5,
} as const

/** Direction of the money in the form for loans and petty cash (`op_type`): to the employee, or back. */
export const loanDirections = { payout: 1, repayment: 2 } as const
export type LoanDirectionCode = (typeof loanDirections)[keyof typeof loanDirections]

/** Progress of an approved fund request (`receive_status`), until the employee has confirmed that the money has arrived. */
export const transferStatuses = { toTransfer: 1, toConfirm: 2, confirmed: 3 } as const
