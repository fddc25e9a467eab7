import { code, kind, money, text, type Stored } from '../books'

/** What moved money through an account, as the account's flow and ledger name it. */
export const flows = {
  1: '收入',
  2: '支出',
  3: '预收款',
  4: '预付款',
  5: '股东投资',
  6: '股东分红',
  7: '借款',
  8: '备用金',
  9: '转入',
  10: '转出',
  11: '初始余额',
} as const

/** A payment account. Its balance is the ledger 'account' under its id. */
export const account = kind(
  'account',
  {
    paytype_name: text,
    initial_balance: money,
    sort_id: code,
    is_default: code,
    remark: text,
  },
  {
    module: 'payment_account',
    search: ['paytype_name'],
    effects: ({ id, initial_balance }) => [
      { ledger: 'account', item: id, amount: initial_balance, flow: 11 },
    ],
  },
)
export type Account = Stored<(typeof account)['shape']>
