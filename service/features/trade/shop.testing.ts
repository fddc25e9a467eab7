import { Book, balance, company as companies } from '../../core'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { product, warehouse } from '../../records/goods/products'

// Opens a test company that sells and buys flower pots. There are 40 in stock, and one costs 6 yuan. The functions save, pay
// and load documents; `state` returns the balances of stock, money and debts.
export function openShop(settings: object = {}) {
  const opened = openCompany()
  const { book, db, company } = opened
  new Book(db, 0, book.actor).patch(companies, company.id, {
    inventory_in_out: 2,
    sales_minus: 2,
    sales_order_cost_type: 1,
    ...settings,
  })
  const stock = (action: string, fields: object = {}): Reply => opened.ask(`StockService.${action}`, fields)
  const typed = (category_type: string, category_name = '盆栽') =>
    (book.first(category, { category_type }) ?? book.save(category, { category_type, category_name })).id
  const warehouse_id = book.save(warehouse, { warehouse_name: '主仓' }).id
  const pot = book.save(product, {
    product_name: '花盆',
    category_id: typed('producttype'),
    unit: '个',
    sale_price: 10,
    purchase_price: 6,
    opening: [{ warehouse_id, count: 40 }],
  }).id
  const payee_id = book.save(counterparty, { customer_name: '拾光' }).id
  const paytype_id = book.first(account)!.id
  const head = { warehouse_id, payee_id, date: '2026-03-10' }
  const line = (quantity: number, more: object = {}) => ({
    id: 0,
    product_id: pot,
    unit: '个',
    quantity,
    sale_price: 10,
    purchase_price: 7,
    ...more,
  })
  const sell = (quantity: number, more: object = {}): number =>
    stock('SaveSales', { op_type: 1, ...head, product_data: [line(quantity)], ...more }).id
  const buy = (quantity: number, more: object = {}): number =>
    stock('SavePurchase', { op_type: 1, ...head, product_data: [line(quantity)], ...more }).id
  const sale = (salesId: number) => stock('GetSalesInfo', { salesId }).salesInfo as Reply
  const bought = (purchaseId: number) => stock('GetPurchaseInfo', { purchaseId }).purchaseInfo as Reply
  const paid = (amount: number | string, more: object = {}) => ({
    amount,
    paytype_id,
    category_id: typed('incometype'),
    date: '2026-03-10',
    account_period: '2026-04-10',
    ...more,
  })
  const receive = (salesId: number, amount: number | string, more: object = {}) =>
    stock('SalesPayment', { salesId, ...paid(amount, more) })
  const pay = (purchaseId: number, amount: number | string, more: object = {}) =>
    stock('PurchasePayment', {
      purchaseId,
      ...paid(amount, { category_id: typed('expendituretype'), ...more }),
    })
  const start = balance(book, 'account').amount
  const state = () => ({
    stock: balance(book, 'stock', { item: pot }).quantity,
    money: Math.round((balance(book, 'account').amount - start) * 100) / 100,
    owed: balance(book, 'receivable', { party: payee_id }).amount,
    owing: balance(book, 'payable', { party: payee_id }).amount,
  })
  return {
    ...opened,
    stock,
    typed,
    warehouse_id,
    pot,
    payee_id,
    paytype_id,
    head,
    line,
    sell,
    buy,
    sale,
    bought,
    paid,
    receive,
    pay,
    state,
  }
}
