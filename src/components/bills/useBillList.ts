import { FinanceServiceUrl } from '@/shared/services'
import type { ListRecord } from '../listItems/listItem'
import { type ListOptions, usePagedList } from '../pagedList/usePagedList'
import type { BillSide } from './billSides'

/**
 * Loads a list of income or expense bills page by page, for `<PagedList>`. The list reloads after such a bill has changed.
 * `options` are those of `usePagedList`, such as `fields` for the filters.
 */
export const useBillList = (
  { listAction, listField, flag }: BillSide,
  options: Partial<ListOptions<ListRecord>>,
) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: listAction,
    rows: listField,
    flags: flag,
    reloadOnPullDown: true,
    ...options,
  })
