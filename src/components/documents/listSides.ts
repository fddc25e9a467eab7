import { type TradeSide, type OpType, tradeSides } from './tradeSides'

/** What differs between the lists of sales, purchases and members' orders. */
export interface ListSide {
  document: TradeSide
  /** Additional fields of the request. */
  requestFields?: Record<string, 1>
  action: 'GetSalesList' | 'GetPurchaseList'
  rows: 'SalesList' | 'PurchaseList'
  /** Title of the list with orders that deliver contracts. */
  deliveryTitle: string
  /** `searchType` in the query of the search form. */
  searchType: Record<OpType, 1 | 2 | 3 | 4>
  texts: Record<OpType, { total: string; paid: string; open: string }>
  /** Field and text for goods that haven't moved yet. */
  pendingGoods: { field: 'is_stock_out' | 'is_stock_in'; texts: Record<OpType, '待出库' | '待入库'> }
}

const sales: ListSide = {
  document: tradeSides.sales,
  action: 'GetSalesList',
  rows: 'SalesList',
  deliveryTitle: '销售合同出货订单',
  searchType: { 1: 1, 2: 2 },
  texts: {
    1: { total: '销售总额', paid: '已收金额', open: '应收余额' },
    2: { total: '销售退货总额', paid: '已付金额', open: '应付余额' },
  },
  pendingGoods: { field: 'is_stock_out', texts: { 1: '待出库', 2: '待入库' } },
}
export const listSides: Record<'sales' | 'purchase' | 'members', ListSide> = {
  sales,
  members: { ...sales, document: tradeSides.members, requestFields: { is_member_order: 1 } },
  purchase: {
    document: tradeSides.purchase,
    action: 'GetPurchaseList',
    rows: 'PurchaseList',
    deliveryTitle: '采购进货',
    searchType: { 1: 3, 2: 4 },
    texts: {
      1: { total: '金额', paid: '已付金额(元)', open: '应付余额(元)' },
      2: { total: '金额', paid: '已收金额(元)', open: '应收余额(元)' },
    },
    pendingGoods: { field: 'is_stock_in', texts: { 1: '待入库', 2: '待出库' } },
  },
}
