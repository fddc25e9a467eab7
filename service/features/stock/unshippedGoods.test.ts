import { expect, test } from 'vitest'
import { balance } from '../../core'
import type { Reply } from '../../testing'
import { warehouse } from '../../records/goods/products'
import { openShop } from '../trade/shop.testing'

// Goods that were sold or bought, but haven't left or reached the warehouse yet, because the company ships and receives them in
// separate steps.

/** Opens a shop with four pumps, which have the serial numbers A to D. */
function openPumpShop() {
  const shop = openShop({ inventory_in_out: 1 })
  const { stock, typed, warehouse_id, line, sell, buy, receive, pay, sale, bought, book } = shop
  const pump: number = stock('SaveProduct', {
    product_name: '水泵',
    unit: '个',
    category_id: typed('producttype'),
    is_serial_number: 1,
    [`warehouse_stock_${warehouse_id}`]: 4,
    [`product_sn_${warehouse_id}`]: 'A,B,C,D',
  }).id
  const sides = {
    sales: {
      save: sell,
      close: receive,
      load: sale,
      revoke: 'RevokeSales',
      idField: 'salesId',
      codes: [1, 2],
    },
    purchase: {
      save: buy,
      close: pay,
      load: bought,
      revoke: 'RevokePurchase',
      idField: 'purchaseId',
      codes: [3, 4],
    },
  }
  /** Trades pumps with one order: functions for everything that can happen to it and to its returns. */
  function trade(name: keyof typeof sides, quantity: number) {
    const { save, close, load, revoke, idField, codes } = sides[name]
    const create = (count: number, fields: object, refund_product_id = 0) => {
      const id = save(0, { product_data: [line(count, { product_id: pump, refund_product_id })], ...fields })
      close(id, 0)
      return id
    }
    const order = create(quantity, {})
    const returns: number[] = []
    const waiting = (id: number): number => load(id).product_list[0].balance
    const move = (id: number, serials: string) => {
      const { op_type, product_list } = load(id)
      const field = `stock_inout_sn_${product_list[0].id}_${pump}`
      stock('StockInOut', { op_type: codes[op_type - 1], data_id: id, [field]: serials })
    }
    return {
      move: (serials: string) => move(order, serials),
      reopen: (index: number) => stock(revoke, { [idField]: returns[index] }),
      close: (index: number) => close(returns[index]!, 0),
      sendBack: (count: number) =>
        returns.push(create(count, { op_type: 2, relation_id: order }, load(order).product_list[0].id)),
      moveBack: (index: number, serials: string) => move(returns[index]!, serials),
      waiting: () => [order, ...returns].map(waiting),
      /** Whether the lists mark the order and its returns as waiting. */
      marks: () =>
        [1, 2].flatMap((op_type) => {
          const list = name === 'sales' ? 'SalesList' : 'PurchaseList'
          const rows: Reply[] = stock(`Get${list}`, { op_type, pageSize: 99, pageIndex: 1 })[list]
          return rows.toReversed().map((row) => !row.is_stock_out)
        }),
    }
  }
  return { ...shop, pump, trade, pumps: () => balance(book, 'stock', { item: pump }).quantity }
}
type Trade = ReturnType<ReturnType<typeof openPumpShop>['trade']>

test.each<[when: string, events: (order: Trade) => void, waiting: number[], pumpsNow: number]>([
  ['before anything was shipped', (order) => order.sendBack(3), [0, 0], 4],
  ['in part, before anything was shipped', (order) => order.sendBack(1), [2, 0], 4],
  ['after a part was shipped', (order) => (order.move('A'), order.sendBack(3)), [0, 1], 3],
  ['after everything was shipped', (order) => (order.move('A,B,C'), order.sendBack(3)), [0, 3], 1],
  [
    'several times',
    (order) => (order.move('A'), order.sendBack(1), order.sendBack(2), order.moveBack(1, 'A')),
    [0, 0, 0],
    4,
  ],
  [
    'by a return that is revoked and closed again',
    (order) => (order.move('A'), order.sendBack(3), order.moveBack(0, 'A'), order.reopen(0), order.close(0)),
    [0, 0],
    4,
  ],
])('a sale that is returned %s only moves the goods that it has to', (_, events, waiting, pumpsNow) => {
  const { trade, pumps } = openPumpShop()
  const order = trade('sales', 3)
  events(order)
  expect([order.waiting(), pumps()]).toEqual([waiting, pumpsNow])
  expect(order.marks()).toEqual(waiting.map((quantity) => quantity > 0))
})

