import { expect, test } from 'vitest'
import { productTypes } from '../../../src/shared/comeTypes'
import { costTypes } from '../../../src/shared/settings'
import {
  Book,
  balance,
  clearDatasets,
  company as companies,
  continueCostUpdates,
  periodLock,
  periodLockTypes,
} from '../../core'
import { findCost } from '../../records/goods/costs'
import { seededRandom } from '../../core/consistency.testing'
import { rebuildAll } from '../../core/rebuild'
import { openCompany } from '../../testing'
import { product } from '../../records/goods/products'
import { tradeSides } from '../../records/deals/tradeSides'
import { findCostByType } from '../../records/costs/productCosts'
import { closeDocument } from './closing'
import { openShop } from './shop.testing'

/** Opens the shop with a function that returns what the first line of a sale has cost for one unit. It sells more than it has. */
function openShopWithCosts(settings: object = {}) {
  const shop = openShop({ sales_minus: 1, ...settings })
  const costOf = (salesId: number) => Number(shop.sale(salesId).product_list[0].purchase_price)
  return { ...shop, costOf }
}

test('the cost price is the latest purchase price or the one entered since, also after late or reopened purchases', () => {
  for (let seed = 1; seed <= 12; seed++) {
    const { upTo, one } = seededRandom(seed)
    const { buy, stock, book, pot, line, db } = openShop()
    /** Prices in the order in which they were set. */
    let said = [{ id: 0, day: '', price: 6 }]
    for (let hour = 0; hour < 25; hour++) {
      const now = `2026-03-${16 + Math.floor(hour / 8)} 1${hour % 8}:00:00`
      const at = new Book(db, book.id, { ...book.actor, now })
      const price = Math.round(100 * (7 + upTo(90)) + hour) / 100
      const gone = one(said.filter(({ id }) => id))
      const step = upTo(4)
      if (step < 2) {
        const date = `2026-03-0${1 + upTo(9)}`
        const id = buy(1, { date, product_data: [line(1, { purchase_price: price })] })
        closeDocument({ book: at }, tradeSides.purchase, { purchaseId: `${id}` })
        said.push({ id, day: date, price })
      } else if (gone && step === 2) {
        stock('RevokePurchase', { purchaseId: gone.id })
        said = said.filter((each) => each !== gone)
      } else {
        at.save(product, { purchase_price: price }, pot)
        said.push({ id: 0, day: now.slice(0, 10), price })
      }
      const last = said.toSorted((a, b) => a.day.localeCompare(b.day)).at(-1)!
      expect(book.get(product, pot).purchase_price, `seed ${seed}`).toBe(last.price)
      expect(findCost(at, pot), `seed ${seed}`).toBe(last.price)
    }
  }
})

