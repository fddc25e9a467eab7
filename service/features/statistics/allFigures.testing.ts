/** Request fields of the profit reports that include all figures and categories. */
export const allFigures = {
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
