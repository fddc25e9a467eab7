/** What reports of profit are asked to count: all that there is. */
export const counted = {
  incometype_ids: -1,
  expendituretype_ids: -1,
  receivabletype_ids: -1,
  payabletype_ids: -1,
  reimbursement_ids: -1,
  payroll: 1,
  commission: 1,
  inbound: 1,
  outbound: 1,
  piecework: 1,
  timework: 1,
}
