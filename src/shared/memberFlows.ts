import type { Flag } from './flagNames'

// Codes and names of the entries in the ledgers of members: their balance, and their points (credit).

/** Changes of a member's balance (`flow_type`). */
export const balanceFlows = { recharged: 1, spent: 2, raised: 3, lowered: 4 } as const
export const balanceFlowNames: Record<number, string> = {
  [balanceFlows.recharged]: '余额充值',
  [balanceFlows.spent]: '余额消费',
  [balanceFlows.raised]: '增加余额',
  [balanceFlows.lowered]: '减少余额',
}

/** Changes of a member's points (`flow_type`). Members earn points by recharges and payments. */
export const creditFlows = {
  byRecharge: 1,
  byBalance: 2,
  /** The service creates no such entries. */
  recharged: 3,
  byCash: 4,
  raised: 5,
  lowered: 6,
  spent: 7,
} as const
export const creditFlowNames: Record<number, string> = {
  [creditFlows.byRecharge]: '充值赠送',
  [creditFlows.byBalance]: '余额消费',
  [creditFlows.recharged]: '充值积分',
  [creditFlows.byCash]: '现金消费',
  [creditFlows.raised]: '增加积分',
  [creditFlows.lowered]: '减少积分',
  [creditFlows.spent]: '积分消费',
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

/** What a list of a member's packages contains (`list_type`): the packages, or their lines with remaining uses. */
export const packageListTypes = { packages: 1, lines: 2 } as const