test('the product page, the next sale, the stock and reports show the same cost price', () => {
  const { stock, buy, pay, sell, receive, line, book, pot, warehouse_id, typed } = openShop()
  const category_id = typed('producttype')
  /** Returns the value that a report shows for one more piece, found by a stocktake. */
  const found = (id: number) => {
    const quantity = balance(book, 'stock', { item: id }).quantity
    const counted = { id: 0, product_id: id, unit: '', quantity, actual_quantity: quantity + 1 }
    const { id: checkId } = stock('SaveCheck', { warehouse_id, date: '2026-03-15', product_data: [counted] })
    const worth = () =>
      stock('InboundSummary', { keyword: book.get(product, id).product_name }).total_price as number
    const before = worth()
    stock('CheckPosting', { checkId })
    const after = worth()
    stock('RevokePosting', { checkId })
    return (after - before).toFixed(2)
  }
  const sold = (id: number) => {
    const salesId = sell(0, { date: '2026-03-15', product_data: [line(1, { product_id: id, unit: '' })] })
    receive(salesId, 0)
    const { purchase_price } = stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo
    stock('RevokeSales', { salesId })
    stock('DeleteSales', { salesId })
    return purchase_price
  }
  const costs = (id: number) => {
    const { product_name: keyword } = book.get(product, id)
    const { total_stock_balance, total_stock_count } = stock('GetStockBalance', { keyword })
    return [
      Number(stock('GetProductInfo', { productId: id }).ProductInfo.purchase_price).toFixed(2),
      (total_stock_balance / total_stock_count).toFixed(2),
      found(id),
      sold(id),
    ]
  }
  const all = (price: string) => [price, price, price, price]
  const goods = (product_name: string, more: object = {}) =>
    book.save(product, {
      product_name,
      category_id,
      unit: '个',
      opening: [{ warehouse_id, count: 9 }],
      ...more,
    }).id
  const [soil, paid] = [
    goods('花土', { cost_price: 5.5 }),
    goods('花铲', { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12, purchase_price: 12 }),
  ]
  const kit = stock('SaveProductAssemble', {
    product_name: '套装',
    category_id,
    unit: '套',
    [`warehouse_stock_${warehouse_id}`]: 2,
    product_data: [
      { product_id: pot, unit: '个', quantity: 2 },
      { product_id: soil, unit: '个', quantity: 1 },
    ],
  }).id
  expect([pot, soil, paid, kit].map(costs)).toEqual(['6.00', '5.50', '12.00', '17.50'].map(all))
  const bought = buy(0, {
    date: '2026-03-15',
    product_data: [line(1), line(1, { product_id: paid, unit: '箱', purchase_price: 120 })],
  })
  pay(bought, 0)
  pay(buy(0, { date: '2026-03-15', product_data: [line(3, { purchase_price: 0 })] }), 0)
  expect([pot, paid, kit].map(costs)).toEqual(['7.00', '10.00', '19.50'].map(all))
  stock('RevokePurchase', { purchaseId: bought })
  expect([pot, paid, kit].map(costs)).toEqual(['6.00', '12.00', '17.50'].map(all))
  // A form that was opened before the change sends the old price.
  stock('SaveProductAssemble', { productId: kit, purchase_price: 19.5, shown_price: 19.5 })
  expect(costs(kit)).toEqual(all('17.50'))
})

test('a discount on a purchase reduces the cost of its goods, and a return takes back what was paid', () => {
  const { buy, pay, bought, book, pot, line } = openShop()
  const costs = () =>
    [costTypes.latestPurchase, costTypes.averagePurchase].map((type) => findCostByType(book, pot, type))
  const goods = { discount_amount: 960, product_data: [line(960, { purchase_price: 2 })] }
  const id = buy(0, goods)
  pay(id, 0)
  // The average includes 40 pieces in stock at 6 yuan.
  expect(costs()).toEqual([1, 1.2])
  const [{ id: refund_product_id }] = bought(id).product_list
  const returned = [{ ...goods.product_data[0], refund_product_id }]
  pay(buy(0, { ...goods, op_type: 2, relation_id: id, product_data: returned }), 0, { op_type: 2 })
  expect(costs()[1]).toBe(6)
})

test('a wrong purchase price has no effect any more once all goods were sent back', () => {
  const { buy, pay, sell, receive, stock, bought, book, pot, line, typed, warehouse_id } = openShop()
  const costs = () => [
    Number(book.get(product, pot).purchase_price),
    ...[costTypes.latestPurchase, costTypes.averagePurchase].map((type) =>
      Math.round(findCostByType(book, pot, type)),
    ),
  ]
  const stand = book.save(product, {
    product_name: '花架',
    unit: '个',
    category_id: typed('producttype'),
    opening: [{ warehouse_id, count: 9 }],
  }).id
  const soldBefore = sell(0, { product_data: [line(2, { product_id: stand })] })
  receive(soldBefore, 20)
  const costOfSale = () => stock('GetSalesProfitInfo', { salesId: soldBefore }).SalesProfitInfo.purchase_price

  const wrong = { purchase_price: 145 }
  const purchaseId = buy(0, { product_data: [line(10, wrong), line(10, { ...wrong, product_id: stand })] })
  pay(purchaseId, 0)
  expect([...costs(), costOfSale()]).toEqual([145, 145, 34, '290.00'])
  receive(sell(5), 50)
  const lines = bought(purchaseId).product_list
  const sendBack = (quantity: number) => {
    const product_data = lines.map(({ id, product_id }: { id: number; product_id: number }) =>
      line(quantity, { ...wrong, product_id, refund_product_id: id }),
    )
    const returnId = buy(0, { op_type: 2, relation_id: purchaseId, date: '2026-03-12', product_data })
    pay(returnId, 0, { op_type: 2 })
    return returnId
  }
  sendBack(4)
  expect([...costs(), costOfSale()]).toEqual([145, 145, 24, '290.00'])
  const lastReturn = sendBack(6)
  expect([...costs(), costOfSale()]).toEqual([6, 6, 6, '0.00'])
  stock('RevokePurchase', { purchaseId: lastReturn })
  expect([...costs(), costOfSale()]).toEqual([145, 145, 24, '290.00'])
  pay(lastReturn, 0, { op_type: 2 })
  const right = { purchase_price: 14.5 }
  pay(buy(0, { product_data: [line(10, right), line(10, { ...right, product_id: stand })] }), 0)
  expect([...costs(), costOfSale()]).toEqual([14.5, 15, 8, '29.00'])
})

