import { type FlowRow, moneyFlags } from '@/common/flowKinds'
import type { Fields } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { usePage } from '@/shell/pages'

/** A row of the list: one change of an account's balance. */
export interface BalanceChange extends FlowRow {
  flow_type_cn: string
  op_type_cn: string
  amount: number | string
  charge_amount: number | string
  /** The account's balance after the change. */
  balance: number | string
  /** The balance of all accounts together. */
  total_balance: number | string
  paytype_name: string
  add_time: string
}

/**
 * Loads the list of balance changes of the account in the page's query (`paytype_id`), or of all accounts without it.
 * `fields` are further request fields; `options` are those of `usePagedList`.
 */
export function useBalanceChanges(fields: () => Fields, options: Partial<ListOptions<BalanceChange>>) {
  const { paytype_id } = usePage().query
  return usePagedList({
    service: FinanceServiceUrl,
    action: 'GetPayTypeBalanceChange',
    rows: 'ChangeList',
    fields: () => ({ ...(Number(paytype_id) > 0 && { paytype_id }), ...fields() }),
    flags: moneyFlags,
    refused: { state: 'keep' },
    ...options,
  })
}
