import { callService } from '@/common/serviceClient'
import { scanCode } from '@/shell/device/scanner'
import { toast, waitWithOverlay } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { type ComeTypeCode, comeTypeOf, purposeFields } from '@/shared/comeTypes'
import { StockServiceUrl } from '@/shared/services'
import type { GoodsLine } from './mergeLines'

type Id = number | string

export interface GoodsSource {
  /** What the document is: see `comeTypes`. */
  comeType: () => ComeTypeCode
  /** Its warehouse, for stock figures; a document without one asks for those of all. */
  warehouse?: () => { warehouse_id: Id; warehouse_name?: string }
  /** No goods before a warehouse is chosen. */
  needsWarehouse?: boolean
  /** Its counterparty, for the prices agreed with it. */
  payee_id?: () => Id
  /** What it pays of the price, in tenths. */
  discount_rate?: Id
  /** May stop a scanned product, or ask first. */
  found?: (product: GoodsLine) => boolean | Promise<boolean>
}

/**
 * The ways by which a document collects its goods. Whatever was chosen joins its lines (`useLines`) when it is shown
 * again.
 *
 *     const goods = useGoodsScan({ comeType: () => 5, warehouse: () => form, needsWarehouse: true, payee_id: () => form.payee_id })
 *     goods.pick()       // by search and ticks
 *     goods.scan()       // one barcode
 *     goods.scanMany()   // code after code
 */
export function useGoodsScan(source: GoodsSource) {
  const { comeType, warehouse, needsWarehouse, payee_id, discount_rate, found } = source
  const place = () => warehouse?.() ?? { warehouse_id: 0 }
  /** Runs a step once the warehouse is known that it needs. */
  const from = (step: (warehouse_id: Id, warehouse_name?: string) => unknown) => () => {
    const { warehouse_id, warehouse_name } = place()
    if (needsWarehouse && !(Number(warehouse_id) > 0)) return toast('请选择仓库')
    return step(Number(warehouse_id) || 0, warehouse_name)
  }
  const party = () => (payee_id ? { payee_id: payee_id() || 0 } : {})

  async function look(warehouse_id: Id) {
    const bar_code = await scanCode({ barcodes: true })
    if (!bar_code) return
    const purpose = purposeFields(comeTypeOf(comeType()))
    const fields = { pageSize: 20, pageIndex: 1, warehouse_id, bar_code, ...party(), ...purpose }
    const reply = await waitWithOverlay(callService(StockServiceUrl, 'SelectProductByBarcode', fields))
    if (!reply) return
    const [product] = reply.ProductList || []
    if (!product) return toast('未找到该产品')
    if (found && !(await found({ ...product, value_num: 0 }))) return
    openPage('erpGoodsInfoBarcode', { bar_code, warehouse_id, comeType: comeType(), ...party() })
  }

  return {
    pick: from((warehouse_id, warehouse_name) =>
      openPage('erpCommonSelectGoods', {
        comeType: comeType(),
        warehouse_id,
        ...(warehouse_name && { warehouse_name }),
        ...party(),
        ...(discount_rate !== undefined && { discount_rate }),
      }),
    ),
    scan: from(look),
    scanMany: from((warehouse_id) =>
      openPage('erpCommonGoodsBarcode', {
        evalName: 'erpCommonGoodsBarcode',
        msg: '扫码',
        fil: '0,1,2',
        warehouse_id,
        comeType: comeType(),
      }),
    ),
  }
}
