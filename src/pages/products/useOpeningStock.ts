import { onUnmounted, ref, watch } from 'vue'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { onShow, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

/** What a product has in one warehouse at first. */
interface Opening {
  id: number
  warehouse_name: string
  num: number | string
  /** 0: what is there already can't be typed anew. */
  is_edit: 0 | 1
}

/** Serial numbers typed for a warehouse lie here until the product is saved. */
const serialKey = ({ id }: Opening) => `product_sn_${id}`
const serials = (row: Opening) => storage.getFromThisWindow<string[]>(serialKey(row), [])

/**
 * The opening stock of a product, warehouse by warehouse. `serial` tells whether every piece has a number of its own: the
 * numbers are then counted.
 */
export function useOpeningStock(productId: number, serial: () => unknown) {
  const rows = ref<Opening[]>([])
  const numbered = () => serial() === 1
  let loaded: Opening[] = []

  const fields = { productId: productId || undefined, status: 1 }
  void callService(StockServiceUrl, 'GetWarehouseList', fields, { failed: 'silent' }).then((reply) => {
    if (!reply) return
    loaded = (
      (reply.WarehouseList || []) as { id: number; warehouse_name: string; init_stock_count?: number }[]
    ).map(({ id, warehouse_name, init_stock_count = 0 }) => ({
      id,
      warehouse_name,
      num: init_stock_count,
      is_edit: Number(init_stock_count) > 0 ? 0 : 1,
    }))
    reset()
    count()
  })

  /** The rows are empty, and yet goods lie there. */
  const emptied = ref(false)
  const reset = () => (rows.value = loaded.map((row) => ({ ...row })))
  function count() {
    if (numbered()) for (const row of rows.value) if (row.is_edit) row.num = serials(row).length
  }
  onShow(count)
  watch(serial, count)
  onUnmounted(() => rows.value.forEach((row) => storage.remove(serialKey(row))))

  return {
    rows,
    emptied,
    /** Quantities and numbers don't carry over; back at what the product has, its stock is there again. */
    switched(asLoaded: boolean) {
      reset()
      emptied.value = !asLoaded && loaded.some(({ is_edit }) => !is_edit)
      if (!asLoaded) for (const row of rows.value) Object.assign(row, { num: 0, is_edit: 1 })
    },
    typeSerials: ({ id }: Opening) => openPage('erpAddWarehouseSerialNumber', { warehouse_id: id }),
    /** As the save sends it. */
    fields: (withSerials: boolean) =>
      Object.fromEntries(
        rows.value.flatMap((row) => [
          [`warehouse_stock_${row.id}`, Number(row.num) || 0],
          ...(withSerials ? [[serialKey(row), numbered() ? serials(row).join() : '']] : []),
        ]),
      ),
  }
}