test('goods that were sold before they were bought cost the first price that is entered', () => {
  for (const purchased_sync_price of [1, 2]) {
    const { buy, pay, sell, receive, stock, book, line, typed, warehouse_id } = openShop({
      purchased_sync_price,
    })
    const goods = { product_name: '花架', unit: '个', category_id: typed('producttype') }
    const stand = { product_id: book.save(product, { ...goods, opening: [{ warehouse_id, count: 9 }] }).id }
    const salesId = sell(0, { product_data: [line(2, stand)] })
    receive(salesId, 20)
    for (const purchase_price of [7, 8])
      pay(buy(0, { date: '2026-03-12', product_data: [line(5, { ...stand, purchase_price })] }), 0)
    expect(stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price).toBe('14.00')
    expect(stock('SalesGrossProfit').total_cost).toBe('14.00')
  }
})

test('the cost that a service gets later changes no profit of earlier days', () => {
  const { sell, receive, stock, book, line, typed } = openShop()
  const fields = { product_name: '安装', product_type: productTypes.service, unit: '次' }
  const service = {
    product_id: book.save(product, { ...fields, category_id: typed('servicetype') }).id,
    unit: '次',
  }
  const sales = ['2026-03-14', '2026-03-15'].map((date) =>
    sell(0, { date, product_data: [line(2, service)] }),
  )
  for (const salesId of sales) receive(salesId, 20)
  stock('SaveProduct', { productId: service.product_id, purchase_price: 3 })
  const costs = sales.map(
    (salesId) => stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price,
  )
  expect(costs).toEqual(['0.00', '6.00'])
})

test('a service that is sold while its price is empty gets the next price as its cost', () => {
  const { book, db, typed, sell, receive, line, costOf } = openShopWithCosts()
  const service = { product_name: '安装', product_type: productTypes.service, purchase_price: 10 }
  const productId = book.save(product, { ...service, category_id: typed('servicetype'), unit: '次' }).id
  const enterPrice = (day: string, purchase_price: number | '') =>
    openCompany(day, db).ask('StockService.SaveProduct', { productId, purchase_price })
  enterPrice('2026-03-16', '')
  const product_data = [line(1, { product_id: productId, unit: '次' })]
  const salesId = sell(0, { date: '2026-03-17', product_data })
  receive(salesId, 0)
  enterPrice('2026-03-18', 12)
  expect(costOf(salesId)).toBe(12)
})

test('the first price reaches the latest sales at once and older ones in steps, but none in a locked month', () => {
  const { buy, pay, sell, receive, sale, stock, book, db, line, typed } = openShop({ sales_minus: 1 })
  const goods = { product_name: '花架', unit: '个', category_id: typed('producttype') }
  const stand = { product_id: book.save(product, goods).id }
  const sellOn = (date: string) => {
    const salesId = sell(0, { date, product_data: [line(2, stand)] })
    receive(salesId, 20)
    return salesId
  }
  const [locked, older] = [sellOn('2026-02-10'), sellOn('2026-03-10')]
  const returnedGoods = line(1, { ...stand, refund_product_id: sale(older).product_list[0].id })
  const returned = sell(0, { op_type: 2, relation_id: older, product_data: [returnedGoods] })
  receive(returned, 10, { op_type: 2 })
  // A step looks at 100 records. These represent other sales.
  db.prepare(
    `insert into mentions with other (n) as (select 1 union all select n + 1 from other where n < 100)
     select ?, last + n from other, sequence`,
  ).run(stand.product_id)
  db.exec('update sequence set last = last + 100')
  const latest = sellOn('2026-03-10')
  book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-01' })

  const costs = () =>
    [locked, older, returned, latest].map((salesId) =>
      Number(stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price),
    )
  const finishUpdate = () => {
    while (continueCostUpdates(db, '2026-03-15 13:00:00')) continue
  }
  const wrong = buy(0, { product_data: [line(5, { ...stand, purchase_price: 70 })] })
  pay(wrong, 0)
  expect(costs()).toEqual([0, 0, 0, 140])
  finishUpdate()
  expect(costs()).toEqual([0, 140, -70, 140])
  stock('RevokePurchase', { purchaseId: wrong })
  // The second price doesn't change what the first one still has to reach.
  for (const [index, purchase_price] of [7, 8].entries()) {
    const date = `2026-03-${11 + index}`
    pay(buy(0, { date, product_data: [line(5, { ...stand, purchase_price })] }), 0)
  }
  finishUpdate()
  expect(costs()).toEqual([0, 14, -7, 14])
})

