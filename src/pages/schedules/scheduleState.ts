import { formatMoney } from '@/common/numbers'
import type { Reply } from '@/common/serviceClient'

/** Returns the CSS class for a status text: 'waits', 'done' or 'failed'. */
export const stateClass = (status_cn: string) =>
  status_cn === '待执行' ? 'waits' : status_cn.startsWith('已') ? 'done' : 'failed'

/**
 * Returns the totals above a list of recurring bills or debts, for `<Figures>`. `reply` is the `firstReply` of the list.
 * Until it has arrived, the values are undefined.
 */
export const scheduleFigures = (reply?: Reply): [value: unknown, label: string][] => [
  [reply && formatMoney(reply.total_amount), '总金额'],
  [reply && formatMoney(reply.amount_balance), '待记总金额'],
  [reply?.total_times, '总期数'],
  [reply?.times_balance, '待记期数'],
]
