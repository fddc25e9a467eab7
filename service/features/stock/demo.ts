import { balance } from '../../core'
import type { SeedContext } from '../../sampleData'
import { counterparty } from '../../records/masterData/counterparties'
import { product, unit, warehouse } from '../../records/goods/products'
import { category } from '../../records/masterData/categories'
import { employee } from '../../records/masterData/staff'
import { allocation, inbound, outbound, stockTake } from '../../records/goods/stockOrders'
import { saveOpeningSerials } from '../../records/goods/serialNumbers'
import { moveRemainingGoods } from '../../records/goods/stockSteps'

export const dependsOn = ['products', 'trade']

/**
 * Adds demo data: other inbound and outbound orders, transfers, stocktakes, and a product with serial numbers. Requires the
 * demo data of the features that the constant `dependsOn` lists above.
 */
export function seedDemo({ daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(120))
  const warehouseId = (warehouse_name: string) => start.first(warehouse, { warehouse_name })!.id
  const [main, shop] = [warehouseId('城东仓库'), warehouseId('门店')]
  const counterpartyId = (customer_name: string) => start.first(counterparty, { customer_name })!.id
  const clerk = start.first(employee, { real_name: '韩冬' })!.id
  const findProduct = (product_name: string, spec?: string) => start.first(product, { product_name, spec })!

  // Machines are sold rarely, and each has a serial number.
  const serialNumbers = (letter: string, count: number) =>
    Array.from({ length: count }, (_, index) => `${letter}2603${String(index + 1).padStart(3, '0')}`)
  start.save(unit, { unit_name: '台', allow_decimal: 0, sort_order: 13 })
  const machine = start.save(product, {
    product_name: '电动卷笔机',
    spec: 'EP-20',
    category_id: start.first(category, { category_type: 'producttype', category_name: '收纳' })!.id,
    unit: '台',
    sale_price: 168,
    purchase_price: 96,
    cost_price: 96,
    product_code: 'QH022',
    sort_id: 22,
    is_serial_number: 1,
    opening: [{ warehouse_id: main, count: 6 }],
  })
  saveOpeningSerials(start, machine, { [`product_sn_${main}`]: serialNumbers('EP', 6).join() })

  const line = ({ id, unit, purchase_price }: typeof machine, quantity: number, more = {}) => ({
    product_id: id,
    unit,
    quantity,
    purchase_price,
    ...more,
  })

  /** Saves an inbound or outbound order. Its goods move at once, unless `waits` is true. */
  function saveOrder(
    kind: typeof inbound,
    ago: number,
    payee: string,
    remark: string,
    rows: [typeof machine, number, string[]?][],
    waits = false,
  ) {
    const book = bookOn(daysAgo(ago))
    const saved = book.save(kind, {
      date: daysAgo(ago),
      payee_id: counterpartyId(payee),
      warehouse_id: main,
      employee_id: clerk,
      remark,
      product_list: rows.map(([goods, quantity]) => line(goods, quantity)),
    })
    if (waits) return
    const serials = saved.product_list.map(({ id }, index) => [id, rows[index]![2] ?? []])
    moveRemainingGoods(book, kind === inbound ? 'inbound' : 'outbound', saved, {
      serials: Object.fromEntries(serials),
    })
  }
  saveOrder(inbound, 64, '彩虹颜料', '厂家赠送试用装', [[findProduct('丙烯颜料', '白 100ml'), 12]])
  saveOrder(inbound, 33, '稳固货架', '补发上批短少的机器', [[machine, 2, serialNumbers('EP', 8).slice(6)]])
  saveOrder(inbound, 1, '恒信纸业', '供应商补货,待入库', [[findProduct('水彩纸'), 8]], true)
  saveOrder(outbound, 47, '南山小学', '公开课样品', [
    [findProduct('水彩颜料', '24色 12ml'), 4],
    [findProduct('水彩画笔'), 4],
  ])
  saveOrder(outbound, 15, '向日葵幼儿园', '借出展示机一台', [[machine, 1, ['EP2603002']]])
  saveOrder(outbound, 2, '云杉咖啡', '店内装饰用纸,待出库', [[findProduct('彩色卡纸'), 10]], true)

  function saveTransfer(
    ago: number,
    remark: string,
    rows: [typeof machine, number][],
    from = main,
    to = shop,
  ) {
    const book = bookOn(daysAgo(ago))
    book.save(allocation, {
      date: daysAgo(ago),
      warehouse_id: from,
      to_warehouse_id: to,
      employee_id: clerk,
      remark,
      product_list: rows.map(([goods, quantity]) => line(goods, quantity)),
    })
  }
  saveTransfer(52, '门店补货', [
    [findProduct('素描纸'), 10],
    [findProduct('美工刀'), 15],
    [findProduct('中性笔'), 60],
  ])
  saveTransfer(20, '调回仓库发货', [[findProduct('开学美术礼盒'), 1]], shop, main)
  saveTransfer(9, '周末活动备货', [
    [findProduct('超轻黏土'), 2.5],
    [findProduct('礼品袋'), 40],
  ])

  /** Saves a stocktake. Each row contains the product and the difference from the books. */
  function saveStocktake(
    ago: number,
    warehouse_id: number,
    is_posted: 0 | 1,
    rows: [typeof machine, number][],
  ) {
    const book = bookOn(daysAgo(ago))
    const stockOf = (item: number) =>
      balance(book, 'stock', { item, party: warehouse_id, until: daysAgo(ago) }).quantity
    const product_list = rows.map(([goods, difference]) => {
      const quantity = stockOf(goods.id)
      return line(goods, quantity, { actual_quantity: quantity + difference })
    })
    const remark = is_posted ? '季度盘点' : '抽查,待复核'
    book.create(
      stockTake,
      { date: daysAgo(ago), warehouse_id, employee_id: clerk, remark, product_list },
      {
        serverOnly: { is_posted },
      },
    )
  }
  saveStocktake(28, main, 1, [
    [findProduct('水彩颜料', '36色 12ml'), 0],
    [findProduct('油画笔'), -2],
    [findProduct('瓦楞纸箱'), 5],
  ])
  saveStocktake(1, shop, 0, [
    [findProduct('拉菲草'), -1],
    [findProduct('文件收纳盒'), 0],
  ])
}