test('the average cost contains all goods that came in with a price, and none that have left', () => {
  const { buy, pay, sell, receive, stock, line, head, costOf } = openShopWithCosts({
    sales_order_cost_type: 2,
  })
  const sellOn = (date: string) => {
    const salesId = sell(1, { date })
    receive(salesId, 0)
    return salesId
  }
  stock('SaveOutbound', { ...head, product_data: [line(30)] }) // 10 of 40 pots for 6 yuan are left
  stock('SaveInbound', { ...head, product_data: [line(10, { purchase_price: 8 })] })
  const purchaseId = buy(20, { date: '2026-03-11', product_data: [line(20, { purchase_price: 145 })] })
  const [before, after] = [sellOn('2026-03-10'), sellOn('2026-03-11')]
  pay(purchaseId, 0)
  expect([before, after].map(costOf)).toEqual([7, 77.76923077])
  stock('RevokePurchase', { purchaseId })
  stock('DeletePurchase', { purchaseId })
  expect([before, after].map(costOf)).toEqual([7, 7])
})

test('sets cost what their parts did when they were assembled, and pieces a share of a box whose price was entered', () => {
  const { buy, pay, sell, receive, stock, line, typed, warehouse_id, pot, costOf, db } = openShopWithCosts()
  const category_id = typed('producttype')
  const saveSet = (product_id: number, productId?: number): number => {
    const fields = { productId, product_name: '礼盒', category_id, unit: '套' }
    return stock('SaveProductAssemble', { ...fields, product_data: [{ product_id, unit: '', quantity: 2 }] })
      .id
  }
  const set = saveSet(pot)
  stock('ProductAssembleInbound', { productId: set, [`warehouse_stock_${warehouse_id}`]: 10 })
  const box = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12, vice_unit_purchase_price1: 36 }
  const screw = stock('SaveProduct', { product_name: '螺丝', category_id, unit: '个', ...box }).id
  saveSet(screw, set)
  const costs = [set, screw].map((product_id) => {
    const salesId = sell(0, { date: '2026-03-15', product_data: [line(1, { product_id, unit: '' })] })
    receive(salesId, 0)
    return salesId
  })
  expect(costs.map(costOf)).toEqual([12, 3])
  pay(buy(5, { date: '2026-03-14', product_data: [line(5, { purchase_price: 9 })] }), 0)
  // A price of single pieces that is entered later changes nothing about those already sold.
  openCompany('2026-05-20', db).ask('StockService.SaveProduct', { productId: screw, purchase_price: 4 })
  expect(costs.map(costOf)).toEqual([18, 3])
})

test('a set that was sold without being assembled costs what its parts do, and new parts count from the day on which they are saved', () => {
  const { buy, pay, sell, receive, stock, line, typed, pot, costOf, book, warehouse_id } = openShopWithCosts()
  const saveSet = (quantity: number, productId?: number): number =>
    stock('SaveProductAssemble', {
      productId,
      product_name: '礼盒',
      category_id: typed('producttype'),
      unit: '套',
      product_data: [{ product_id: pot, unit: '', quantity }],
    }).id
  const set = saveSet(1)
  const [yesterday, today] = ['2026-03-14', '2026-03-15'].map((date) => {
    const salesId = sell(0, { date, product_data: [line(1, { product_id: set, unit: '' })] })
    receive(salesId, 0)
    return salesId
  }) as [number, number]
  saveSet(3, set)
  expect([yesterday, today].map(costOf)).toEqual([6, 18])
  pay(buy(5, { date: '2026-03-15', product_data: [line(5, { purchase_price: 9 })] }), 0)
  expect([yesterday, today].map(costOf)).toEqual([6, 27])
  expect(findCostByType(book, set, costTypes.averagePurchase)).toBe(27)
  stock('ProductAssembleInbound', { productId: set, [`warehouse_stock_${warehouse_id}`]: 1 })
  expect([yesterday, today].map(costOf)).toEqual([6, 27])
})

