/** What a bill was made for (`relation_type`). Then `relation_id` is the id of this record. */
export const billRelationTypes = {
  none: 0,
  /** Settles a receivable or payable. */
  debt: 1,
  /** Pays an expense claim. */
  expenseClaim: 2,
  /** Entered on the short form with four tabs, as income or expense. The service creates no such bills. */
  shortFormIncome: 3,
  shortFormExpense: 4,
  /** A member has paid for a purchase in cash. */
  memberPayment: 11,
  /** Cost of an outsourcing task. */
  outsourcing: 12,
  /** Top-up of a member card. That money hasn't paid for anything yet. */
  memberTopUp: 13,
} as const

/** Requests all bills that aren't approved, whether they await approval or were rejected (`status`). */
export const unapprovedBills = 12
