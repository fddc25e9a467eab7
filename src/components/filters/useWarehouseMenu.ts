import { computed, ref } from 'vue'
import { fetchWarehouseOptions } from '../rows/fetchWarehouseOptions'
import type { Option } from '../rows/useCategoryOptions'
import type { FilterMenu } from './filterBar.vue'

/**
 * Returns a filter menu of the active warehouses (`warehouse_id`) as a computed ref. `title` is shown while no warehouse is
 * selected.
 */
export function useWarehouseMenu(title = '全部仓库') {
  const warehouses = ref<Option[]>([])
  void fetchWarehouseOptions().then((options) => (warehouses.value = options ?? []))
  return computed((): FilterMenu => ({
    title,
    groups: [{ key: 'warehouse_id', options: [{ value: -1, label: '全部仓库' }, ...warehouses.value] }],
  }))
}
