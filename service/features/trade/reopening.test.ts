import { expect, test } from 'vitest'
import { auditSetting, balance } from '../../core'
import { product, warehouse } from '../../records/goods/products'
import { closeAndMoveGoods } from '../../records/deals/closeDocument'
import { tradeSides } from '../../records/deals/tradeSides'
import { openShop } from './shop.testing'

// Orders that are reopened, corrected and closed again. Goods that were shipped or received stay where they are
// meanwhile. If the company uses no stock steps, goods move with the closing, and so they move back.

/** Opens a shop that has sold and shipped 10 of its 40 pots. */
function openWithShippedSale({ shipsAtOnce = false } = {}) {
  const shop = openShop({ inventory_in_out: shipsAtOnce ? 2 : 1 })
  const { stock, sell, receive, sale, book, pot, head, line, typed } = shop
  const salesId = sell(10)
  receive(salesId, 0)
  if (!shipsAtOnce) stock('StockInOut', { op_type: 1, data_id: salesId })
  return {
    ...shop,
    salesId,
    soil: book.save(product, { product_name: '花土', unit: '个', category_id: typed('producttype') }).id,
    otherWarehouse: book.save(warehouse, { warehouse_name: '门店' }).id,
    lineId: sale(salesId).product_list[0].id as number,
    /** Saves the reopened sale with other goods. */
    correct: (quantity: number, fields: object = {}, head2: object = {}) =>
      stock('SaveSales', { salesId, ...head, ...head2, product_data: [line(quantity, fields)] }),
    /** Pots in stock, pots that are reserved, and how many the sale still has to ship. */
    pots: () => [
      balance(book, 'stock', { item: pot }).quantity,
      balance(book, 'reserved', { item: pot }).quantity,
      sale(salesId).product_list[0].balance as number,
    ],
  }
}
type Shop = ReturnType<typeof openWithShippedSale>

test.each<
  [what: string, correct: (shop: Shop) => unknown, whileOpen: number, closed: number[], atOnce: number]
>([
  ['nothing', () => {}, 30, [30, 0, 0], 30],
  ['the price', ({ correct, lineId }) => correct(10, { id: lineId, sale_price: 9 }), 30, [30, 0, 0], 30],
  ['a line that was entered again', ({ correct }) => correct(10, { sale_price: 9 }), 30, [30, 0, 0], 30],
  ['a higher quantity', ({ correct, lineId }) => correct(12, { id: lineId }), 30, [30, 2, 2], 28],
  ['a lower quantity', ({ correct, lineId }) => correct(7, { id: lineId }), 33, [33, 0, 0], 33],
  [
    'the warehouse',
    ({ correct, lineId, otherWarehouse }) => correct(10, { id: lineId }, { warehouse_id: otherWarehouse }),
    40,
    [40, 10, 10],
    30,
  ],
  [
    'the product',
    ({ correct, lineId, soil }) => correct(10, { id: lineId, product_id: soil }),
    40,
    [40, 0, 10],
    40,
  ],
])(
  'a delivered sale that is reopened to correct %s ships only what it has to',
  (_, correct, whileOpen, closed, atOnce) => {
    for (const shipsAtOnce of [false, true]) {
      const shop = openWithShippedSale({ shipsAtOnce })
      shop.ask('UserService.SaveCompanyInfo', { sales_minus: 1 })
      shop.stock('RevokeSales', { salesId: shop.salesId })
      expect(shop.pots().slice(0, 2)).toEqual([shipsAtOnce ? 40 : 30, 0])
      expect(shop.sale(shop.salesId).product_list[0].stock_count).toBe(40) // it can still contain all of them
      correct(shop)
      expect(shop.pots().slice(0, 2)).toEqual([shipsAtOnce ? 40 : whileOpen, 0])
      shop.receive(shop.salesId, 0)
      if (shipsAtOnce) expect(shop.pots()).toEqual([atOnce, 0, 0])
      else expect(shop.pots()).toEqual(closed)

      shop.stock('RevokeSales', { salesId: shop.salesId })
      shop.stock('DeleteSales', { salesId: shop.salesId })
      expect(balance(shop.book, 'stock', { item: shop.pot }).quantity).toBe(40)
      expect(balance(shop.book, 'reserved').quantity).toBe(0)
    }
  },
)

test.each([1, 2])(
  'the price of a purchase can be corrected after its goods were sold, also with approvals (inventory_in_out %i)',
  (inventory_in_out) => {
    const { buy, pay, sell, receive, stock, head, line, state, book, bought } = openShop({ inventory_in_out })
    const ship = (op_type: number, data_id: number) =>
      inventory_in_out === 1 && stock('StockInOut', { op_type, data_id })
    const purchaseId = buy(10, { product_data: [line(10, { purchase_price: 145 })] })
    pay(purchaseId, 0)
    ship(3, purchaseId)
    const salesId = sell(48)
    receive(salesId, 0)
    ship(1, salesId)

    const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
    book.save(auditSetting, { workflow_type: 12, audit_mode: 1, audit_user_list: user_list })
    const [{ id }] = bought(purchaseId).product_list
    const correct = (quantity: number) =>
      stock('SavePurchase', {
        purchaseId,
        ...head,
        product_data: [line(quantity, { id, purchase_price: 14.5 })],
      })
    stock('RevokePurchase', { purchaseId })
    expect(() => correct(7)).toThrow('库存不足,现有2')
    correct(10)
    expect(state()).toMatchObject({ stock: 2, owing: 0 })
    stock('AuditPurchase', { purchaseId, auditType: 1 })
    pay(purchaseId, 0)
    expect(state()).toMatchObject({ stock: 2, owing: 145 })
    // Reports value the goods at the corrected price. The opening stock is worth 240 yuan.
    expect(stock('InboundSummary', { keyword: '花盆' }).total_price).toBe('385.00')
  },
)

test('goods of a reopened order that was never approved stay in stock until it is approved and closed', () => {
  const { sell, stock, book, state } = openShop()
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 11, audit_mode: 1, audit_user_list: user_list })
  const salesId = sell(4)
  closeAndMoveGoods(book, tradeSides.sales, book.get(tradeSides.sales.kind, salesId))
  stock('RevokeSales', { salesId })
  stock('AuditSales', { salesId, auditType: 1 })
  expect(state().stock).toBe(40)
})
