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
 * Loads the balance changes of a payment account page by page, for `<PagedList>`. The account is `paytype_id` in the page's
 * query; without it, the changes of all accounts are loaded. `fields` returns additional request fields.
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
