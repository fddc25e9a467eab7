import { numFilterSix } from '@/common/numbers'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { atStock, type GoodsLine } from '@/components/lines/mergeLines'
import type { Lines } from '@/components/lines/useLines'

/** How many of a product's smallest unit make one of a line's: stored lines know it, picked ones by their units. */
const ratioOf = ({ ratio, unit, unit_list }: GoodsLine) =>
  Number(ratio ?? unit_list?.find(({ vice_unit }) => vice_unit === unit)?.ratio) || 1

/** Brings the lines of a document the stock figures of its warehouse, which is another one now. */
export async function refreshStock(lines: Lines, form: { warehouse_id: number | string }) {
  const { warehouse_id } = form
  const ids = [...new Set(lines.rows.map(({ id }) => id))]
  const quiet = { refused: 'silent', failed: 'silent' } as const
  await Promise.all(
    ids.map(async (productId) => {
      const fields = { productId, warehouse_id }
      const reply = await callService(StockServiceUrl, 'UpdateProductStockCount', fields, quiet)
      if (!reply || warehouse_id !== form.warehouse_id) return
      lines.rows.forEach((line, index) => {
        if (line.id !== productId) return
        lines.change(index, atStock(line, numFilterSix(Number(reply.stock_count) / ratioOf(line))))
      })
    }),
  )
}