test('a set whose parts have no price costs what is paid for it later', () => {
  const { buy, pay, sell, receive, stock, line, typed, costOf, book, db } = openShopWithCosts()
  const category_id = typed('producttype')
  const [set, part] = ['茶具', '杯子'].map(
    (product_name) => book.save(product, { product_name, unit: '个', category_id }).id,
  ) as [number, number]
  const engraving = { product_name: '刻字', product_type: productTypes.service, unit: '次' }
  const service = book.save(product, { ...engraving, category_id: typed('servicetype') }).id
  const product_data = [
    { product_id: part, unit: '', quantity: 2 },
    { product_id: service, unit: '', quantity: 1 },
  ]
  stock('SaveProductAssemble', {
    productId: set,
    product_name: '茶具',
    category_id,
    unit: '套',
    product_data,
  })
  const salesId = sell(0, { date: '2026-03-10', product_data: [line(1, { product_id: set, unit: '' })] })
  receive(salesId, 0)
  const buyOn = (date: string, product_id: number, purchase_price: number) =>
    pay(buy(0, { date, product_data: [line(1, { product_id, unit: '', purchase_price })] }), 0)
  buyOn('2026-03-12', set, 50)
  expect(costOf(salesId)).toBe(50)
  stock('SaveProduct', { productId: part, purchase_price: 20 })
  expect(costOf(salesId)).toBe(40)
  // The part keeps this price for the day of the sale.
  const tomorrow = openCompany('2026-03-16', db)
  tomorrow.ask('StockService.SaveProduct', { productId: part, purchase_price: '' })
  tomorrow.ask('StockService.SaveProduct', { productId: set, purchase_price: 60 })
  const findFormerCost = () => findCost(book, set, { day: '2026-03-10' })
  expect(findFormerCost()).toBe(40)
  // An update of the service may calculate all costs from the beginning.
  db.exec('delete from product_costs')
  rebuildAll(db)
  expect(findFormerCost()).toBe(40)
})

test.each([
  [20, 40],
  ['', 0],
])(
  'a set of services costs what they do until it is bought itself: at a price of %o %i',
  (purchase_price, cost) => {
    const { buy, pay, sell, receive, stock, line, typed, costOf, book, db } = openShopWithCosts()
    const service = { product_name: '安装', product_type: productTypes.service, unit: '次' }
    const product_id = book.save(product, { ...service, category_id: typed('servicetype') }).id
    openCompany('2026-03-02', db).ask('StockService.SaveProduct', { productId: product_id, purchase_price })
    const set = {
      product_name: '安装套餐',
      category_id: typed('producttype'),
      unit: '套',
      product_data: [{ product_id, unit: '', quantity: 2 }],
    }
    const setLine = { product_id: stock('SaveProductAssemble', set).id, unit: '' }
    const salesId = sell(0, { date: '2026-03-10', product_data: [line(1, setLine)] })
    receive(salesId, 0)
    pay(buy(0, { date: '2026-03-12', product_data: [line(1, { ...setLine, purchase_price: 90 })] }), 0)
    expect(costOf(salesId)).toBe(cost)
  },
)

