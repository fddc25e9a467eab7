import { StockServiceUrl } from '@/shared/services'
import { usePagedList } from '@/components/pagedList/usePagedList'

export interface Warehouse {
  id: number
  warehouse_name: string
  /** A code from `warehouseStatuses`. */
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
