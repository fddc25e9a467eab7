import { computed, ref } from 'vue'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { warehouseStatuses } from '@/shared/stock'
import { filterMenu } from './filterMenu'

/**
 * Returns a filter menu of the active warehouses (`warehouse_id`) as a computed ref. `title` is shown while no warehouse is
 * selected.
 */
export function useWarehouseMenu(title = '全部仓库') {
  const warehouses = ref<{ id: number; warehouse_name: string }[]>([])
  void callService(
    StockServiceUrl,
    'GetWarehouseList',
    { status: warehouseStatuses.inUse },
    { failed: 'silent' },
  ).then((reply) => {
    warehouses.value = reply?.WarehouseList || []
  })
  return computed(() =>
    filterMenu(
      title,
      'warehouse_id',
      [-1, '全部仓库'],
      ...warehouses.value.map(({ id, warehouse_name }): [number, string] => [id, warehouse_name]),
    ),
  )
}
