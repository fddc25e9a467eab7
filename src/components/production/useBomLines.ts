import { computed, reactive, ref } from 'vue'
import { roundTo6Digits } from '@/common/numbers'
import { callService } from '@/common/serviceClient'
import { ProductionServiceUrl } from '@/shared/services'
import { waitWithOverlay } from '@/shell/messages'
import { onShow } from '@/shell/pages'
import { toPlannedLine } from '../lines/plannedLines'
import { toProcedureLine } from './procedures'
import type { PlanLines, PlanForm } from './taskPlan'

type Part = 'material' | 'process'

/**
 * Fills a plan with the materials and procedures of its product. When the user picks another product or unit, the old lines
 * are removed and the new ones loaded. If that fails, `hasFailed` is true; it is tried again when the form is shown again,
 * or by `load`. Call `markLoaded` with a stored plan, which has its own lines.
 */
export function useBomLines(form: PlanForm, lines: Pick<PlanLines, Part>) {
  /** The lists that still have to be loaded. */
  const missingParts = ref<Part[]>([])
  const pendingLoads = ref(0)
  const hasFailed = computed(() => missingParts.value.length > 0 && !pendingLoads.value)
  const productKey = ({ product_id, unit }: Pick<PlanForm, 'product_id' | 'unit'>) => `${product_id} ${unit}`
  /** Product and unit for which the lines were loaded or are loading. */
  let loadedKey = productKey(form)
  const isLoaded = computed(() => Number(form.product_id) > 0 && !missingParts.value.length)
  /**
   * Quantity of the product for which the plan was stored, or its materials calculated. 0 if they weren't. A later change of
   * the quantity in the form doesn't change the materials.
   */
  const productQuantity = ref(0)

  function markLoaded(saved: PlanForm) {
    loadedKey = productKey(saved)
    productQuantity.value = Number(saved.quantity)
    missingParts.value = []
  }

  // Materials and wages are for one unit, so the service needs to know which one.
  const requestFields = () => ({
    pageSize: 1000,
    pageIndex: 1,
    bom_product_id: form.product_id,
    unit: form.unit,
  })
  /** Each loads a list, and returns a function that puts it into the plan, or undefined if the request has failed. */
  const loaders: Record<Part, () => Promise<(() => void) | undefined>> = {
    async material() {
      const reply = await waitWithOverlay(
        callService(ProductionServiceUrl, 'get_bom_material_list', requestFields()),
      )
      if (!reply) return undefined
      const quantity = Number(form.quantity) > 0 ? Number(form.quantity) : 1
      const rows = reply.MaterialList.map((material: any) => ({
        ...toPlannedLine(
          material,
          quantity === 1 ? material.quantity : roundTo6Digits(material.quantity * quantity),
        ),
        remark: material.remark,
      }))
      return () => {
        lines.material.set(rows)
        productQuantity.value = rows.length ? quantity : 0
      }
    },
    async process() {
      const reply = await waitWithOverlay(
        callService(ProductionServiceUrl, 'select_process', requestFields()),
      )
      if (!reply) return undefined
      const rows = reply.ProcessList.map((procedure: any) =>
        toProcedureLine(procedure, { process_id: procedure.id }),
      )
      return () => lines.process.set(rows)
    },
  }

  async function load() {
    const requestedKey = loadedKey
    pendingLoads.value++
    await Promise.all(
      missingParts.value.map(async (part) => {
        const fillIn = await loaders[part]()
        const isStillNeeded = loadedKey === requestedKey && missingParts.value.includes(part)
        if (!fillIn || !isStillNeeded) return
        fillIn()
        missingParts.value = missingParts.value.filter((other) => other !== part)
      }),
    )
    pendingLoads.value--
  }

  onShow(() => {
    if (productKey(form) !== loadedKey) {
      loadedKey = productKey(form)
      lines.material.set([])
      lines.process.set([])
      missingParts.value = ['material', 'process']
    }
    if (missingParts.value.length) void load()
  })
  return reactive({ hasFailed, isLoaded, load, markLoaded, productQuantity })
}