test('sold goods cost the price of their day, also if it was entered later, and all lines of a purchase share one', () => {
  const { buy, pay, sell, receive, stock, line, head, book, typed, costOf } = openShopWithCosts()
  const crates = { unit: '公斤', is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12.5 }
  const product_id = book.save(product, {
    product_name: '番茄',
    category_id: typed('producttype'),
    ...crates,
  }).id
  const kilos = (quantity: number, purchase_price = 0) =>
    line(quantity, { product_id, unit: '公斤', purchase_price })
  const buyOn = (date: string, ...product_data: object[]) => pay(buy(0, { date, product_data }), 0)
  const sellOn = (date: string) => {
    const salesId = sell(0, { date, product_data: [kilos(1)] })
    receive(salesId, 0)
    return salesId
  }
  stock('SaveInbound', { ...head, date: '2026-03-12', product_data: [kilos(9, 2)] })
  const soldBefore = sellOn('2026-03-13')
  expect(costOf(soldBefore)).toBe(2)
  buyOn('2026-03-13', kilos(100, 3.8))
  expect(costOf(soldBefore)).toBe(3.8)
  buyOn('2026-03-13', kilos(100, 5.2))
  buyOn('2026-03-14', kilos(100, 6))
  const soldAfter = sellOn('2026-03-13')
  expect([soldBefore, soldAfter].map(costOf)).toEqual([5.2, 5.2])
  // 10 crates and 3 loose kilos, of which one was free
  buyOn('2026-03-15', line(10, { product_id, unit: '箱', purchase_price: 37.5 }), kilos(2, 5), kilos(1))
  // Nobody has paid what the form for other inbound orders fills in.
  stock('SaveInbound', { ...head, date: '2026-03-15', product_data: [kilos(1, 9)] })
  expect(costOf(sellOn('2026-03-15'))).toBe(3.0078125)
})

test('goods that were sold don’t count in the average cost price', () => {
  const { buy, pay, sell, receive, book, pot, line } = openShop()
  const buyOn = (date: string, quantity: number, purchase_price: number) =>
    pay(buy(0, { date, product_data: [line(quantity, { purchase_price })] }), 0)
  receive(sell(40), 0)
  buyOn('2026-03-11', 10, 50)
  expect(findCostByType(book, pot, costTypes.averagePurchase)).toBe(50)
  receive(sell(4, { date: '2026-03-11' }), 0)
  buyOn('2026-03-12', 6, 70)
  expect(findCostByType(book, pot, costTypes.averagePurchase)).toBe(60)
})

test('at average prices, goods cost the average of those that were there by the end of the day on which they were sold', () => {
  const { buy, pay, sell, receive, line, costOf } = openShopWithCosts({ sales_order_cost_type: 2 })
  const buyOn = (date: string, quantity: number, purchase_price: number) =>
    pay(buy(0, { date, product_data: [line(quantity, { purchase_price })] }), 0)
  const sellOn = (date: string, quantity: number) => {
    const salesId = sell(quantity, { date })
    receive(salesId, 0)
    return salesId
  }
  const first = sellOn('2026-03-10', 20) // of 40 pots for 6 yuan
  buyOn('2026-03-10', 40, 9) // 80 pots for 7.5 yuan, of which 60 are left
  buyOn('2026-03-11', 20, 15.5) // 80 for 9.5
  const second = sellOn('2026-03-11', 120) // 40 more than there are
  buyOn('2026-03-12', 40, 5) // none is left
  buyOn('2026-03-12', 10, 7)
  const third = sellOn('2026-03-12', 10)
  expect([first, second, third].map(costOf)).toEqual([7.5, 9.5, 7])
})

test('at average prices, goods that leave on an earlier day change the costs of later sales', () => {
  const { buy, pay, sell, receive, stock, line, head, costOf } = openShopWithCosts({
    sales_order_cost_type: 2,
  })
  const sellOn = (date: string, quantity: number) => {
    const salesId = sell(quantity, { date })
    receive(salesId, 0)
    return salesId
  }
  pay(buy(0, { date: '2026-03-12', product_data: [line(40, { purchase_price: 12 })] }), 0)
  const latest = sellOn('2026-03-14', 1)
  expect(costOf(latest)).toBe(9) // 40 pots at 6 yuan and 40 at 12 yuan
  const earlier = sellOn('2026-03-11', 30)
  expect(costOf(latest)).toBe(10.8)
  stock('SaveOutbound', { ...head, product_data: [line(10)] })
  expect(costOf(latest)).toBe(12)
  stock('RevokeSales', { salesId: earlier })
  stock('DeleteSales', { salesId: earlier })
  expect(costOf(latest)).toBeCloseTo(9.43)
})

test('cleared sales no longer change the average cost', () => {
  const { buy, pay, sell, receive, line, book, pot } = openShopWithCosts({ sales_order_cost_type: 2 })
  receive(sell(30, { date: '2026-03-11' }), 0)
  pay(buy(0, { date: '2026-03-12', product_data: [line(40, { purchase_price: 12 })] }), 0)
  expect(findCost(book, pot)).toBe(10.8)
  clearDatasets(book, ['sales'])
  expect(findCost(book, pot)).toBe(9)
})

