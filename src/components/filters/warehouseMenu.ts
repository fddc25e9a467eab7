import { computed, ref } from 'vue'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { menu } from './menu'

/** A menu of the warehouses in use. */
export function warehouseMenu(title = '全部仓库') {
  const warehouses = ref<{ id: number; warehouse_name: string }[]>([])
  void callService(StockServiceUrl, 'GetWarehouseList', { status: 1 }, { failed: 'silent' }).then((reply) => {
    warehouses.value = reply?.WarehouseList || []
  })
  return computed(() =>
    menu(
      title,
      'warehouse_id',
      [-1, '全部仓库'],
      ...warehouses.value.map(({ id, warehouse_name }): [number, string] => [id, warehouse_name]),
    ),
  )
}
