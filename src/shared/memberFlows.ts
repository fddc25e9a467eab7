import type { Flag } from './flagNames'

// Codes and names of the entries in the ledgers of members: their balance, and their points (credit).

export const balanceFlows = { recharged: 1, spent: 2, raised: 3, lowered: 4 } as const
export const balanceFlowNames: Record<number, string> = {
  1: '余额充值',
  2: '余额消费',
  3: '增加余额',
  4: '减少余额',
}

/** Points earned by a recharge, by a payment from the balance or by a cash payment; points changed by hand; points spent. */
export const creditFlows = {
  byRecharge: 1,
  byBalance: 2,
  byCash: 4,
  raised: 5,
  lowered: 6,
  spent: 7,
} as const
export const creditFlowNames: Record<number, string> = {
  1: '充值赠送',
  2: '余额消费',
  3: '充值积分',
  4: '现金消费',
  5: '增加积分',
  6: '减少积分',
  7: '积分消费',
}

/** Reload flags to raise after a change of a member's balance or points. */
export const memberFlags: Flag[] = [
  'sync_member_info',
  'sync_balancelist',
  'sync_recharge_list',
  'sync_creditlist',
]
/** Reload flags that ledgers of members read. They include those of bills and orders, which can add and remove entries. */
export const memberLedgerFlags: Flag[] = [...memberFlags, 'sync_income_bill', 'update_purchase_list']
