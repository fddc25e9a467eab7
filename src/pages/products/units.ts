import { ref } from 'vue'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import type { Option } from '@/components/rows/useCategoryOptions'

/** A unit of measure. Products keep its name. */
export interface Unit {
  id: number
  unit_name: string
  /** 1: quantities may have decimals. */
  allow_decimal: number | string
  sort_order: number | string
  remark: string
}

/** The units to choose from: `const units = useUnits()`, `units.options`, `units.load()`. */
export function useUnits() {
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
