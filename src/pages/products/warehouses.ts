import { StockServiceUrl } from '@/shared/services'
import { usePagedList } from '@/components/pagedList/usePagedList'

export interface Warehouse {
  id: number
  warehouse_name: string
  /** 1 in use, 2 stopped. */
  status: number | string
  sort_id: number | string
  revision?: number
}

/** Every warehouse of the book, also those that are no longer offered; asked for anew whenever the page shows. */
export const useWarehouses = () =>
  usePagedList({
    service: StockServiceUrl,
    action: 'GetWarehouseList',
    rows: 'WarehouseList',
    size: Infinity,
    everyShow: true,
    refused: { state: 'keep' },
    failed: 'silent',
  })
