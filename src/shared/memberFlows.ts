import type { Flag } from './flagNames'

// What moves the balance of a member, and its points: the codes that their ledgers go by, and what people call them.

export const balanceFlows = { recharged: 1, spent: 2, raised: 3, lowered: 4 } as const
export const balanceFlowNames: Record<number, string> = {
  1: '余额充值',
  2: '余额消费',
  3: '增加余额',
  4: '减少余额',
}

/** Earned by a recharge, by what the balance has paid, or by cash; then changed by hand, or spent. */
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

/** Raised by whatever changes what a member holds. */
export const memberFlags: Flag[] = [
  'sync_member_info',
  'sync_balancelist',
  'sync_recharge_list',
  'sync_creditlist',
]
/** What ledgers of members read: bills and orders may have brought their entries, and take them along. */
export const ledgerFlags: Flag[] = [...memberFlags, 'sync_income_bill', 'update_purchase_list']
