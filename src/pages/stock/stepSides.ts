import type { PageName } from '@/shell/pages'

/** What differs between the two directions of a stock step. */
interface Direction {
  title: string
  goods: string
  waiting: string
  now: string
  /** The code by which the service knows it. */
  op_type: number
  load: { action: string; id: string; info: string }
  /** Where serial numbers come from: typed in, or picked out of those in stock (1) or used (2). */
  serials: { page: PageName; number_status?: 1 | 2 }
}

export interface StepSide {
  /** The query's name for the order. */
  id: 'salesId' | 'purchaseId' | 'boundId'
  1: Direction
  2: Direction
}

const typed = { page: 'erpAddSerialNumber' } as const
const picked = (number_status: 1 | 2) => ({ page: 'erpSelectSerialNumber', number_status }) as const
const goesOut = { waiting: '待出库', now: '本次出库' }
const comesIn = { waiting: '待入库', now: '本次入库' }

const sales = { action: 'GetSalesInfo', id: 'salesId', info: 'salesInfo' }
const purchase = { action: 'GetPurchaseInfo', id: 'purchaseId', info: 'purchaseInfo' }
const inbound = { action: 'GetInboundInfo', id: 'inboundId', info: 'inboundInfo' }
const outbound = { action: 'GetOutboundInfo', id: 'outboundId', info: 'outboundInfo' }

/** The stock steps of sales, purchases and other orders: 1 as the order is called, 2 the other way round. */
export const stepSides = {
  sales: {
    id: 'salesId',
    1: {
      title: '销售出货出库',
      goods: '销售出货产品',
      op_type: 1,
      ...goesOut,
      load: sales,
      serials: picked(1),
    },
    2: {
      title: '销售退货入库',
      goods: '销售退货产品',
      op_type: 2,
      ...comesIn,
      load: sales,
      serials: picked(2),
    },
  },
  purchase: {
    id: 'purchaseId',
    1: {
      title: '采购进货详情',
      goods: '采购进货产品',
      op_type: 3,
      ...comesIn,
      load: purchase,
      serials: typed,
    },
    2: {
      title: '采购退货详情',
      goods: '采购退货产品',
      op_type: 4,
      ...goesOut,
      load: purchase,
      serials: picked(1),
    },
  },
  other: {
    id: 'boundId',
    1: {
      title: '其它入库详情',
      goods: '其它入库产品',
      op_type: 5,
      ...comesIn,
      load: inbound,
      serials: typed,
    },
    2: {
      title: '其它出库详情',
      goods: '其它出库产品',
      op_type: 6,
      ...goesOut,
      load: outbound,
      serials: picked(1),
    },
  },
} satisfies Record<string, StepSide>
