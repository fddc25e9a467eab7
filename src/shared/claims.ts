/** Progress of an expense claim until it is paid (`status`). Requests can also filter by `approvedUnpaid`. */
export const claimStatuses = {
  toPay: 0,
  paymentInApproval: 1,
  rejected: 2,
  paid: 3,
  approvedUnpaid: 10,
} as const
