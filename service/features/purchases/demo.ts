import { documentTypes } from '../../../src/shared/documents'
import { round } from '../../core'
import type { Seeder } from '../../sampleData'
import { product, warehouse } from '../../records/goods/products'
import { employee } from '../../records/masterData/staff'
import { saveDocument } from '../trade/documents'
import { tradeSides } from '../../records/deals/tradeSides'
import { purchaseBill } from '../../records/deals/purchaseBills'

export const dependsOn = ['trade']

/**
 * Adds demo data: lines of the purchase list, some of them already ordered. Requires the demo data of the features that the
 * constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ daysAgo, bookOn }) => {
  const addToPurchaseList = (
    ago: number,
    product_name: string,
    quantity: number,
    employeeName: string,
    remark = '',
  ) => {
    const book = bookOn(daysAgo(ago))
    const {
      id: product_id,
      purchase_price,
      purchase_tax_rate,
      unit,
      payee_id,
    } = book.first(product, {
      product_name,
    })!
    const { id: employee_id, department_id } = book.first(employee, { real_name: employeeName })!
    return book.save(purchaseBill, {
      product_id,
      product_name,
      unit,
      quantity,
      purchase_price: Number(purchase_price) || 0,
      tax_rate: Number(purchase_tax_rate) || 0,
      payee_id,
      employee_id,
      department_id,
      remark,
    })
  }
  const ordered = [
    addToPurchaseList(9, '礼品袋', 300, '江晚', '节前包装'),
    addToPurchaseList(9, '瓦楞纸箱', 200, '韩冬'),
  ]
  addToPurchaseList(4, '素描铅笔', 60, '江晚', '库存快用完了')
  addToPurchaseList(3, '国画颜料', 24, '江晚')
  addToPurchaseList(1, '拉菲草', 50, '韩冬', '海棠花艺要货')

  const book = bookOn(daysAgo(7))
  const purchase = saveDocument({ book }, tradeSides.purchase, {
    op_type: documentTypes.order,
    date: daysAgo(7),
    warehouse_id: book.first(warehouse, { warehouse_name: '城东仓库' })!.id,
    payee_id: ordered[0]!.payee_id,
    employee_id: book.first(employee, { real_name: '韩冬' })!.id,
    product_list: ordered.map(({ id, product_id, unit, quantity, purchase_price, tax_rate }) => ({
      product_id,
      unit,
      quantity,
      purchase_price,
      tax_rate,
      bill_id: id,
    })),
  })
  // The supplier changed the prices later.
  saveDocument({ book: bookOn(daysAgo(5)) }, tradeSides.purchase, {
    id: purchase.id,
    product_list: purchase.product_list.map(({ id, purchase_price }, place) => ({
      id,
      purchase_price: round(purchase_price + (place ? -0.05 : 0.1)),
    })),
  })
}
