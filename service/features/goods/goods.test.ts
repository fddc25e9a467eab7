import { expect, test } from 'vitest'
import { type Reply, openCompany } from '../../testing'
import { counterparty } from '../../records/masterData/counterparties'
import { findOrCreateDefaultCategory } from '../../records/goods/productCategories'
import { product, warehouse } from '../../records/goods/products'

test('the picker offers the customer’s last price for each unit', () => {
  const { ask, book } = openCompany()
  const { id: warehouse_id } = book.first(warehouse)!
  const { id: pot } = book.save(product, {
    product_name: '花盆',
    category_id: findOrCreateDefaultCategory(book, 'producttype').id,
    unit: '个',
    sale_price: 10,
    sale_tax_rate: 13,
    bar_code: '690',
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 12,
    vice_unit_sale_price1: 110,
    opening: [{ warehouse_id, count: 40 }],
  })
  const [regular, other] = ['拾光', '云杉'].map(
    (customer_name) => book.save(counterparty, { customer_name }).id,
  )
  const line = { id: 0, product_id: pot, unit: '个', quantity: 2, sale_price: 8.5 }
  const sale = { op_type: 1, warehouse_id, payee_id: regular, date: '2026-03-10' }
  const secondChoice = { ...line, quantity: 1, sale_price: 3 }
  ask('StockService.SaveSales', { ...sale, product_data: [line, secondChoice] })
  const freeSample = { ...line, quantity: 1, sale_price: 0 }
  ask('StockService.SaveSales', { ...sale, product_data: [freeSample] })

  const prices = (action: string, fields: object) => {
    const [row] = ask(`StockService.${action}`, fields).ProductList as Reply[]
    return [row!.sale_price, ...row!.unit_list.map((unit: Reply) => unit.sale_price)]
  }
  expect(prices('SelectProduct', { payee_id: regular })).toEqual(['8.5', '8.5', '110'])
  const [row] = ask('StockService.SelectProduct', { payee_id: regular }).ProductList as Reply[]
  const taxRates = [row!, ...row!.unit_list].map((unit: Reply) => unit.sale_tax_rate)
  expect(taxRates).toEqual(['0', '0', '13'])
  expect(prices('SelectProductByBarcode', { payee_id: regular, bar_code: '690' })[0]).toBe('8.5')
  // A barcode may have been entered with spaces or dashes, as it is printed.
  ask('StockService.SaveProduct', { productId: pot, bar_code: '6 90-1 ' })
  expect(prices('SelectProductByBarcode', { payee_id: regular, bar_code: '6901' })[0]).toBe('8.5')
  expect(ask('StockService.SelectProductByBarcode', { bar_code: '690' }).ProductList).toEqual([])
  expect(prices('SelectProduct', { payee_id: other })).toEqual(['10', '10', '110'])
  // A price that was typed wrongly and taken back, and the price of a smaller box, aren't offered again.
  const boxes = { ...line, unit: '箱', sale_price: 100 }
  const mistake = { ...line, sale_price: 85 }
  const { id: salesId } = ask('StockService.SaveSales', { ...sale, product_data: [mistake, boxes] })
  ask('StockService.SalesPayment', { salesId, amount: 0 })
  expect(prices('SelectProduct', { payee_id: regular })).toEqual(['85', '85', '100'])
  const [{ id: refund_product_id }] = ask('StockService.GetSalesInfo', { salesId }).salesInfo.product_list
  const back = { op_type: 2, relation_id: salesId, product_data: [{ ...mistake, refund_product_id }] }
  ask('StockService.SaveSales', { ...sale, ...back })
  ask('StockService.SaveProduct', { productId: pot, vice_unit_ratio1: 24 })
  expect(prices('SelectProduct', { payee_id: regular })).toEqual(['8.5', '8.5', '110'])
  ask('StockService.SaveProduct', { productId: pot, unit: '只' })
  expect(prices('SelectProduct', { payee_id: regular })).toEqual(['8.5', '8.5', '110'])
  ask('UserService.SaveCompanyInfo', { sale_get_last_price: 2 })
  expect(prices('SelectProduct', { payee_id: regular })[0]).toBe('10')
})

test('outbound orders that aren’t sales offer the cost price', () => {
  const { ask, book } = openCompany()
  const { id: warehouse_id } = book.first(warehouse)!
  book.save(product, {
    product_name: '花盆',
    category_id: findOrCreateDefaultCategory(book, 'producttype').id,
    unit: '个',
    purchase_price: 4,
    cost_price: 3,
    bar_code: '690',
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 12,
    vice_unit_purchase_price1: 40,
    opening: [{ warehouse_id, count: 40 }],
  })
  const offered = (cost_type: number, action = 'SelectProduct', op_type = 6) => {
    ask('UserService.SaveCompanyInfo', { outbound_order_cost_type: cost_type })
    const [row] = ask(`StockService.${action}`, { op_type, bar_code: '690' }).ProductList as Reply[]
    return [row!.purchase_price, row!.unit_list[1].purchase_price]
  }
  expect(offered(1)).toEqual(['4', '48'])
  expect(offered(2, 'SelectProductByBarcode')).toEqual(['3', '36'])
  expect(offered(3)).toEqual(['0', '0'])
  expect(offered(3, 'SelectProduct', 0)).toEqual(['4', '40'])
})
