import { computed, ref } from 'vue'
import { useRecord } from '@/components/record/useRecord'
import type { SaveOptions } from '@/components/save/useSave'
import { usePage } from '@/shell/pages'
import { type ProfitSide, dealIn, isChangeable } from './profitSides'

type Line = Record<string, any>

/**
 * The lines of an order or contract, of which pages change some fields: what goods have cost, and what they bring to staff.
 * All of them are saved, with whatever else they hold.
 */
export function useDealLines(side: ProfitSide) {
  const { deal, only, exists } = dealIn(side, usePage().query)
  const lines = ref<Line[]>([])
  const record = useRecord({
    service: side.service,
    action: side.lines.get,
    info: side.lines.info,
    exists,
    fields: () => only,
    loaded({ product_list }: Record<string, any>) {
      lines.value = product_list.map((line: Line) => ({ ...line, quantity: Number(line.quantity) }))
    },
  })
  const saved: SaveOptions = {
    service: side.service,
    action: side.lines.save,
    fields: () => ({ ...deal, product_data: JSON.stringify(lines.value) }),
    done: '成功',
  }
  const changeable = computed(() => isChangeable(record.info))
  return { deal, only, exists, lines, record, saved, changeable }
}
