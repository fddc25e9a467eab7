import { beforeEach, expect, test } from 'vitest'
import { type Rights, clearDatasets, dryRun, periodLock, periodLockTypes, rightsFor } from '../../core'
import { type TestCompany, type Reply, openCompany } from '../../testing'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { warehouse } from '../../records/goods/products'
import { removeSurplusSerials, countSurplusSerials } from '../../records/goods/serialNumbers'

let opened: TestCompany
let ask: TestCompany['ask']
let [main, shop, pot, fridge, payee_id] = [0, 0, 0, 0, 0]

const refusal = (action: string, fields: object, by = ask) => {
  try {
    by(action, fields)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}
const save = (action: string, fields: object): number => ask(`StockService.${action}`, fields).id
const stock = (productId: number, warehouse_id = 0): number =>
  ask('StockService.UpdateProductStockCount', { productId, warehouse_id }).stock_count
const rows = (action: string, list: string, fields = {}): Reply[] =>
  ask(`StockService.${action}`, fields)[list]
const listSerials = (fields = {}) =>
  rows('GetProductSNList', 'ProductSNList', fields)
    .map((each) => each.serial_number)
    .toSorted()

beforeEach(() => {
  opened = openCompany()
  ;({ ask } = opened)
  const { book } = opened
  main = book.save(warehouse, { warehouse_name: '主仓', sort_id: 1 }).id
  shop = book.save(warehouse, { warehouse_name: '门店', sort_id: 2 }).id
  payee_id = book.first(counterparty)!.id
  const { id: category_id } = book.save(category, { category_type: 'producttype', category_name: '日用' })
  const commonFields = { category_id, unit: '个', sale_price: 20, purchase_price: 12.5 }
  pot = save('SaveProduct', { ...commonFields, product_name: '花盆', [`warehouse_stock_${main}`]: 10 })
  fridge = save('SaveProduct', {
    ...commonFields,
    product_name: '冰箱',
    is_serial_number: 1,
    [`warehouse_stock_${main}`]: 2,
    [`product_sn_${main}`]: 'A1,A2',
  })
})

const line = (product_id: number, quantity: number, more = {}) => ({
  id: 0,
  product_id,
  unit: '个',
  quantity,
  ...more,
})
const order = (...product_data: object[]) => ({
  warehouse_id: main,
  payee_id,
  date: '2026-03-10',
  product_data,
})

test('an inbound order is received by stock steps, is locked by them, and can be edited after they are revoked', () => {
  const inboundId = save(
    'SaveInbound',
    order(line(pot, 3, { purchase_price: 10, tax_rate: 13 }), line(fridge, 1)),
  )
  const info = () => ask('StockService.GetInboundInfo', { inboundId }).inboundInfo
  const { order_no } = info()
  save('SaveInbound', { inboundId, order_no: 'QR1' })
  expect(info()).toMatchObject({
    order_no,
    amount: '33.90',
    quantity: 4,
    order_status_cn: '待入库',
    product_list: [
      { balance: 3, stock_count: 10 },
      { balance: 1, is_serial_number: 1 },
    ],
    action_list: { edit: '1', delete: '1', stock_in: '1', stock_out: '0', revoke: '0' },
  })
  expect(stock(pot)).toBe(10)
  const step = { op_type: 5, data_id: inboundId }
  ask('StockService.StockInOut', step)
  expect([stock(pot), info().order_status_cn]).toEqual([13, '部分入库'])
  expect(refusal('StockService.StockInOut', step)).toBe('请选择序列号')
  const [, { id }] = info().product_list
  ask('StockService.StockInOut', { ...step, [`stock_inout_sn_${id}_${fridge}`]: 'B1,,' })
  expect(info()).toMatchObject({
    order_status_cn: '已成交',
    product_sn_flow: [{ product_name: '冰箱', serial_number: 'B1' }],
    action_list: { edit: '0', delete: '0', stock_in: '0', revoke: '1' },
  })
  expect(refusal('StockService.StockInOut', step)).toBe('该订单已全部出入库')
  expect(refusal('StockService.DeleteInbound', { inboundId })).toBe('该其它入库单已入库,请先更改状态')

  ask('StockService.RevokeInbound', { inboundId })
  expect([stock(pot), stock(fridge), listSerials()]).toEqual([10, 2, ['A1', 'A2']])
  ask('StockService.DeleteInbound', { inboundId })
  expect(rows('GetInboundList', 'InboundList')).toEqual([])
})

test('without stock steps goods move when the order is saved, except for orders saved when steps were required', () => {
  const inboundId = save('SaveInbound', order(line(pot, 3)))
  ask('UserService.SaveCompanyInfo', { inventory_in_out: 2, sales_minus: 2 })
  ask('StockService.SaveInbound', { ...order(line(pot, 3)), inboundId, remark: '周五到货' })
  expect([stock(pot), rows('GetInboundList', 'InboundList')[0]!.order_status_cn]).toEqual([10, '待入库'])
  ask('StockService.DeleteInbound', { inboundId })
  const outboundId = save('SaveOutbound', order(line(pot, 4)))
  expect([stock(pot, main), rows('GetOutboundList', 'OutboundList')[0]!.order_status_cn]).toEqual([
    6,
    '已成交',
  ])
  expect(refusal('StockService.SaveOutbound', order(line(pot, 7)))).toBe('[花盆]在主仓的库存不足,现有6')
  expect(refusal('StockService.SaveOutbound', order(line(pot, -7)))).toBe('[花盆]数量不能小于0')
  ask('StockService.RevokeOutbound', { outboundId })
  ask('StockService.SaveOutbound', { ...order(line(pot, 5)), outboundId })
  expect(stock(pot)).toBe(5)
  // If steps are required again, saving an order no longer moves its goods.
  ask('StockService.RevokeOutbound', { outboundId })
  ask('UserService.SaveCompanyInfo', { inventory_in_out: 1 })
  ask('StockService.SaveOutbound', { outboundId, remark: '周五发货' })
  expect(stock(pot)).toBe(10)
})

test('without stock steps goods move on the date of their order, but not later than today', () => {
  ask('UserService.SaveCompanyInfo', { inventory_in_out: 2, sales_minus: 2 })
  const trade = (side: 'Sales' | 'Purchase', date: string, quantity: number) => {
    const id = save(`Save${side}`, {
      ...order(line(pot, quantity, { sale_price: 20, purchase_price: 12 }), line(fridge, 1)),
      op_type: 1,
      date,
    })
    ask(`StockService.${side}Payment`, { [side === 'Sales' ? 'salesId' : 'purchaseId']: id, amount: 0 })
    return id
  }
  const places = { warehouse_id: main, to_warehouse_id: shop }
  const sold = trade('Sales', '2026-02-25', 10)
  trade('Purchase', '2026-02-20', 5)
  trade('Sales', '2026-04-01', 1)
  save('SaveInbound', { ...order(line(pot, 2)), date: '2026-02-21' })
  save('SaveOutbound', { ...order(line(pot, 1)), date: '2026-02-22' })
  save('SaveAllocation', { ...places, date: '2026-02-28', product_data: [line(pot, 4)] })
  /** Each movement in the main warehouse, the latest first, with the stock after it. */
  const journal = () =>
    rows('GetStockInventory', 'ProductList', { warehouse_id: main, keyword: '花盆' }).map((each) => [
      each.inbound_count - each.outbound_count,
      each.warehouse_stock_count,
    ])
  const february = { start_time: '2026-02-01', end_time: '2026-02-28', keyword: '花盆' }
  const moved = () => [
    ask('StockService.InboundSummary', february).total_quantity,
    ask('StockService.OutboundSummary', february).total_quantity,
  ]
  // The opening stock was entered on 2026-03-15. It is there from the beginning.
  const opening = [10, 2]
  expect(journal()).toEqual([[-1, 1], opening, [-4, 2], [-10, 6], [-1, 16], [2, 17], [5, 15]])
  expect(moved()).toEqual([7, 11])
  // The fridges of these orders still wait for their serial numbers.
  expect(ask('StockService.GetStockInventory', { keyword: '冰箱' }).total_outbound_count).toBe(0)
  // A corrected date also applies to the goods.
  ask('StockService.SaveRemark', { data_type: 1, data_id: sold, date: '2026-03-02' })
  expect(moved()).toEqual([7, 1])
  expect(journal()).toEqual([[-1, 1], opening, [-10, 2], [-4, 12], [-1, 16], [2, 17], [5, 15]])
})

test('rejects stock steps and postings for records that were changed meanwhile', () => {
  const changed = '该数据已被修改,请返回刷新后再操作'
  const inboundId = save('SaveInbound', order(line(pot, 3)))
  const seen = ({ id, revision }: Reply) => ({ seen: `${id}:${revision}` })
  const before = seen(ask('StockService.GetInboundInfo', { inboundId }).inboundInfo)
  ask('StockService.SaveInbound', { ...order(line(pot, 30)), inboundId })
  expect(refusal('StockService.StockInOut', { op_type: 5, data_id: inboundId, ...before })).toBe(changed)
  const product_data = [line(pot, 10, { actual_quantity: 9 })]
  const take = { warehouse_id: main, date: '2026-03-10', product_data }
  const checkId = save('SaveCheck', take)
  const uncorrected = seen(ask('StockService.GetCheckInfo', { checkId }).checkInfo)
  ask('StockService.SaveCheck', { ...take, checkId, remark: '复核' })
  expect(refusal('StockService.CheckPosting', { checkId, ...uncorrected })).toBe(changed)
  expect(stock(pot)).toBe(10)
})

test('hides prices from users without the right to see them', () => {
  const clerk = opened.addUser(
    rightsFor(['stock_outbound_list', 'stock_check', 'stock_purchase_bill'], ['show', 'view']),
  )
  const outboundId = save('SaveOutbound', order(line(pot, 1, { purchase_price: 9 })))
  const seen = clerk.ask('StockService.GetOutboundInfo', { outboundId }).outboundInfo
  expect([seen.amount, seen.product_list[0].purchase_price, seen.quantity]).toEqual(['', '', 1])
  const checkId = save('SaveCheck', order(line(pot, 1, { actual_quantity: 1 })))
  save('SavePurchaseBill', line(pot, 1, { purchase_price: 9 }))
  const [counted] = clerk.ask('StockService.GetCheckInfo', { checkId }).checkInfo.product_list
  const [wanted] = clerk.ask('StockService.GetPurchaseBillList').PurchaseBillList
  expect([counted.sale_price, wanted.purchase_price, wanted.amount]).toEqual(['', '', ''])
  expect(refusal('StockService.StockInOut', { op_type: 6, data_id: outboundId }, clerk.ask)).toBe(
    '暂无该权限',
  )
})

test('a stocktake changes the stock only when it is posted', () => {
  const product_data = [line(pot, 10, { actual_quantity: 7.5 }), line(fridge, 2, { actual_quantity: 3 })]
  const checkId = save('SaveCheck', { warehouse_id: main, date: '2026-03-10', product_data })
  expect(ask('StockService.GetCheckInfo', { checkId }).checkInfo).toMatchObject({
    quantity: 10.5,
    profit_quantity: 1,
    loss_quantity: -2.5,
    status: '未过账',
    action_list: { posting: '1', revoke_posting: '0', edit: '1', delete: '1' },
  })
  expect(stock(pot)).toBe(10)
  ask('StockService.CheckPosting', { checkId })
  expect([stock(pot), stock(fridge)]).toEqual([7.5, 3])
  expect(refusal('StockService.CheckPosting', { checkId })).toBe('该盘点已过账')
  expect(refusal('StockService.DeleteCheck', { checkId })).toBe('该盘点已过账,请先撤销过账')
  expect(refusal('StockService.SaveCheck', { checkId, product_data })).toBe('该盘点已过账,请先撤销过账')
  ask('StockService.RevokePosting', { checkId })
  expect([stock(pot), stock(fridge)]).toEqual([10, 2])
})

test('a stocktake that is still to be posted can be moved out of a locked month or deleted', () => {
  const counted = (goods: number, quantity: number) => ({
    warehouse_id: main,
    date: '2026-03-10',
    product_data: [line(goods, quantity, { actual_quantity: quantity - 1 })],
  })
  const takes = [counted(pot, 10), counted(fridge, 2), counted(pot, 10)]
  const [posted, moved, deleted] = takes.map((take) => save('SaveCheck', take))
  ask('StockService.CheckPosting', { checkId: posted })
  ask('FinanceService.SaveAccountSealDate', { date: '2026-03-12' })
  expect(refusal('StockService.CheckPosting', { checkId: moved })).toContain('已封账')
  ask('StockService.SaveCheck', { ...takes[1], checkId: moved, date: '2026-03-12' })
  ask('StockService.CheckPosting', { checkId: moved })
  ask('StockService.DeleteCheck', { checkId: deleted })
  expect(refusal('StockService.RevokePosting', { checkId: posted })).toContain('已封账')
})

/** Saves that someone has counted pots, of which the books had `inBooks`. Returns the id of the stocktake. */
const count = (inBooks: number, actual_quantity: number) =>
  save('SaveCheck', {
    warehouse_id: main,
    date: '2026-03-10',
    product_data: [line(pot, inBooks, { actual_quantity })],
  })
const post = (checkId: number) => ask('StockService.CheckPosting', { checkId })
const revoke = (checkId: number) => ask('StockService.RevokePosting', { checkId })
const takeOut = (quantity: number) =>
  save('SaveAllocation', { ...order(line(pot, quantity)), to_warehouse_id: shop })

// There are 10 pots in the books, but only 8 on the shelf.
test.each<[when: string, events: () => unknown, potsOnShelf: number]>([
  ['before one of them was posted', () => [count(10, 8), count(10, 8)].forEach(post), 8],
  [
    'and goods left before the postings',
    () => {
      const takes = [count(10, 8), count(10, 8)]
      takeOut(3)
      takes.forEach(post)
    },
    5,
  ],
  [
    'and the second count was entered only after the posting of the first, and a sale',
    () => {
      post(count(10, 8))
      takeOut(3)
      post(count(10, 8))
    },
    5,
  ],
  ['and the second one is right', () => [count(10, 8), count(10, 7)].forEach(post), 7],
  ['and one more was lost since the first posting', () => [[10, 8], [8, 7]].forEach(([a, b]) => post(count(a!, b!))), 7], // prettier-ignore
  [
    'and the first count is revoked',
    () => {
      const [first, second] = [count(10, 8), count(10, 8)] as const
      post(first)
      post(second)
      expect(refusal('StockService.RevokePosting', { checkId: first })).toBe(
        '[花盆]之后又盘点过,请先撤销2026-03-10盘点的过账',
      )
      const { action_list } = ask('StockService.GetCheckInfo', { checkId: first }).checkInfo
      expect(action_list.revoke_posting).toBe('0')
      revoke(second)
      revoke(first)
      post(second)
    },
    8,
  ],
])('a loss that two people have counted is deducted once: %s', (_, events, potsOnShelf) => {
  events()
  expect(stock(pot, main)).toBe(potsOnShelf)
})

test('a stocktake in boxes is calculated in pieces', () => {
  ask('StockService.SaveProduct', {
    productId: pot,
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 12,
    [`warehouse_stock_${main}`]: 601,
  })
  const { stock_count } = ask('StockService.SelectProduct', { warehouse_id: main }).ProductList.find(
    ({ id }: Reply) => id === pot,
  ).unit_list[1]
  const take = (actual_quantity: number | string) => {
    const product_data = [line(pot, stock_count, { unit: '箱', actual_quantity })]
    const checkId = save('SaveCheck', { warehouse_id: main, date: '2026-03-10', product_data })
    ask('StockService.CheckPosting', { checkId })
    const stockCounted = stock(pot)
    ask('StockService.RevokePosting', { checkId })
    return stockCounted
  }
  expect([take(50), take(stock_count)]).toEqual([600, 601])
  // The whole stock can be transferred without leaving a fraction of a piece.
  ask('StockService.SaveAllocation', {
    ...order(line(pot, stock_count, { unit: '箱' })),
    to_warehouse_id: shop,
  })
  expect([stock(pot, main), stock(pot, shop)]).toEqual([0, 601])
})

test('a product in two lines of a stocktake is compared with the books once', () => {
  const product_data = [line(pot, 10, { actual_quantity: 4 }), line(pot, 10, { actual_quantity: 6 })]
  const checkId = save('SaveCheck', { warehouse_id: main, date: '2026-03-10', product_data })
  const info = () => ask('StockService.GetCheckInfo', { checkId }).checkInfo
  expect(info()).toMatchObject({
    profit_quantity: 6,
    loss_quantity: -6,
    product_list: [{ quantity: 10 }, { quantity: 0 }],
  })
  ask('StockService.CheckPosting', { checkId })
  expect(stock(pot)).toBe(10)
})

test('a transfer moves stock from one warehouse to another', () => {
  const places = { warehouse_id: main, to_warehouse_id: shop, date: '2026-03-10' }
  const allocationId = save('SaveAllocation', { ...places, product_data: [line(pot, 4)] })
  expect([stock(pot, main), stock(pot, shop), stock(pot)]).toEqual([6, 4, 10])
  const { product_list } = ask('StockService.GetAllocationInfo', { allocationId }).allocationInfo
  // The quantity that was already moved counts as available when the transfer is edited.
  expect(product_list[0]).toMatchObject({ stock_count: 10, quantity: 4 })
  ask('StockService.SaveAllocation', {
    allocationId,
    product_data: [{ id: product_list[0].id, quantity: 10 }],
  })
  expect([stock(pot, main), stock(pot, shop)]).toEqual([0, 10])
  expect(
    refusal('StockService.SaveAllocation', {
      ...places,
      to_warehouse_id: main,
      product_data: [line(pot, 1)],
    }),
  ).toBe('调出仓库和调入仓库不能相同')
  expect(refusal('StockService.SaveAllocation', { ...places, product_data: [line(pot, 1)] })).toBe(
    '[花盆]调拨数量不能大于库存',
  )
  expect(refusal('StockService.SaveAllocation', { ...places, product_data: [line(pot, -1)] })).toBe(
    '[花盆]数量不能小于0',
  )
  ask('StockService.DeleteAllocation', { allocationId })
  expect([stock(pot, main), stock(pot, shop)]).toEqual([10, 0])
})

test('switching serial numbers on or off doesn’t change the stock, and new numbers are assigned to existing pieces', () => {
  ask('UserService.SaveCompanyInfo', { inventory_in_out: 2 })
  // The form empties its rows when the switch changes, and sends what was entered after that.
  const switched = (is_serial_number: 0 | 1, counts: [number, number] = [0, 0], serials = ['', '']) =>
    refusal('StockService.SaveProduct', {
      productId: pot,
      is_serial_number,
      ...Object.fromEntries(
        [main, shop].flatMap((place, index) => [
          [`warehouse_stock_${place}`, counts[index]],
          [`product_sn_${place}`, serials[index]],
        ]),
      ),
    })
  const there = () => [stock(pot, main), stock(pot, shop), ...listSerials({ product_id: pot })]
  expect([switched(1, [2, 0], ['P1,P2', '']), there()]).toEqual(['', [10, 0, 'P1', 'P2']])
  expect([switched(0), there()]).toEqual(['', [10, 0, 'P1', 'P2']])

  save('SaveInbound', order(line(pot, 30)))
  const places = { warehouse_id: main, to_warehouse_id: shop, date: '2026-03-10' }
  ask('StockService.SaveAllocation', { ...places, product_data: [line(pot, 5)] })
  expect(switched(1, [0, 6], ['', 'S1,S2,S3,S4,S5,S6'])).toContain('在门店有5件库存未登记序列号')
  expect([switched(1, [2, 1], ['P2,P3', 'S1']), there()]).toEqual(['', [35, 5, 'P1', 'P2', 'P3', 'S1']])
  expect(switched(0, [12, 0])).toBe('[花盆]在主仓现有库存35,要改成别的数量请做库存盘点')
  expect([switched(0, [35, 5]), there().slice(0, 2)]).toEqual(['', [35, 5]])
})

test('shipping goods without serial numbers explains where to add them', () => {
  ask('StockService.SaveProduct', { productId: pot, is_serial_number: 1 })
  const data_id = save('SaveOutbound', order(line(pot, 2)))
  const step = { op_type: 6, data_id }
  expect(refusal('StockService.StockInOut', step)).toContain('[花盆]的库存还没有序列号')
  ask('StockService.SaveSerialNumber', { product_id: pot, warehouse_id: main, serial_number: 'P1,P2' })
  expect(refusal('StockService.StockInOut', step)).toBe('请选择序列号')
})

test('deleting a product deletes its unused serial numbers', () => {
  ask('StockService.DeleteProduct', { productId: fridge })
  ask('StockService.DeleteProductEntirely', { productId: fridge })
  expect(listSerials()).toEqual([])
})

test('after clearing documents, a product has as many serial numbers as pieces, and removed ones can be used again', () => {
  const found = [line(fridge, 2, { actual_quantity: 3 })]
  const checkId = save('SaveCheck', { warehouse_id: main, date: '2026-03-10', product_data: found })
  ask('StockService.CheckPosting', { checkId })
  ask('StockService.SaveSerialNumber', { product_id: fridge, warehouse_id: main, serial_number: 'C1' })
  const move = (side: 'Inbound' | 'Outbound', serial: string) => {
    const id = save(`Save${side}`, order(line(fridge, 1)))
    const name = side === 'Inbound' ? 'inbound' : 'outbound'
    const [row] = ask(`StockService.Get${side}Info`, { [`${name}Id`]: id })[`${name}Info`].product_list
    const step = { op_type: side === 'Inbound' ? 5 : 6, data_id: id }
    ask('StockService.StockInOut', { ...step, [`stock_inout_sn_${row.id}_${fridge}`]: serial })
  }
  move('Inbound', 'B1')
  move('Outbound', 'A1')
  // A surplus of serial numbers that existed before the clearing stays.
  const less = [line(fridge, 4, { actual_quantity: 3 })]
  const short = save('SaveCheck', { warehouse_id: main, date: '2026-03-11', product_data: less })
  ask('StockService.CheckPosting', { checkId: short })
  const serialsBefore = listSerials({ status: 1 })
  const surplus = countSurplusSerials(opened.book)
  clearDatasets(opened.book, ['timing'])
  removeSurplusSerials(opened.book, { except: surplus })
  expect(listSerials({ status: 1 })).toEqual(serialsBefore)
  clearDatasets(opened.book, ['stock'])
  removeSurplusSerials(opened.book)
  expect([stock(fridge), listSerials()]).toEqual([2, ['A1', 'A2']])
  for (const serial of ['B1', 'C1']) move('Inbound', serial)
  expect([stock(fridge), listSerials({ status: 1 })]).toEqual([4, ['A1', 'A2', 'B1', 'C1']])
})

test('two products can have the same serial number', () => {
  const { id: category_id } = opened.book.first(category, { category_type: 'producttype' })!
  const freezer = save('SaveProduct', {
    product_name: '冰柜',
    category_id,
    unit: '台',
    is_serial_number: 1,
    [`warehouse_stock_${main}`]: 1,
    [`product_sn_${main}`]: 'A1',
  })
  const outboundId = save('SaveOutbound', order(line(fridge, 1)))
  const [{ id }] = ask('StockService.GetOutboundInfo', { outboundId }).outboundInfo.product_list
  const step = { op_type: 6, data_id: outboundId }
  ask('StockService.StockInOut', { ...step, [`stock_inout_sn_${id}_${fridge}`]: 'A1' })
  const serialsInStock = (product_id: number) => listSerials({ product_id, status: 1 })
  expect([serialsInStock(fridge), serialsInStock(freezer)]).toEqual([['A2'], ['A1']])
  // If the opening stock is changed to 0, its serial numbers are removed.
  ask('StockService.SaveProduct', {
    productId: freezer,
    [`warehouse_stock_${main}`]: 0,
    [`product_sn_${main}`]: '',
  })
  expect(serialsInStock(freezer)).toEqual([])
})

test('a transferred piece can be sold by any serial number that it may have', () => {
  const places = { warehouse_id: main, to_warehouse_id: shop, date: '2026-03-10' }
  ask('StockService.SaveAllocation', { ...places, product_data: [line(fridge, 1)] })
  // The transfer doesn't record which of the two was moved. Either can be sold in the shop, but not both.
  const inStock = (warehouse_id: number) => listSerials({ product_id: fridge, warehouse_id, status: 1 })
  expect([inStock(main), inStock(shop)]).toEqual([
    ['A1', 'A2'],
    ['A1', 'A2'],
  ])
  const outboundId = save('SaveOutbound', { ...order(line(fridge, 1)), warehouse_id: shop })
  const [{ id }] = ask('StockService.GetOutboundInfo', { outboundId }).outboundInfo.product_list
  ask('StockService.StockInOut', {
    op_type: 6,
    data_id: outboundId,
    [`stock_inout_sn_${id}_${fridge}`]: 'A2',
  })
  expect([inStock(main), inStock(shop), stock(fridge)]).toEqual([['A1'], [], 1])
})

test('assigns serial numbers to pieces in stock, and shows, replaces and deletes them', () => {
  const add = { product_id: fridge, warehouse_id: main, serial_number: 'C1' }
  expect(refusal('StockService.SaveSerialNumber', add)).toContain('有0件库存未登记序列号')
  expect(refusal('StockService.SaveSerialNumber', { ...add, serial_number: 'A1' })).toBe('序列号A1已存在')
  const product_data = [line(fridge, 2, { actual_quantity: 3 })]
  const checkId = save('SaveCheck', { warehouse_id: main, date: '2026-03-10', product_data })
  ask('StockService.CheckPosting', { checkId })
  ask('StockService.SaveSerialNumber', { ...add, serial_number: ',C1,' })
  expect([listSerials(), stock(fridge)]).toEqual([['A1', 'A2', 'C1'], 3])

  const outboundId = save('SaveOutbound', order(line(fridge, 1)))
  const lineOf = () => ask('StockService.GetOutboundInfo', { outboundId }).outboundInfo
  const key = `stock_inout_sn_${lineOf().product_list[0].id}_${fridge}`
  ask('StockService.StockInOut', { op_type: 6, data_id: outboundId, [key]: 'A1' })
  const entry = (keyword: string) => rows('GetProductSNList', 'ProductSNList', { keyword })[0]!
  expect(entry('A1')).toMatchObject({ status: '已使用', warehouse_name: '主仓', product_name: '冰箱' })
  const used = { SerialNumberId: entry('A1').id }
  expect(ask('StockService.GetSerialNumberInfo', used).SerialNumberInfo).toMatchObject({
    status: 2,
    warehouse_id: main,
  })
  expect(refusal('StockService.DeleteSerialNumber', used)).toBe('已使用的序列号不能删除')

  // Replacing the shipped serial number returns the first one to stock, also after the month was locked.
  opened.book.save(periodLock, { type: periodLockTypes.date, date: '2026-04-01' })
  expect(refusal('StockService.SaveSerialNumber', { ...used, serial_number: 'A9' })).toBe(
    '序列号A9不在该仓库的库存中',
  )
  ask('StockService.SaveSerialNumber', { ...used, serial_number: 'C1' })
  expect([listSerials({ status: 1 }), listSerials({ status: 2 })]).toEqual([['A1', 'A2'], ['C1']])
  expect(lineOf().product_sn_flow).toEqual([{ product_name: '冰箱', serial_number: 'C1' }])

  ask('StockService.SaveSerialNumber', { SerialNumberId: entry('A2').id, serial_number: 'A-2' })
  ask('StockService.DeleteSerialNumber', { SerialNumberId: entry('A-2').id })
  expect([listSerials(), stock(fridge)]).toEqual([['A1', 'C1'], 2])
  expect(rows('GetProductSNFlow', 'ProductSNFlow', { keyword: 'c1' })).toMatchObject([
    { op_type: '出库', relation_type: 13, relation_id: outboundId, relation_type_cn: '其它出库' },
    { op_type: '入库', relation_type: 1, relation_id: fridge },
  ])
})

test('the list of stock movements shows the stock after each, and totals', () => {
  const outboundId = save('SaveOutbound', order(line(pot, 4)))
  ask('StockService.StockInOut', { op_type: 6, data_id: outboundId })
  const places = { warehouse_id: main, to_warehouse_id: shop, date: '2026-03-16' }
  const transfer = save('SaveAllocation', { ...places, product_data: [line(pot, 5)] })
  const water = ask('StockService.GetStockInventory', { keyword: '花盆' })
  expect(water).toMatchObject({ RecordCount: 4, total_inbound_count: 15, total_outbound_count: 9 })
  expect(
    water.ProductList.map((each: Reply) => [
      each.relation_type,
      each.relation_id,
      each.inbound_count - each.outbound_count,
      each.warehouse_stock_count,
      each.stock_count,
    ]),
  ).toEqual([
    [9, transfer, -5, 1, 6],
    [8, transfer, 5, 5, 6],
    [13, outboundId, -4, 6, 6],
    [1, pot, 10, 10, 10],
  ])
  const count = (fields: object) => ask('StockService.GetStockInventory', fields).RecordCount
  expect([
    count({ payee_id }),
    count({ warehouse_id: shop }),
    count({ start_count: 5, end_count: '' }),
    count({ start_count: '', end_count: 4 }),
  ]).toEqual([1, 1, 3, 2])
})

test('the stock balance adds up the filtered products, and stock warnings list those outside their limits', () => {
  const all = ask('StockService.GetStockBalance', { sort_order: 2 })
  expect(all).toMatchObject({ total_stock_count: 12, total_stock_balance: '150.00', RecordCount: 2 })
  expect(all.ProductList.map((each: Reply) => each.stock_count)).toEqual([2, 10])
  expect(ask('StockService.GetStockBalance', { warehouse_id: shop })).toMatchObject({ total_stock_count: 0 })
  const clerk = opened.addUser(rightsFor(['stock_balance'], ['show'])).ask('StockService.GetStockBalance')
  expect([clerk.total_stock_balance, clerk.ProductList[0].purchase_price]).toEqual(['', ''])

  const warned = () => rows('GetStockForewarn', 'ProductList').map((each) => each.product_name)
  const limits = { productId: pot, open_stock_forewarn: 1, stock_min: 10, stock_max: 20 }
  ask('StockService.SaveProduct', limits)
  expect(warned()).toEqual([])
  ask('StockService.SaveProduct', { ...limits, stock_min: 11 })
  expect(warned()).toEqual(['花盆'])
  ask('StockService.SaveProduct', { ...limits, stock_max: 9 })
  expect(warned()).toEqual(['花盆'])
  // Withdrawn products aren't bought again.
  ask('StockService.UpdateProductStatus', { productId: pot, status: 2 })
  expect(ask('StockService.GetStockForewarn')).toMatchObject({ ProductList: [], RecordCount: 0 })
})

test('a serial number can be traced from its purchase to the customer and back', () => {
  const deal = (side: 'Purchase' | 'Sales', op_type: 1 | 2, more = {}) => {
    const key = side === 'Sales' ? 'salesId' : 'purchaseId'
    const id = save(`Save${side}`, {
      ...order(line(fridge, 1, { sale_price: 20, purchase_price: 12, ...more })),
      op_type,
    })
    const info = (): Reply => ask(`StockService.Get${side}Info`, { [key]: id })[`${side.toLowerCase()}Info`]
    const code = (side === 'Sales' ? 0 : 2) + op_type
    const move = (serial: string) => {
      const [{ id: of }] = info().product_list
      const step = { op_type: code, data_id: id, [`stock_inout_sn_${of}_${fridge}`]: serial }
      return refusal('StockService.StockInOut', step)
    }
    expect(move('A1')).toBe('该订单尚未成交')
    ask(`StockService.${side}Payment`, { [key]: id, amount: 0 })
    const remove = () => {
      ask(`StockService.Revoke${side}`, { [key]: id })
      ask(`StockService.Delete${side}`, { [key]: id })
    }
    return { info, move, remove }
  }
  const bought = deal('Purchase', 1)
  expect(bought.info()).toMatchObject({ action_list: { stock_in: '1' }, product_list: [{ balance: 1 }] })
  expect(bought.move('N1')).toBe('')
  const sold = deal('Sales', 1)
  expect(sold.move('N1')).toBe('')
  expect(sold.info()).toMatchObject({
    action_list: { stock_out: '0' },
    product_sn_flow: [{ serial_number: 'N1' }],
  })
  expect(() => bought.remove()).toThrow('序列号N1已出库')
  const back = deal('Sales', 2)
  expect(back.move('A1')).toBe('[冰箱]的序列号A1已在库存中')
  expect(back.move('N1')).toBe('')
  expect(
    rows('GetProductSNFlow', 'ProductSNFlow', { keyword: 'N1' }).map((each) => each.relation_type),
  ).toEqual([5, 4, 2])
  expect(stock(fridge)).toBe(3)
})

test('goods are returned with serial numbers only if they were sold with them', () => {
  const deal = (more: object) => {
    const salesId = save('SaveSales', more)
    ask('StockService.SalesPayment', { salesId, amount: 0 })
    const [{ id, is_serial_number }] = ask('StockService.GetSalesInfo', { salesId }).salesInfo.product_list
    return { salesId, id, is_serial_number }
  }
  const sell = () => deal({ ...order(line(pot, 2, { sale_price: 20 })), op_type: 1 })
  const giveBack = ({ salesId: relation_id, id: refund_product_id }: ReturnType<typeof sell>) =>
    deal({ ...order(line(pot, 1, { sale_price: 20, refund_product_id })), op_type: 2, relation_id })
  const move = (op_type: 1 | 2, { salesId: data_id, id }: ReturnType<typeof sell>, serials = '') =>
    refusal('StockService.StockInOut', { op_type, data_id, [`stock_inout_sn_${id}_${pot}`]: serials })
  const before = sell()
  move(1, before)
  ask('StockService.SaveProduct', { productId: pot, is_serial_number: 1 })
  ask('StockService.SaveSerialNumber', { product_id: pot, warehouse_id: main, serial_number: 'P1,P2' })
  // This also applies to a return without a sale, as long as no serial number was sold.
  const bringBack = () => deal({ ...order(line(pot, 1, { sale_price: 20 })), op_type: 2 })
  const alone = bringBack()
  expect([alone.is_serial_number, move(2, alone), stock(pot)]).toEqual([0, '', 9])
  const since = sell()
  expect([since.is_serial_number, move(1, since, 'P1,P2'), stock(pot)]).toEqual([1, '', 7])
  expect(bringBack().is_serial_number).toBe(1)

  const [plain, named] = [before, since].map(giveBack) as [typeof before, typeof before]
  expect([plain.is_serial_number, move(2, plain), stock(pot)]).toEqual([0, '', 8])
  expect([named.is_serial_number, move(2, named), move(2, named, 'P2')]).toEqual([1, '请选择序列号', ''])
  expect([stock(pot), listSerials({ product_id: pot, status: 1 })]).toEqual([9, ['P2']])
})

test('users with rights to other inbound or outbound orders can move goods of documents they can open, without prices', () => {
  const deal = (side: 'Sales' | 'Purchase', op_type: 1 | 2) => {
    const key = side === 'Sales' ? 'salesId' : 'purchaseId'
    const goods = line(pot, 1, { sale_price: 20, purchase_price: 12 })
    const id = save(`Save${side}`, { ...order(goods), op_type })
    ask(`StockService.${side}Payment`, { [key]: id, amount: 0 })
    return { side, key, id, op_type: (side === 'Sales' ? 0 : 2) + op_type }
  }
  const orders = [deal('Sales', 1), deal('Sales', 2), deal('Purchase', 1), deal('Purchase', 2)]
  /** Returns the `op_type` of the steps that a user with these rights can add, and checks that the order's page offers them. */
  const allowedSteps = (rights: Rights, opens = true) => {
    const clerk = opened.addUser(rights).ask
    return orders.flatMap(({ side, key, id, op_type }) => {
      let stepError = ''
      const step = { op_type, data_id: id }
      dryRun(opened.db, () => (stepError = refusal('StockService.StockInOut', step, clerk)))
      const infoError = refusal(`StockService.Get${side}Info`, { [key]: id }, clerk)
      expect(infoError).toBe(opens ? '' : '暂无该权限')
      if (opens) {
        const info = clerk(`StockService.Get${side}Info`, { [key]: id })[`${side.toLowerCase()}Info`]
        const offered = stepError ? '0' : '1'
        expect(info.action_list).toMatchObject({ stock_in: offered, stock_out: offered })
        const [{ purchase_price, sale_price = '' }] = info.product_list
        expect([info.total_amount, purchase_price, sale_price]).toEqual(['', '', ''])
      }
      return stepError ? [] : [op_type]
    })
  }
  const lists = ['sale', 'sale_refund', 'purchase', 'purchase_refund'] as const
  const looking = rightsFor(
    lists.map((name) => `stock_${name}_list` as const),
    ['show', 'view'],
  )
  const [into, out] = [
    rightsFor(['stock_inbound_list'], ['edit']),
    rightsFor(['stock_outbound_list'], ['edit']),
  ]
  expect(allowedSteps(looking)).toEqual([])
  expect(allowedSteps({ ...looking, ...out })).toEqual([1, 4])
  expect(allowedSteps({ ...looking, ...into })).toEqual([2, 3])
  expect(allowedSteps({ ...into, ...out }, false)).toEqual([])
  // He needs the list of serial numbers for returned goods.
  expect(refusal('StockService.GetProductSNList', {}, opened.addUser(into).ask)).toBe('')
})

test('reports show prices only with the right to product prices, and link only records that the user can open', () => {
  const outboundId = save('SaveOutbound', order(line(fridge, 1)))
  const [{ id }] = ask('StockService.GetOutboundInfo', { outboundId }).outboundInfo.product_list
  const step = { op_type: 6, data_id: outboundId, [`stock_inout_sn_${id}_${fridge}`]: 'A1' }
  ask('StockService.StockInOut', step)
  ask('StockService.SaveProduct', { productId: pot, open_stock_forewarn: 1, stock_min: 11 })
  const visibleInReports = (...more: Parameters<typeof rightsFor>) => {
    const reports = rightsFor(['stock_inventory', 'stock_forewarn', 'stock_product_list'], ['show'])
    const clerk = opened.addUser({ ...reports, ...rightsFor(...more) }).ask
    const { ProductList: moved, ...totals } = clerk('StockService.GetStockInventory')
    expect(totals).toMatchObject({ RecordCount: 3, total_outbound_count: 1 })
    const [warned] = clerk('StockService.GetStockForewarn').ProductList
    const [serial] = clerk('StockService.GetProductSNFlow').ProductSNFlow
    return [moved[0].purchase_price, warned.purchase_price, moved[0].relation_id, serial.relation_id]
  }
  expect(visibleInReports(['stock_inbound_list'], ['add', 'edit'])).toEqual(['', '', 0, 0])
  expect(visibleInReports(['stock_outbound_list'], ['view'])).toEqual(['', '', outboundId, outboundId])
  expect(visibleInReports(['stock_product_list'], ['show', 'viewpurchaseprice'])).toEqual([12.5, 12.5, 0, 0])
  // Users who edit products get the purchase price only for the product form, which sends it back.
  expect(visibleInReports(['stock_product_list'], ['show', 'edit'])).toEqual(['', '', 0, 0])
  const editor = opened.addUser(rightsFor(['stock_product_list'], ['show', 'view', 'edit'])).ask
  const { ProductInfo } = editor('StockService.GetProductInfo', { productId: pot })
  expect(ProductInfo.purchase_price).toBe('12.5')
})
