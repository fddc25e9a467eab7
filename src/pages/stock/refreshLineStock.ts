import { type ComeTypeCode, comeTypeOf } from '@/shared/comeTypes'
import { roundTo6Digits } from '@/common/numbers'
import { callService, silent } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { findUnitRatio, stockCountChanges } from '@/components/lines/mergeLines'
import type { FormLines } from '@/components/lines/useFormLines'

/**
 * Reloads the stock that the lines of a form show. Call it when the form's warehouse has changed. `comeType` is the code of the
 * form: some only show goods that no other document has reserved. Without `productIds`, all lines are reloaded.
 */
export function refreshLineStock(
  lines: FormLines,
  form: { warehouse_id: number | string },
  comeType: ComeTypeCode,
  productIds = [...new Set(lines.rows.map(({ id }) => id))],
) {
  const { warehouse_id } = form
  const { title: op_type_name } = comeTypeOf(comeType)
  return Promise.all(
    productIds.map(async (productId) => {
      const fields = { productId, warehouse_id, op_type_name }
      const reply = await callService(StockServiceUrl, 'UpdateProductStockCount', fields, silent)
      const hasWarehouseChanged = warehouse_id !== form.warehouse_id // while the request was under way
      if (!reply || hasWarehouseChanged) return
      lines.rows.forEach((line, index) => {
        const hasOneUnit = Number(line.is_multi_unit) === 0
        const ratio = findUnitRatio(line) ?? (hasOneUnit ? 1 : undefined)
        if (line.id !== productId || !ratio) return
        const stockInLineUnit = roundTo6Digits(Number(reply.stock_count) / ratio)
        lines.change(index, stockCountChanges(line, stockInLineUnit))
      })
    }),
  )
}
