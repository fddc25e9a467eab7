import { calculateDocumentTotals } from '../../../src/shared/documentTotals'
import { type StoredRecord, fromLedger, defineKind, money, price, rate, refuse, text } from '../../core'
import { concerning } from '../basics/concerning'
import { goods, measured } from '../goods/goodsLines'

/** A line of the purchase list: goods that somebody wants bought, until a purchase takes them. */
export const purchaseBill = defineKind(
  'purchaseBill',
  {
    ...goods,
    ...concerning,
    employee_name: text,
    purchase_price: price,
    /** In percent. */
    tax_rate: rate,
    amount: money,
    remark: text,
    /** 1: a purchase has taken it. */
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
      return { ...measured(book, [bill])[0]!, amount: total }
    },
  },
)
export type PurchaseBill = StoredRecord<(typeof purchaseBill)['shape']>
