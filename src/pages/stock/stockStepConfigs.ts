import { type SerialStatus, serialStatuses, stockStepTypes } from '@/shared/stock'
import type { PageName } from '@/shell/pages'

/** Labels, request and serial number picker for one direction of a stock step. */
interface StepDirection {
  title: string
  goodsTitle: string
  remainingLabel: string
  currentLabel: string
  /** Code of the step in the request. */
  op_type: number
  load: { action: string; id: string; info: string }
  /**
   * Page that provides the serial numbers. They are typed there, or selected from those in stock or already shipped.
   */
  serialPicker: { page: PageName; number_status?: SerialStatus }
}

/**
 * What differs between the stock steps of sales, purchases and other orders. `forward` is for sales, purchases and other
 * inbound orders (`op_type` 1 of the page), `back` for returns and other outbound orders.
 */
export interface StockStepConfig {
  /** Parameter of the page's query that contains the id of the order. */
  idParameter: 'salesId' | 'purchaseId' | 'boundId'
  forward: StepDirection
  back: StepDirection
}

const typedSerials = { page: 'erpAddSerialNumber' } as const
const pickedSerials = (number_status: SerialStatus) =>
  ({ page: 'erpSelectSerialNumber', number_status }) as const
const outboundLabels = { remainingLabel: '待出库', currentLabel: '本次出库' }
const inboundLabels = { remainingLabel: '待入库', currentLabel: '本次入库' }

const sales = { action: 'GetSalesInfo', id: 'salesId', info: 'salesInfo' }
const purchase = { action: 'GetPurchaseInfo', id: 'purchaseId', info: 'purchaseInfo' }
const inbound = { action: 'GetInboundInfo', id: 'inboundId', info: 'inboundInfo' }
const outbound = { action: 'GetOutboundInfo', id: 'outboundId', info: 'outboundInfo' }

/** Configuration of the stock step form by kind of order. */
export const stockStepConfigs = {
  sales: {
    idParameter: 'salesId',
    forward: {
      title: '销售出货出库',
      goodsTitle: '销售出货产品',
      op_type: stockStepTypes.sale,
      ...outboundLabels,
      load: sales,
      serialPicker: pickedSerials(serialStatuses.inStock),
    },
    back: {
      title: '销售退货入库',
      goodsTitle: '销售退货产品',
      op_type: stockStepTypes.saleReturn,
      ...inboundLabels,
      load: sales,
      serialPicker: pickedSerials(serialStatuses.shipped),
    },
  },
  purchase: {
    idParameter: 'purchaseId',
    forward: {
      title: '采购进货详情',
      goodsTitle: '采购进货产品',
      op_type: stockStepTypes.purchase,
      ...inboundLabels,
      load: purchase,
      serialPicker: typedSerials,
    },
    back: {
      title: '采购退货详情',
      goodsTitle: '采购退货产品',
      op_type: stockStepTypes.purchaseReturn,
      ...outboundLabels,
      load: purchase,
      serialPicker: pickedSerials(serialStatuses.inStock),
    },
  },
  other: {
    idParameter: 'boundId',
    forward: {
      title: '其它入库详情',
      goodsTitle: '其它入库产品',
      op_type: stockStepTypes.inbound,
      ...inboundLabels,
      load: inbound,
      serialPicker: typedSerials,
    },
    back: {
      title: '其它出库详情',
      goodsTitle: '其它出库产品',
      op_type: stockStepTypes.outbound,
      ...outboundLabels,
      load: outbound,
      serialPicker: pickedSerials(serialStatuses.inStock),
    },
  },
} satisfies Record<string, StockStepConfig>
