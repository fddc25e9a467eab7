import { calculateDocumentTotals } from '../../../src/shared/documentTotals'
import { type StoredRecord, fromLedger, defineKind, money, price, rate, refuse, text } from '../../core'
import { accountingDimensions } from '../masterData/accountingDimensions'
import { goodsLineFields, resolveLineUnits } from '../goods/goodsLines'

/** Line of the purchase list: goods that an employee wants to have bought. It is done when a purchase contains it. */
export const purchaseBill = defineKind(
  'purchaseBill',
  {
    ...goodsLineFields,
    ...accountingDimensions,
    employee_name: text,
    purchase_price: price,
    /** In percent. */
    tax_rate: rate,
    amount: money,
    remark: text,
    /** 1: a purchase contains it. */
    bought: fromLedger('bought', 'quantity'),
  },
  {
    title: '采购清单',
    dataset: 'purchase',
    module: 'stock_purchase_bill',
    required: { product_id: '请添加产品' },
    searchFields: ['product_name', 'spec', 'remark', 'payee_name', 'project_name', 'employee_name'],
    lockReason: ({ bought }) => (bought > 0 ? '该产品已采购,不能修改' : undefined),
    deriveFields(bill, book) {
      const { purchase_price, tax_rate, quantity } = bill
      if (purchase_price < 0 || quantity < 0) refuse('采购数量和采购价不能小于0')
      const { total } = calculateDocumentTotals([{ price: purchase_price, rate: tax_rate, quantity }])
      return { ...resolveLineUnits(book, [bill])[0]!, amount: total }
    },
  },
)
export type PurchaseBill = StoredRecord<(typeof purchaseBill)['shape']>
