import { callService } from '@/common/serviceClient'
import { scanCode } from '@/shell/device/scanner'
import { toast, waitWithOverlay } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { type ComeTypeCode, comeTypeOf, purposeFields } from '@/shared/comeTypes'
import { StockServiceUrl } from '@/shared/services'
import type { GoodsLine } from './mergeLines'

type Id = number | string

export interface GoodsPickerOptions {
  /** Code of the document in `shared/comeTypes.ts`, which decides how the pickers look and behave. */
  getComeType: () => ComeTypeCode
  /** The warehouse whose stock is shown. Without it, the stock of all warehouses. */
  getWarehouse?: () => { warehouse_id: Id; warehouse_name?: string }
  /** Whether the user has to select a warehouse first. */
  needsWarehouse?: boolean
  /** Id of the counterparty, whose last prices are offered. */
  payee_id?: () => Id
  /** Share of the price that a member pays, in tenths: 9 is 10% off. */
  discount_rate?: Id
  /** Called after a product was scanned. It isn't added if the result is false. */
  acceptsProduct?: (product: GoodsLine) => boolean | Promise<boolean>
}

/**
 * Returns functions that open pickers and scanners, with which the user adds goods to a form. The form gets the goods
 * through `useFormLines`, if its key is the `target` of the form's entry in `comeTypes`.
 *
 *     const goods = useGoodsPickers({ getComeType: () => 2, getWarehouse: () => form, needsWarehouse: true })
 *     goods.openPicker()         // a searchable list
 *     goods.scanProduct()        // scans one barcode
 *     goods.scanContinuously()   // scans one barcode after the other
 *
 * - `getComeType` returns the kind of form: a code from `comeTypes`, such as 2 for a transfer.
 * - `getWarehouse` returns an object with the `warehouse_id` whose stock is shown. By default, all warehouses.
 * - `needsWarehouse`: true if the user has to select a warehouse first.
 */
export function useGoodsPickers(options: GoodsPickerOptions) {
  const { getComeType, getWarehouse, needsWarehouse, payee_id, discount_rate, acceptsProduct } = options
  const currentWarehouse = () => getWarehouse?.() ?? { warehouse_id: 0 }
  /** Wraps a step that needs the warehouse. If none is selected yet, it shows a message instead. */
  const withWarehouse = (step: (warehouse_id: Id, warehouse_name?: string) => unknown) => () => {
    const { warehouse_id, warehouse_name } = currentWarehouse()
    if (needsWarehouse && !(Number(warehouse_id) > 0)) return toast('请选择仓库')
    return step(Number(warehouse_id) || 0, warehouse_name)
  }
  const payeeFields = () => (payee_id ? { payee_id: payee_id() || 0 } : {})

  async function scanBarcode(warehouse_id: Id) {
    const bar_code = await scanCode({ barcodesOnly: true })
    if (!bar_code) return
    const purpose = purposeFields(comeTypeOf(getComeType()))
    const fields = { pageSize: 20, pageIndex: 1, warehouse_id, bar_code, ...payeeFields(), ...purpose }
    const reply = await waitWithOverlay(callService(StockServiceUrl, 'SelectProductByBarcode', fields))
    if (!reply) return
    const [product] = reply.ProductList || []
    if (!product) return toast('未找到该产品')
    if (acceptsProduct && !(await acceptsProduct({ ...product, value_num: 0 }))) return
    openPage('erpGoodsInfoBarcode', { bar_code, warehouse_id, comeType: getComeType(), ...payeeFields() })
  }

  return {
    openPicker: withWarehouse((warehouse_id, warehouse_name) =>
      openPage('erpCommonSelectGoods', {
        comeType: getComeType(),
        warehouse_id,
        ...(warehouse_name && { warehouse_name }),
        ...payeeFields(),
        ...(discount_rate !== undefined && { discount_rate }),
      }),
    ),
    scanProduct: withWarehouse(scanBarcode),
    scanContinuously: withWarehouse((warehouse_id) =>
      openPage('erpCommonGoodsBarcode', {
        evalName: 'erpCommonGoodsBarcode',
        msg: '扫码',
        fil: '0,1,2',
        warehouse_id,
        comeType: getComeType(),
      }),
    ),
  }
}
