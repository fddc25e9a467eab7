import { type DocumentTwin, type OpType, documentSides } from './documentSides'

/** What the lists of sales and purchases differ in. */
export interface ListSide {
  document: DocumentTwin
  /** What it asks for besides. */
  asks?: Record<string, 1>
  action: 'GetSalesList' | 'GetPurchaseList'
  rows: 'SalesList' | 'PurchaseList'
  /** Its title where it shows what contracts have delivered. */
  delivered: string
  /** What the search form calls each kind. */
  searchType: Record<OpType, 1 | 2 | 3 | 4>
  texts: Record<OpType, { total: string; paid: string; open: string }>
  /** Goods that have not moved yet. */
  waits: { field: 'is_stock_out' | 'is_stock_in'; texts: Record<OpType, '待出库' | '待入库'> }
}

const sales: ListSide = {
  document: documentSides.sales,
  action: 'GetSalesList',
  rows: 'SalesList',
  delivered: '销售合同出货订单',
  searchType: { 1: 1, 2: 2 },
  texts: {
    1: { total: '销售总额', paid: '已收金额', open: '应收余额' },
    2: { total: '销售退货总额', paid: '已付金额', open: '应付余额' },
  },
  waits: { field: 'is_stock_out', texts: { 1: '待出库', 2: '待入库' } },
}
export const listSides: Record<'sales' | 'purchase' | 'members', ListSide> = {
  sales,
  members: { ...sales, document: documentSides.members, asks: { is_member_order: 1 } },
  purchase: {
    document: documentSides.purchase,
    action: 'GetPurchaseList',
    rows: 'PurchaseList',
    delivered: '采购进货',
    searchType: { 1: 3, 2: 4 },
    texts: {
      1: { total: '金额', paid: '已付金额(元)', open: '应付余额(元)' },
      2: { total: '金额', paid: '已收金额(元)', open: '应收余额(元)' },
    },
    waits: { field: 'is_stock_in', texts: { 1: '待入库', 2: '待出库' } },
  },
}