test('with average prices, an entered price counts for services and for goods that aren’t in stock', () => {
  const { stock, typed, pot, book } = openShopWithCosts({ sales_order_cost_type: 2 })
  const fields = { category_id: typed('producttype'), unit: '个', purchase_price: 5 }
  const others = [{ product_name: '支架' }, { product_name: '安装', product_type: 5 }].map(
    (more): number => stock('SaveProduct', { ...fields, ...more }).id,
  )
  for (const productId of [pot, ...others]) stock('SaveProduct', { productId, purchase_price: 9 })
  expect([pot, ...others].map((id) => findCost(book, id))).toEqual([6, 9, 9])
})

test('the price of a box leaves the average cost of single pieces as it is, also once they are sold out', () => {
  const { stock, buy, pay, sell, receive, line, pot, book } = openShopWithCosts({ sales_order_cost_type: 2 })
  pay(buy(0, { date: '2026-03-12', product_data: [line(40, { purchase_price: 12 })] }), 0)
  receive(sell(80, { date: '2026-03-13' }), 0)
  const box = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12, vice_unit_purchase_price1: 100 }
  stock('SaveProduct', { productId: pot, ...box })
  expect(findCost(book, pot)).toBe(9)
})

test('other settings change what goods cost from then on, but not what was sold', () => {
  const { buy, pay, sell, receive, ask, line, costOf } = openShopWithCosts()
  pay(buy(0, { date: '2026-03-09', product_data: [line(40, { purchase_price: 12 })] }), 0)
  const [before, after] = [sell(1), sell(1)]
  receive(before, 0)
  ask('UserService.SaveCompanyInfo', { sales_order_cost_type: costTypes.averagePurchase })
  receive(after, 0)
  expect([before, after].map(costOf)).toEqual([12, 9])
})

test('sales keep their costs if the company wants none by default from then on', () => {
  const { buy, pay, sell, receive, stock, book, company, costOf } = openShopWithCosts()
  const [before, after] = [sell(2), sell(2)]
  receive(before, 0)
  new Book(book.db, 0, book.actor).patch(companies, company.id, { sales_order_cost_type: costTypes.zero })
  receive(after, 0)
  pay(buy(1), 0)
  expect([before, after].map(costOf)).toEqual([6, 0])
  stock('RevokeSales', { salesId: before })
  receive(before, 0)
  expect(costOf(before)).toBe(6)
})

test('a bottle that comes back costs its share of the sold box, also after the price was corrected', () => {
  const { buy, pay, sell, receive, sale, stock, book, line, typed, costOf } = openShopWithCosts()
  const box = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 }
  const fields = { product_name: '水', unit: '瓶', category_id: typed('producttype'), ...box }
  const { id: product_id } = book.save(product, fields)
  const bottles = (purchase_price: number) => ({
    product_data: [line(24, { product_id, unit: '瓶', purchase_price })],
  })
  const purchaseId = buy(0, bottles(2))
  pay(purchaseId, 0)
  const salesId = sell(0, { product_data: [line(1, { product_id, unit: '箱' })] })
  receive(salesId, 0)
  const bottle = line(1, { product_id, unit: '瓶', refund_product_id: sale(salesId).product_list[0].id })
  const returned = sell(0, { op_type: 2, relation_id: salesId, product_data: [bottle] })
  receive(returned, 0)
  expect([salesId, returned].map(costOf)).toEqual([24, 2])
  stock('RevokePurchase', { purchaseId })
  stock('SavePurchase', { purchaseId, ...bottles(3) })
  pay(purchaseId, 0)
  expect([salesId, returned].map(costOf)).toEqual([36, 3])
})

