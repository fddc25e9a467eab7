import { StockServiceUrl } from '@/shared/services'
import { usePagedList } from '@/components/pagedList/usePagedList'

export interface Warehouse {
  id: number
  warehouse_name: string
  /** 1: in use. 2: stopped, so it isn't offered any more. */
  status: number | string
  sort_id: number | string
  revision?: number
}

/**
 * Returns a list for `<PagedList>` with all warehouses, including stopped ones. It is loaded again each time the page is
 * shown.
 */
export const useWarehouseList = () =>
  usePagedList({
    service: StockServiceUrl,
    action: 'GetWarehouseList',
    rows: 'WarehouseList',
    size: Infinity,
    reloadOnShow: true,
    refused: { state: 'keep' },
    failed: 'silent',
  })
