import { expect, test } from 'vitest'
import { rightsFor } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { category } from '../../records/masterData/categories'
import { counterparty, subUnit } from '../../records/masterData/counterparties'
import { sales } from '../../records/deals/documents'
import { product, warehouse } from '../../records/goods/products'

function open() {
  const opened = openCompany()
  const { book, ask } = opened
  const warehouse_id = book.save(warehouse, { warehouse_name: '主仓' }).id
  const category_id = book.save(category, { category_type: 'producttype', category_name: '纸品' }).id
  const paper = book.save(product, {
    product_name: '复印纸',
    category_id,
    unit: '包',
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 5,
    opening: [{ warehouse_id, count: 20 }],
  }).id
  const payee_id = book.save(counterparty, { customer_name: '晨光' }).id
  const stock = (action: string, fields: object = {}): Reply => ask(`StockService.${action}`, fields)
  const listed = (fields: object = {}) =>
    stock('GetPurchaseBillList', fields).PurchaseBillList.map((bill: Reply) => [
      bill.id,
      bill.status_cn,
      bill.relation_type,
      bill.purchase_id,
    ])
  const want = (quantity: number) => ({
    product_id: paper,
    product_name: '复印纸',
    unit: '箱',
    purchase_price: 100,
    tax_rate: 13,
    quantity,
    amount: 1,
  })
  return { ...opened, stock, listed, want, paper, payee_id, warehouse_id }
}

test('a line stays in the purchase list until a purchase contains it, and returns when the purchase is deleted', () => {
  const { book, stock, listed, want, payee_id, warehouse_id, addUser } = open()
  stock('BatchSavePurchaseBill', { payee_id, product_data: [want(2), want(3)] })
  const [late, early] = stock('GetPurchaseBillList', { status: 1 }).PurchaseBillList
  expect(early).toMatchObject({
    payee_name: '晨光',
    quantity: 2,
    amount: 226,
    stock_count: 4,
    allow_decimal: 0,
    status: 1,
    product_type: 1,
  })

  const line = { ...want(2), id: 0, bill_id: early.id }
  const head = { op_type: 1, warehouse_id, payee_id, date: '2026-03-15' }
  // Sales and returns can't buy lines of the purchase list, not even in stored documents.
  const sold = stock('SaveSales', { ...head, product_data: [line] }).id
  stock('SavePurchase', { ...head, op_type: 2, product_data: [line] })
  const [told] = book.get(sales, sold).product_list
  expect(book.patch(sales, sold, { product_list: [{ ...told!, bill_id: early.id }] }).id).toBe(sold)
  expect(listed({ status: 2 })).toEqual([])
  const { id } = stock('SavePurchase', { ...head, product_data: [line] })
  expect(listed({ status: 1 })).toEqual([[late.id, '待采购', 0, 0]])
  expect(listed({ status: 2 })).toEqual([[early.id, '已采购', 1, id]])
  expect(listed({ status: 99 })).toHaveLength(2)
  expect(() => stock('SavePurchase', { ...head, product_data: [line] })).toThrow(
    '采购清单中的[复印纸]2箱已被采购',
  )
  // Users who can't open the purchase see only that there is one.
  const planner = addUser(rightsFor(['stock_purchase_bill'], ['show']))
  const { PurchaseBillList: taken } = planner.ask('StockService.GetPurchaseBillList', { status: 2 })
  expect(taken).toMatchObject([{ status_cn: '已采购', relation_type: 1, purchase_id: 0 }])

  const bill = { bill_id: early.id }
  expect(stock('GetPurchaseBillInfo', bill).BillInfo.action_list).toMatchObject({ edit: '0', delete: '0' })
  expect(() => stock('SavePurchaseBill', { ...bill, quantity: 9 })).toThrow('该产品已采购,不能修改')
  expect(() => stock('DeletePurchaseBill', bill)).toThrow('该产品已采购,不能修改')

  // The form of a stored purchase sends 0 for loaded lines. They keep their reference to the purchase list.
  const [stored] = stock('GetPurchaseInfo', { purchaseId: id }).purchaseInfo.product_list
  stock('SavePurchase', { ...head, purchaseId: id, product_data: [{ ...line, id: stored.id, bill_id: 0 }] })
  expect(listed({ status: 2 })).toHaveLength(1)
  stock('DeletePurchase', { purchaseId: id })
  expect(listed({ status: 1 })).toHaveLength(2)

  stock('SavePurchaseBill', {
    ...bill,
    productId: early.product_id,
    quantity: 9,
    purchase_price: 10,
    amount: 0,
  })
  expect(stock('GetPurchaseBillInfo', bill).BillInfo).toMatchObject({
    quantity: 9,
    amount: 101.7,
    unit: '箱',
  })
  stock('DeletePurchaseBill', bill)
  expect(listed()).toEqual([[late.id, '待采购', 0, 0]])
  const reader = addUser(rightsFor(['stock_purchase_bill'], ['show']))
  expect(() => reader.ask('StockService.BatchSavePurchaseBill', { product_data: [want(1)] })).toThrow('权限')
})

