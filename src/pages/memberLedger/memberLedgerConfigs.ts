import { balanceFlowNames, balanceFlows, creditFlowNames, creditFlows } from '@/shared/memberFlows'
import type { PageName } from '@/shell/pages'

// Labels, fields and service actions that differ between the balance and the points of members. Their pages share
// components.

const balance = {
  kind: 'memberBalance',
  label: '余额',
  flows: balanceFlowNames,
  list: { action: 'GetAccountList', rows: 'AccountList' },
  totals: [
    ['total_balance', '剩余余额'],
    ['recharge_amount', '充值总额'],
    ['consume_amount', '消费总额'],
  ],
  detail: { action: 'GetAccountInfo', info: 'AccountInfo' },
  idField: 'accountId',
  deleteAction: 'DeleteAccount',
  /** The form for manual changes, with the flows of an increase and a decrease. */
  change: {
    page: 'memberChangeBalance' satisfies PageName,
    action: 'SaveAccount',
    field: 'amount',
    flow_types: [balanceFlows.raised, balanceFlows.lowered],
    emptyMessage: '请输入余额',
    successMessage: '操作余额成功',
  },
} as const

const credit = {
  kind: 'memberCredit',
  label: '积分',
  flows: creditFlowNames,
  list: { action: 'GetIntegralList', rows: 'IntegralList' },
  totals: [
    ['total_balance', '剩余积分'],
    ['recharge_integral', '充值总额'],
    ['consume_integral', '消费总额'],
  ],
  detail: { action: 'GetIntegralInfo', info: 'IntegralInfo' },
  idField: 'integralId',
  deleteAction: 'DeleteIntegral',
  change: {
    page: 'memberChangeCredit' satisfies PageName,
    action: 'SaveIntegral',
    field: 'integral',
    flow_types: [creditFlows.raised, creditFlows.lowered],
    emptyMessage: '请输入积分数',
    successMessage: '操作积分成功',
  },
} as const

export const memberLedgerConfigs = { balance, credit }
export type MemberLedgerConfig = (typeof memberLedgerConfigs)[keyof typeof memberLedgerConfigs]

/**
 * Converts totals of a reply to the `figures` of `<Figures>`. `totals` are the reply's fields with their labels. Missing
 * fields show as 0.
 */
export const toFigures = (
  totals: readonly (readonly [string, string])[],
  reply?: object,
): [unknown, string][] =>
  totals.map(([field, label]) => [(reply as Record<string, unknown>)?.[field] ?? 0, label])
