/** What a message is about, and what it opens (`type`). `general` opens nothing. */
export const messageTypes = {
  general: 1,
  waitingIncome: 2,
  waitingExpense: 3,
  decidedIncome: 4,
  decidedExpense: 5,
  feedback: 6,
  reminder: 7,
} as const
