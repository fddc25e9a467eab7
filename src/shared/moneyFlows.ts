/** Codes of the flows through a payment account (`flow_type`, and `flow` in the ledger 'account'). */
export const accountFlows = {
  income: 1,
  expense: 2,
  advanceReceived: 3,
  advancePaid: 4,
  investment: 5,
  dividend: 6,
  loan: 7,
  pettyCash: 8,
  transferIn: 9,
  transferOut: 10,
  openingBalance: 11,
} as const

/**
 * The kinds of flow through a payment account, by their code. `kind` is the kind of record, `out` whether money leaves the
 * account.
 */
export const moneyFlows = {
  [accountFlows.income]: { name: '收入', kind: 'income', out: false },
  [accountFlows.expense]: { name: '支出', kind: 'expenditure', out: true },
  [accountFlows.advanceReceived]: { name: '预收款', kind: 'prereceivable', out: false },
  [accountFlows.advancePaid]: { name: '预付款', kind: 'prepayable', out: true },
  [accountFlows.investment]: { name: '股东投资', kind: 'investment', out: false },
  [accountFlows.dividend]: { name: '股东分红', kind: 'dividend', out: true },
  [accountFlows.loan]: { name: '借款', kind: 'loan', out: true },
  [accountFlows.pettyCash]: { name: '备用金', kind: 'pettyCash', out: true },
  [accountFlows.transferIn]: { name: '转入', kind: 'transfer', out: false },
  [accountFlows.transferOut]: { name: '转出', kind: 'transfer', out: true },
  [accountFlows.openingBalance]: { name: '初始余额', kind: undefined, out: false },
} as const
