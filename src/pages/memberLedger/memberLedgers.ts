import { balanceFlowNames, balanceFlows, creditFlowNames, creditFlows } from '@/shared/memberFlows'
import type { PageName } from '@/shell/pages'

// Members hold money and points. Both are kept alike: this is what differs.

const balance = {
  kind: 'memberBalance',
  what: '余额',
  flows: balanceFlowNames,
  list: { action: 'GetAccountList', rows: 'AccountList' },
  totals: [
    ['total_balance', '剩余余额'],
    ['recharge_amount', '充值总额'],
    ['consume_amount', '消费总额'],
  ],
  read: { action: 'GetAccountInfo', info: 'AccountInfo' },
  id: 'accountId',
  remove: 'DeleteAccount',
  /** A change by hand: up and down. */
  change: {
    page: 'memberChangeBalance' satisfies PageName,
    action: 'SaveAccount',
    field: 'amount',
    flow_types: [balanceFlows.raised, balanceFlows.lowered],
    none: '请输入余额',
    done: '操作余额成功',
  },
} as const

const credit = {
  kind: 'memberCredit',
  what: '积分',
  flows: creditFlowNames,
  list: { action: 'GetIntegralList', rows: 'IntegralList' },
  totals: [
    ['total_balance', '剩余积分'],
    ['recharge_integral', '充值总额'],
    ['consume_integral', '消费总额'],
  ],
  read: { action: 'GetIntegralInfo', info: 'IntegralInfo' },
  id: 'integralId',
  remove: 'DeleteIntegral',
  change: {
    page: 'memberChangeCredit' satisfies PageName,
    action: 'SaveIntegral',
    field: 'integral',
    flow_types: [creditFlows.raised, creditFlows.lowered],
    none: '请输入积分数',
    done: '操作积分成功',
  },
} as const

export const memberLedgers = { balance, credit }
export type MemberLedger = (typeof memberLedgers)[keyof typeof memberLedgers]

/** What a ledger's entries come to, as figures above their list. */
export const figuresOf = (
  totals: readonly (readonly [string, string])[],
  reply?: object,
): [unknown, string][] =>
  totals.map(([field, label]) => [(reply as Record<string, unknown>)?.[field] ?? 0, label])
