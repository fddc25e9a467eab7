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

/** Loads all warehouses of the book as a list, each time the page is shown. Includes stopped warehouses. */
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