test('emptying a price removes all entered ones: the latest other price applies, and earlier days keep theirs', () => {
  const { buy, pay, stock, book, pot, line, head, db } = openShop()
  const bought = buy(0, { date: '2026-03-12', product_data: [line(1)] })
  pay(bought, 0)
  const costs = () => [book.get(product, pot).purchase_price, findCost(book, pot, { day: '2026-03-11' })]
  const type = (purchase_price: number | '') => stock('SaveProduct', { productId: pot, purchase_price })
  type(8)
  expect(costs()).toEqual([8, 6])
  type('')
  expect(costs()).toEqual([7, 6])
  stock('RevokePurchase', { purchaseId: bought })
  expect(costs()).toEqual(['', 6])
  expect(findCost(book, pot)).toBe(0)
  type(8)
  const typeOn = (date: string, purchase_price: number | '') =>
    openCompany(date, db).ask('StockService.SaveProduct', { productId: pot, purchase_price })
  typeOn('2026-03-16', 9)
  stock('SaveInbound', { ...head, product_data: [line(1, { purchase_price: 5 })] })
  typeOn('2026-03-17', '')
  expect(findCost(book, pot, { day: '2026-03-17' })).toBe(5)
})

test('once a user has emptied the price of a product, that of an earlier inbound order counts', () => {
  const { db, stock, typed, head, line, book } = openShop()
  const fields = { product_name: '支架', category_id: typed('producttype'), unit: '个', purchase_price: 6 }
  const productId = stock('SaveProduct', fields).id
  stock('SaveInbound', { ...head, product_data: [line(5, { product_id: productId, purchase_price: 7 })] })
  for (const [day, purchase_price] of [
    ['2026-03-16', 8],
    ['2026-03-17', ''],
  ] as const)
    openCompany(day, db).ask('StockService.SaveProduct', { productId, purchase_price })
  const costs = ['2026-03-15', '2026-03-16', '2026-03-17'].map((day) => findCost(book, productId, { day }))
  expect(costs).toEqual([6, 8, 7])
  // A box was priced together with a piece.
  const box = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12, vice_unit_purchase_price1: 120 }
  const screw = stock('SaveProduct', { ...fields, product_name: '螺丝', ...box }).id
  openCompany('2026-03-17', db).ask('StockService.SaveProduct', { productId: screw, purchase_price: '' })
  expect(['2026-03-16', '2026-03-17'].map((day) => findCost(book, screw, { day }))).toEqual([6, 10])
})

test("if purchases don't set prices, sales and the stock cost the latest purchase price, not the one entered since", () => {
  const { buy, pay, sell, receive, stock, book, pot, line } = openShop({ purchased_sync_price: 2 })
  const cost = () => {
    const salesId = sell(1, { date: '2026-03-15' })
    receive(salesId, 10)
    return stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price
  }
  expect(cost()).toBe('6.00')
  pay(buy(0, { date: '2026-03-12', product_data: [line(1, { purchase_price: 9 })] }), 0)
  stock('SaveProduct', { productId: pot, purchase_price: 8 })
  expect([book.get(product, pot).purchase_price, cost()]).toEqual([8, '9.00'])
  const { total_stock_balance, total_stock_count } = stock('GetStockBalance', { keyword: '花盆' })
  expect(total_stock_balance / total_stock_count).toBe(9)
})

test('two units of the same size have separate prices, and products keep prices when their purchases are cleared', () => {
  const { buy, pay, stock, book, pot, typed, warehouse_id, line } = openShop()
  const units = { is_multi_unit: 1, vice_unit1: '只', vice_unit_ratio1: 1, vice_unit_purchase_price1: 7 }
  stock('SaveProduct', { productId: pot, ...units })
  const opening = [{ warehouse_id, count: 5 }]
  const unpriced = { product_name: '花土', unit: '袋', category_id: typed('producttype'), opening }
  const soil = book.save(product, unpriced).id
  pay(buy(0, { product_data: [line(1, { product_id: soil, unit: '袋', purchase_price: 8 })] }), 0)
  const vase = book.save(product, { ...unpriced, product_name: '花瓶', purchase_price: 3 }).id
  pay(buy(0, { product_data: [line(1, { product_id: vase, unit: '袋', purchase_price: 5 })] }), 0)
  clearDatasets(book, ['purchase'])
  expect([pot, soil, vase].map((id) => book.get(product, id).purchase_price)).toEqual([6, 8, 5])
  expect(book.get(product, pot).vice_unit_purchase_price1).toBe(7)
  expect(findCost(book, soil)).toBe(8)
  // Cleared purchases were a trial. The first new purchase sets the price, even with an earlier date.
  const real = line(1, { product_id: soil, unit: '袋', purchase_price: 9 })
  pay(buy(0, { date: '2026-03-01', product_data: [real] }), 0)
  expect([book.get(product, soil).purchase_price, findCost(book, soil)]).toEqual([9, 9])
})
