import { computed, ref } from 'vue'
import { useRecord } from '@/components/record/useRecord'
import type { SaveOptions } from '@/components/save/useSave'
import { usePage } from '@/shell/pages'
import { type ProfitConfig, getQueriedDeal, canEditProfit } from './profitConfigs'

type Line = Record<string, any>

/**
 * Loads the lines of the order or contract in the page's query, to edit their costs or commissions. Returns:
 * - `lines`: a ref with the lines.
 * - `record`: the loading state for `<RecordGate>`.
 * - `canEdit`: whether the user may edit the lines.
 * - `saveOptions`: the options with which `useSave` saves all lines.
 * - `idFields`: the id of the order or contract as a request field, such as `{ salesId: '7' }`.
 * - `hasDeal`: false if the page's query contains no id.
 */
export function useDealLines(config: ProfitConfig) {
  const { deal, idFields, hasDeal } = getQueriedDeal(config, usePage().query)
  const lines = ref<Line[]>([])
  const record = useRecord({
    service: config.service,
    action: config.lines.get,
    info: config.lines.info,
    exists: hasDeal,
    fields: () => idFields,
    onLoaded({ product_list }: Record<string, any>) {
      lines.value = product_list.map((line: Line) => ({ ...line, quantity: Number(line.quantity) }))
    },
  })
  const saveOptions: SaveOptions = {
    service: config.service,
    action: config.lines.save,
    fields: () => ({ ...deal, product_data: JSON.stringify(lines.value) }),
    successMessage: '成功',
  }
  const canEdit = computed(() => canEditProfit(record.info))
  return { idFields, hasDeal, lines, record, saveOptions, canEdit }
}
