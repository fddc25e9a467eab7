import { ref } from 'vue'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import type { Option } from '@/components/rows/useCategoryOptions'

/** A unit of measure. Products store its name, not its id. */
export interface Unit {
  id: number
  unit_name: string
  /** 1: quantities may have decimals. */
  allow_decimal: number | string
  sort_order: number | string
  remark: string
}

/** Loads the units of measure as `options` for a menu. `load()` loads them again. */
export function useUnitOptions() {
  const options = ref<Option[]>([])
  async function load() {
    const reply = await callService(StockServiceUrl, 'GetUnitList', {}, { failed: 'silent' })
    if (!reply) return
    options.value = ((reply.UnitList || []) as Unit[]).map(({ id, unit_name }) => ({
      value: id,
      label: unit_name,
    }))
  }
  void load()
  return { options, load }
}