test('a customer who has got a part of his order can send back a piece and get another one', () => {
  const { trade, pumps } = openPumpShop()
  const order = trade('sales', 3)
  order.move('A')
  order.sendBack(1)
  expect(order.waiting()).toEqual([1, 0])
  order.moveBack(0, 'A')
  expect([order.waiting(), pumps()]).toEqual([[2, 0], 4])
  expect(() => order.moveBack(0, 'A')).toThrow('最多可以选择0个序列号')
  order.move('B,C')
  expect([order.waiting(), pumps()]).toEqual([[0, 0], 2])
})

test('goods are shipped as the page has shown them, or not at all', () => {
  const { stock, sell, receive, sale, line, state } = openShop({ inventory_in_out: 1 })
  const salesId = sell(5)
  receive(salesId, 0)
  const ship = ({ revision }: Reply) =>
    stock('StockInOut', { op_type: 1, data_id: salesId, seen: `${salesId}:${revision}` })
  const changed = '该数据已被修改,请返回刷新后再操作'
  const five = sale(salesId)
  const product_data = [line(2, { refund_product_id: five.product_list[0].id })]
  const returnId = sell(0, { op_type: 2, relation_id: salesId, product_data })
  receive(returnId, 0)
  expect(() => ship(five)).toThrow(changed)
  const three = sale(salesId)
  stock('RevokeSales', { salesId: returnId })
  expect(() => ship(three)).toThrow(changed)
  ship(sale(salesId))
  expect(state().stock).toBe(35)
})

test('a purchase that is returned before it arrived receives and sends nothing', () => {
  const { trade, pumps } = openPumpShop()
  const order = trade('purchase', 3)
  order.move('E')
  order.sendBack(3)
  expect(order.waiting()).toEqual([0, 1])
  order.moveBack(0, 'E')
  expect([order.waiting(), order.marks(), pumps()]).toEqual([[0, 0], [false, false], 4])
})

test("goods that wait to be shipped can't be sold again, unless the company allows it", () => {
  const shop = openShop({ inventory_in_out: 1 })
  const { stock, sell, receive, buy, pay, sale, line, head, warehouse_id, state, book } = shop
  const change = (fields: object) => shop.ask('UserService.SaveCompanyInfo', fields)
  const offered = (op_type_name = '销售出货产品选择') =>
    Number(stock('SelectProduct', { warehouse_id, op_type_name }).ProductList[0].stock_count)
  const sold = sell(30)
  receive(sold, 0)
  expect([state().stock, offered(), offered('盘点产品选择')]).toEqual([40, 10, 40])

  const message = '[花盆]在主仓的库存不足,现有40,其中30待出库'
  const next = sell(11)
  expect(sale(next).product_list[0].stock_count).toBe(10)
  expect(() => receive(next, 0)).toThrow(message)
  const outbound = { ...head, product_data: [line(11)] }
  expect(() => stock('SaveOutbound', outbound)).toThrow(message)
  // The sale itself can be shipped, and closed again. Other movements only need the goods to be there.
  stock('RevokeSales', { salesId: sold })
  receive(sold, 0)
  const shopId = book.save(warehouse, { warehouse_name: '门店' }).id
  stock('SaveAllocation', { ...head, to_warehouse_id: shopId, product_data: [line(10)] })
  expect(offered()).toBe(0)
  stock('StockInOut', { op_type: 1, data_id: sold })
  expect([offered(), balance(book, 'reserved').quantity]).toEqual([0, 0])

  // Companies that have switched off the stock steps ship nothing later.
  change({ inventory_in_out: 2 })
  pay(buy(20), 0)
  change({ inventory_in_out: 1 })
  receive(sell(15), 0)
  change({ inventory_in_out: 2 })
  expect(offered()).toBe(20)
  change({ sales_minus: 1 })
  receive(sell(6), 0)
  expect([state().stock, offered()]).toEqual([24, 14])
})
