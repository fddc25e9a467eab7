import { FinanceServiceUrl } from '@/shared/services'
import type { ListRecord } from '../listItems/listItem'
import { type ListOptions, usePagedList } from '../pagedList/usePagedList'
import type { BillSide } from './billSides'

/**
 * Returns a paged list of income or expense bills. It reloads when such a bill was changed. `options` are those of
 * `usePagedList`.
 */
export const useBillList = (
  { listAction: list, listField: rows, flag }: BillSide,
  options: Partial<ListOptions<ListRecord>>,
) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: list,
    rows,
    flags: flag,
    reloadOnPullDown: true,
    ...options,
  })
