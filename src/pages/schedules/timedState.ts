import { formatMoney } from '@/common/numbers'
import type { Reply } from '@/common/serviceClient'

/** The look of a state, which the service says in words: what waits, what is done, and what went wrong. */
export const lookOf = (status_cn: string) =>
  status_cn === '待执行' ? 'waits' : status_cn.startsWith('已') ? 'done' : 'failed'

/** What instalments come to, and how much of that is still to be booked. */
export const figuresOf = (reply?: Reply): [value: unknown, label: string][] => [
  [reply && formatMoney(reply.total_amount), '总金额'],
  [reply && formatMoney(reply.amount_balance), '待记总金额'],
  [reply?.total_times, '总期数'],
  [reply?.times_balance, '待记期数'],
]
