import { documentTypes, type DocumentType } from '@/shared/documents'
import { type DocumentSearchType, documentSearchTypes } from '@/components/searchForm/searchTypes'
import { type TradeSide, tradeSides } from './tradeSides'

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
  searchType: Record<DocumentType, DocumentSearchType>
  texts: Record<DocumentType, { total: string; paid: string; open: string }>
  /** Field and text for goods that haven't moved yet. */
  pendingGoods: { field: 'is_stock_out' | 'is_stock_in'; texts: Record<DocumentType, '待出库' | '待入库'> }
}

const sales: ListSide = {
  document: tradeSides.sales,
  action: 'GetSalesList',
  rows: 'SalesList',
  deliveryTitle: '销售合同出货订单',
  searchType: {
    [documentTypes.order]: documentSearchTypes.sale,
    [documentTypes.return]: documentSearchTypes.saleReturn,
  },
  texts: {
    [documentTypes.order]: { total: '销售总额', paid: '已收金额', open: '应收余额' },
    [documentTypes.return]: { total: '销售退货总额', paid: '已付金额', open: '应付余额' },
  },
  pendingGoods: {
    field: 'is_stock_out',
    texts: { [documentTypes.order]: '待出库', [documentTypes.return]: '待入库' },
  },
}
export const listSides: Record<'sales' | 'purchase' | 'members', ListSide> = {
  sales,
  members: { ...sales, document: tradeSides.members, requestFields: { is_member_order: 1 } },
  purchase: {
    document: tradeSides.purchase,
    action: 'GetPurchaseList',
    rows: 'PurchaseList',
    deliveryTitle: '采购进货',
    searchType: {
      [documentTypes.order]: documentSearchTypes.purchase,
      [documentTypes.return]: documentSearchTypes.purchaseReturn,
    },
    texts: {
      [documentTypes.order]: { total: '金额', paid: '已付金额(元)', open: '应付余额(元)' },
      [documentTypes.return]: { total: '金额', paid: '已收金额(元)', open: '应收余额(元)' },
    },
    pendingGoods: {
      field: 'is_stock_in',
      texts: { [documentTypes.order]: '待入库', [documentTypes.return]: '待出库' },
    },
  },
}
