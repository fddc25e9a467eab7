import { computed, reactive, ref } from 'vue'
import { numFilterSix } from '@/common/numbers'
import { callService } from '@/common/serviceClient'
import { ProductionServiceUrl } from '@/shared/services'
import { waitWithOverlay } from '@/shell/messages'
import { onShow } from '@/shell/pages'
import { plannedLine } from '../lines/plannedLines'
import { procedureLine } from './procedures'
import type { PlanLines, TaskHead } from './taskPlan'

type Part = 'material' | 'process'

/**
 * Fills a plan with what its product is made of, and by which procedures, whenever another product was picked, or another
 * unit of it: what was there of the former one goes, also when nobody can tell what the new one needs. Then it has
 * `failed`: a return to the form asks again, and so does `load`.
 */
export function useBomLines(form: TaskHead, lines: Pick<PlanLines, Part>) {
  /** What is still to be filled in. */
  const lacking = ref<Part[]>([])
  const asking = ref(0)
  const failed = computed(() => lacking.value.length > 0 && !asking.value)
  const picked = ({ product_id, unit }: Pick<TaskHead, 'product_id' | 'unit'>) => `${product_id} ${unit}`
  /** The product and unit whose lines the plan has, or waits for. */
  let followed = picked(form)
  /** How many of the product the materials are for: another quantity typed later leaves them as they are. */
  const reckoned = ref(0)

  /** The plan has lines of its own for its product. */
  function settle(saved: TaskHead) {
    followed = picked(saved)
    reckoned.value = Number(saved.quantity)
    lacking.value = []
  }

  // What a product is made of, and what is paid for it, is for its smallest unit; the service tells it for a larger one.
  const asked = () => ({ pageSize: 1000, pageIndex: 1, bom_product_id: form.product_id, unit: form.unit })
  const loaders: Record<Part, () => Promise<(() => void) | undefined>> = {
    async material() {
      const reply = await waitWithOverlay(callService(ProductionServiceUrl, 'get_bom_material_list', asked()))
      if (!reply) return undefined
      const times = Number(form.quantity) > 0 ? Number(form.quantity) : 1
      const rows = reply.MaterialList.map((each: any) => ({
        ...plannedLine(each, times === 1 ? each.quantity : numFilterSix(each.quantity * times)),
        remark: each.remark,
      }))
      return () => {
        lines.material.set(rows)
        reckoned.value = times
      }
    },
    async process() {
      const reply = await waitWithOverlay(callService(ProductionServiceUrl, 'select_process', asked()))
      if (!reply) return undefined
      const rows = reply.ProcessList.map((each: any) => procedureLine(each, { process_id: each.id }))
      return () => lines.process.set(rows)
    },
  }

  async function load() {
    const wanted = followed
    asking.value++
    await Promise.all(
      lacking.value.map(async (part) => {
        const take = await loaders[part]()
        if (!take || followed !== wanted || !lacking.value.includes(part)) return
        take()
        lacking.value = lacking.value.filter((other) => other !== part)
      }),
    )
    asking.value--
  }

  onShow(() => {
    if (picked(form) !== followed) {
      followed = picked(form)
      lines.material.set([])
      lines.process.set([])
      lacking.value = ['material', 'process']
    }
    if (lacking.value.length) void load()
  })
  return reactive({ failed, load, settle, reckoned })
}
