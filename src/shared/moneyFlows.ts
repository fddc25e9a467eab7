/**
 * The kinds of flow through a payment account, by their code. `kind` is the kind of record, `out` whether money leaves the
 * account.
 */
export const moneyFlows = {
  1: { name: '收入', kind: 'income', out: false },
  2: { name: '支出', kind: 'expenditure', out: true },
  3: { name: '预收款', kind: 'prereceivable', out: false },
  4: { name: '预付款', kind: 'prepayable', out: true },
  5: { name: '股东投资', kind: 'investment', out: false },
  6: { name: '股东分红', kind: 'dividend', out: true },
  7: { name: '借款', kind: 'loan', out: true },
  8: { name: '备用金', kind: 'pettyCash', out: true },
  9: { name: '转入', kind: 'transfer', out: false },
  10: { name: '转出', kind: 'transfer', out: true },
  11: { name: '初始余额', kind: undefined, out: false },
} as const
