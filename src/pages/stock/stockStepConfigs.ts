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
   * Page that provides the serial numbers. They are typed there, or selected from those in stock (1) or already shipped (2).
   */
  serialPicker: { page: PageName; number_status?: 1 | 2 }
}

/** What differs between the stock steps of sales, purchases and other orders. The page's `op_type` selects the direction. */
export interface StockStepConfig {
  /** Parameter of the page's query that contains the id of the order. */
  idParameter: 'salesId' | 'purchaseId' | 'boundId'
  1: StepDirection
  2: StepDirection
}

const typedSerials = { page: 'erpAddSerialNumber' } as const
const pickedSerials = (number_status: 1 | 2) => ({ page: 'erpSelectSerialNumber', number_status }) as const
const outboundLabels = { remainingLabel: '待出库', currentLabel: '本次出库' }
const inboundLabels = { remainingLabel: '待入库', currentLabel: '本次入库' }

const sales = { action: 'GetSalesInfo', id: 'salesId', info: 'salesInfo' }
const purchase = { action: 'GetPurchaseInfo', id: 'purchaseId', info: 'purchaseInfo' }
const inbound = { action: 'GetInboundInfo', id: 'inboundId', info: 'inboundInfo' }
const outbound = { action: 'GetOutboundInfo', id: 'outboundId', info: 'outboundInfo' }

/**
 * Configuration of the stock step form by kind of order. 1: sale, purchase or other inbound order. 2: return or other
 * outbound order.
 */
export const stockStepConfigs = {
  sales: {
    idParameter: 'salesId',
    1: {
      title: '销售出货出库',
      goodsTitle: '销售出货产品',
      op_type: 1,
      ...outboundLabels,
      load: sales,
      serialPicker: pickedSerials(1),
    },
    2: {
      title: '销售退货入库',
      goodsTitle: '销售退货产品',
      op_type: 2,
      ...inboundLabels,
      load: sales,
      serialPicker: pickedSerials(2),
    },
  },
  purchase: {
    idParameter: 'purchaseId',
    1: {
      title: '采购进货详情',
      goodsTitle: '采购进货产品',
      op_type: 3,
      ...inboundLabels,
      load: purchase,
      serialPicker: typedSerials,
    },
    2: {
      title: '采购退货详情',
      goodsTitle: '采购退货产品',
      op_type: 4,
      ...outboundLabels,
      load: purchase,
      serialPicker: pickedSerials(1),
    },
  },
  other: {
    idParameter: 'boundId',
    1: {
      title: '其它入库详情',
      goodsTitle: '其它入库产品',
      op_type: 5,
      ...inboundLabels,
      load: inbound,
      serialPicker: typedSerials,
    },
    2: {
      title: '其它出库详情',
      goodsTitle: '其它出库产品',
      op_type: 6,
      ...outboundLabels,
      load: outbound,
      serialPicker: pickedSerials(1),
    },
  },
} satisfies Record<string, StockStepConfig>
