import { openPage } from '@/shell/pages'

/** A movement of goods, by the record that it comes from. */
interface Moved {
  relation_type: number
  relation_id: number
}

/** What opens the record that has moved goods. Some kinds of movement have none to show. */
export function sourceOf({ relation_type, relation_id: id }: Moved): (() => void) | undefined {
  const opens: Record<number, () => void> = {
    1: () => openPage('erpGoodsDetail', { productId: id }),
    2: () => openPage('erpPurchaseOrderDetail', { id, op_type: 1 }),
    3: () => openPage('erpPurchaseOrderDetail', { id, op_type: 2 }),
    4: () => openPage('erpSalesOrderDetail', { id, op_type: 1 }),
    5: () => openPage('erpSalesOrderDetail', { id, op_type: 2 }),
    8: () => openPage('erpGoodsTransferDetail', { id }),
    9: () => openPage('erpGoodsTransferDetail', { id }),
    10: () => openPage('erpGoodsTakeDetail', { id }),
    11: () => openPage('erpGoodsTakeDetail', { id }),
  }
  return opens[relation_type]
}