test('the rest of a partly bought line stays in the purchase list', () => {
  const { book, stock, want, payee_id, warehouse_id } = open()
  const bill_id = stock('SavePurchaseBill', want(60)).id
  const head = { op_type: 1, warehouse_id, payee_id, date: '2026-03-15' }
  const buy = (quantity: number, fields: object = {}, purchaseId = 0): number =>
    stock('SavePurchase', { ...head, purchaseId, product_data: [{ ...want(quantity), bill_id, ...fields }] })
      .id
  const progress = () => {
    const { status_cn, quantity, bought_quantity, waiting_quantity } = stock('GetPurchaseBillInfo', {
      bill_id,
    }).BillInfo
    return [status_cn, quantity, bought_quantity, waiting_quantity]
  }

  const first = buy(10)
  expect(progress()).toEqual(['待采购', 60, 10, 50])
  expect(stock('GetPurchaseBillList', { status: 1 }).PurchaseBillList).toHaveLength(1)
  buy(25, { unit: '包' }) // 5 boxes
  expect(progress()).toEqual(['待采购', 60, 15, 45])

  // Two colleagues have selected the remaining 45 boxes. One of them buys 20.
  const second = buy(20, { waiting_quantity: 45 })
  expect(() => buy(45, { waiting_quantity: 45 })).toThrow('采购清单中的[复印纸]只剩25箱待采购,请修改数量')
  const supplier = { payee_id: book.save(counterparty, { customer_name: '得力' }).id }
  const [part, rest] = [want(5), want(20)].map((line) => ({ ...line, bill_id, waiting_quantity: 25 }))
  stock('BatchPurchase', {
    ...head,
    product_data: [
      { ...part, payee_id },
      { ...rest, ...supplier },
    ],
  })
  expect(progress()).toEqual(['已采购', 60, 60, 0])
  expect(() => buy(1)).toThrow('采购清单中的[复印纸]60箱已被采购')

  // More than the wanted quantity may be bought, such as whole pallets.
  const [stored] = stock('GetPurchaseInfo', { purchaseId: second }).purchaseInfo.product_list
  buy(30, { id: stored.id, bill_id: 0 }, second)
  expect(progress()).toEqual(['已采购', 60, 70, 0])
  buy(3, { id: stored.id, bill_id: 0 }, second)
  expect(progress()).toEqual(['待采购', 60, 43, 17])
  stock('DeletePurchase', { purchaseId: first })
  expect(progress()).toEqual(['待采购', 60, 33, 27])

  // Deleting the line deletes only what isn't bought.
  stock('DeletePurchaseBill', { bill_id })
  expect(progress()).toEqual(['已采购', 33, 33, 0])
})

test('a batch creates one purchase per supplier or sub-unit', () => {
  const { book, stock, want, payee_id, warehouse_id } = open()
  const payee_project_id = book.save(subUnit, { payee_id, project_name: '城北店' }).id
  const line = { ...want(1), payee_id }
  stock('BatchPurchase', {
    warehouse_id,
    date: '2026-03-15',
    product_data: [line, { ...line, payee_project_id }, line],
  })
  const { PurchaseList } = stock('GetPurchaseList', { op_type: 1 })
  expect(PurchaseList.map((each: Reply) => [each.payee_project_name, each.quantity])).toEqual([
    ['城北店', 1],
    ['', 2],
  ])
})
