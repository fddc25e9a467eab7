import { computed, reactive, ref } from 'vue'
import { numFilterSix, same } from '@/common/numbers'
import { ask } from '@/common/serviceClient'
import { ProductionServiceUrl } from '@/common/services'
import { onShow } from '@/shell/pages'
import { plannedLine } from '../lines/plannedLines'
import { procedureLine } from './procedures'
import type { PlanLines, TaskHead } from './taskPlan'

type Part = 'material' | 'process'

/** So many of a product, for people. */
export const amount = (quantity: number | string, unit: string) => `${Number(quantity)}${unit}`

/**
 * Fills a plan with what its product is made of, and by which procedures, whenever another product was picked: what was
 * there of the former one goes, also when nobody can tell what the new one needs. Then it has `failed`: a return to the
 * form asks again, and so does `load`.
 */
export function useBomLines(form: TaskHead, lines: Pick<PlanLines, Part>) {
  /** What is still to be filled in. */
  const lacking = ref<Part[]>([])
  const asking = ref(0)
  const failed = computed(() => lacking.value.length > 0 && !asking.value)
  /** The product whose lines the plan has, or waits for. */
  let followed: number | string = form.product_id
  /** What the materials are for, such as "10个": another quantity or unit asked for later leaves them as they are. */
  const reckoned = ref('')

  /** The plan has lines of its own for its product. */
  function settle({ product_id, quantity, unit }: Pick<TaskHead, 'product_id' | 'quantity' | 'unit'>) {
    followed = product_id
    reckoned.value = amount(quantity, unit)
    lacking.value = []
  }

  const asked = () => ({ pageSize: 1000, pageIndex: 1, bom_product_id: form.product_id })
  const loaders: Record<Part, () => Promise<(() => void) | undefined>> = {
    async material() {
      // A bill of materials is for the smallest unit; the service tells what a larger one needs.
      const { unit } = form
      const fields = { ...asked(), unit }
      const reply = await ask(ProductionServiceUrl, 'get_bom_material_list', fields, { overlay: true })
      if (!reply) return undefined
      const times = Number(form.quantity) > 0 ? Number(form.quantity) : 1
      const rows = reply.MaterialList.map((each: any) => ({
        ...plannedLine(each, times === 1 ? each.quantity : numFilterSix(each.quantity * times)),
        remark: each.remark,
      }))
      return () => {
        lines.material.set(rows)
        reckoned.value = amount(times, unit)
      }
    },
    async process() {
      const reply = await ask(ProductionServiceUrl, 'select_process', asked(), { overlay: true })
      if (!reply) return undefined
      const rows = reply.ProcessList.map((each: any) => procedureLine(each, { process_id: each.id }))
      return () => lines.process.set(rows)
    },
  }

  async function load() {
    const product_id = form.product_id
    asking.value++
    await Promise.all(
      lacking.value.map(async (part) => {
        const take = await loaders[part]()
        if (!take || !same(followed, product_id) || !lacking.value.includes(part)) return
        take()
        lacking.value = lacking.value.filter((other) => other !== part)
      }),
    )
    asking.value--
  }

  onShow(() => {
    if (!same(form.product_id, followed)) {
      followed = form.product_id
      lines.material.set([])
      lines.process.set([])
      lacking.value = ['material', 'process']
    }
    if (lacking.value.length) void load()
  })
  return reactive({ failed, load, settle, reckoned })
}
