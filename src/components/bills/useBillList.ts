import { FinanceServiceUrl } from '@/shared/services'
import type { ListRecord } from '../listItems/listItem'
import { type ListOptions, usePagedList } from '../pagedList/usePagedList'
import type { BillSide } from './billSides'

export const useBillList = ({ list, rows, flag }: BillSide, options: Partial<ListOptions<ListRecord>>) =>
  usePagedList({
    service: FinanceServiceUrl,
    action: list,
    rows,
    flags: flag,
    pullDown: true,
    ...options,
  })
