import { onUnmounted, ref, watch } from 'vue'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { warehouseStatuses } from '@/shared/stock'
import { onShow, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

/** Opening stock of a product in one warehouse. */
interface OpeningStockRow {
  id: number
  warehouse_name: string
  num: number | string
  /** 0: the warehouse already has opening stock, which can't be edited any more. */
  is_edit: 0 | 1
}

/** Storage key of the serial numbers entered for a warehouse. They stay there until the product is saved. */
const serialStorageKey = ({ id }: OpeningStockRow) => `product_sn_${id}`
const readSerials = (row: OpeningStockRow) => storage.getFromThisWindow<string[]>(serialStorageKey(row), [])

/**
 * Loads a product's opening stock, for the product form.
 * - `productId`: 0 for a new product.
 * - `getSerialSetting()` returns 1 if the product uses serial numbers (`is_serial_number`).
 *
 * Result:
 * - `rows`: the opening stock in each warehouse, which the user can edit.
 * - `openSerialForm(row)` opens the form for the serial numbers in a warehouse.
 * - `resetRows(isStoredSetting)`: call it after the user has switched serial numbers on or off. If the switch has its stored
 *   value again, pass true to restore the stored quantities. Otherwise, pass false to set all quantities to 0.
 * - `isEmptied`: true if `resetRows` has set the quantities of a product with stock to 0.
 * - `toRequestFields(withSerials)` returns the request fields for saving the stock, with or without serial numbers.
 */
export function useOpeningStock(productId: number, getSerialSetting: () => unknown) {
  const rows = ref<OpeningStockRow[]>([])
  const hasSerialNumbers = () => getSerialSetting() === 1
  let storedRows: OpeningStockRow[] = []

  const fields = { productId: productId || undefined, status: warehouseStatuses.inUse }
  void callService(StockServiceUrl, 'GetWarehouseList', fields, { failed: 'silent' }).then((reply) => {
    if (!reply) return
    storedRows = (
      (reply.WarehouseList || []) as { id: number; warehouse_name: string; init_stock_count?: number }[]
    ).map(({ id, warehouse_name, init_stock_count = 0 }) => ({
      id,
      warehouse_name,
      num: init_stock_count,
      is_edit: Number(init_stock_count) > 0 ? 0 : 1,
    }))
    restoreRows()
    setQuantitiesBySerials()
  })

  /** Whether the rows are empty although the product has stock. */
  const isEmptied = ref(false)
  const restoreRows = () => (rows.value = storedRows.map((row) => ({ ...row })))
  /** Sets the quantities that can still be edited to the number of serial numbers, if the product uses them. */
  function setQuantitiesBySerials() {
    if (!hasSerialNumbers()) return
    for (const row of rows.value) if (row.is_edit) row.num = readSerials(row).length
  }
  onShow(setQuantitiesBySerials)
  watch(getSerialSetting, setQuantitiesBySerials)
  onUnmounted(() => rows.value.forEach((row) => storage.remove(serialStorageKey(row))))

  return {
    rows,
    isEmptied,
    /**
     * Restores the stored rows if `is_serial_number` has its stored value again (`isStoredSetting`). Otherwise, sets all
     * quantities to 0.
     */
    resetRows(isStoredSetting: boolean) {
      restoreRows()
      isEmptied.value = !isStoredSetting && storedRows.some(({ is_edit }) => !is_edit)
      if (!isStoredSetting) for (const row of rows.value) Object.assign(row, { num: 0, is_edit: 1 })
    },
    openSerialForm: ({ id }: OpeningStockRow) =>
      openPage('erpAddWarehouseSerialNumber', { warehouse_id: id }),
    /** Returns the request fields for saving the product. `withSerials` adds the serial numbers. */
    toRequestFields: (withSerials: boolean) =>
      Object.fromEntries(
        rows.value.flatMap((row) => [
          [`warehouse_stock_${row.id}`, Number(row.num) || 0],
          ...(withSerials
            ? [[serialStorageKey(row), hasSerialNumbers() ? readSerials(row).join() : '']]
            : []),
        ]),
      ),
  }
}
