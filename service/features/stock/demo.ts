import { balance } from '../../core'
import type { SeedContext } from '../../sampleData'
import { counterparty } from '../../records/basics/counterparties'
import { product, unit, warehouse } from '../../records/goods/products'
import { category } from '../../records/basics/categories'
import { employee } from '../../records/basics/staff'
import { allocation, inbound, outbound, stockTake } from '../../records/goods/stockOrders'
import { enterOpeningSerials } from '../../records/goods/serials'
import { takeStep } from '../../records/goods/steps'

export const dependsOn = ['products', 'trade']

/** What moves in the warehouses beside sales and purchases: samples and scrap, transfers, counts, traced machines. */
export function seedDemo({ daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(120))
  const place = (warehouse_name: string) => start.first(warehouse, { warehouse_name })!.id
  const [main, shop] = [place('城东仓库'), place('门店')]
  const party = (customer_name: string) => start.first(counterparty, { customer_name })!.id
  const clerk = start.first(employee, { real_name: '韩冬' })!.id
  const goods = (product_name: string, spec?: string) => start.first(product, { product_name, spec })!

  // Machines are sold rarely, and each is known by its number.
  const numbers = (letter: string, count: number) =>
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
  enterOpeningSerials(start, machine, { [`product_sn_${main}`]: numbers('EP', 6).join() })

  const line = ({ id, unit, purchase_price }: typeof machine, quantity: number, more = {}) => ({
    product_id: id,
    unit,
    quantity,
    purchase_price,
    ...more,
  })

  /** An other order, whose goods have moved at once unless they still wait. */
  function order(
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
      payee_id: party(payee),
      warehouse_id: main,
      employee_id: clerk,
      remark,
      product_list: rows.map(([goods, quantity]) => line(goods, quantity)),
    })
    if (waits) return
    const serials = saved.product_list.map(({ id }, index) => [id, rows[index]![2] ?? []])
    takeStep(book, kind === inbound ? 'inbound' : 'outbound', saved, Object.fromEntries(serials))
  }
  order(inbound, 64, '彩虹颜料', '厂家赠送试用装', [[goods('丙烯颜料', '白 100ml'), 12]])
  order(inbound, 33, '稳固货架', '补发上批短少的机器', [[machine, 2, numbers('EP', 8).slice(6)]])
  order(inbound, 1, '恒信纸业', '供应商补货,待入库', [[goods('水彩纸'), 8]], true)
  order(outbound, 47, '南山小学', '公开课样品', [
    [goods('水彩颜料', '24色 12ml'), 4],
    [goods('水彩画笔'), 4],
  ])
  order(outbound, 15, '向日葵幼儿园', '借出展示机一台', [[machine, 1, ['EP2603002']]])
  order(outbound, 2, '云杉咖啡', '店内装饰用纸,待出库', [[goods('彩色卡纸'), 10]], true)

  function move(ago: number, remark: string, rows: [typeof machine, number][], from = main, to = shop) {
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
  move(52, '门店补货', [
    [goods('素描纸'), 10],
    [goods('美工刀'), 15],
    [goods('中性笔'), 60],
  ])
  move(20, '调回仓库发货', [[goods('开学美术礼盒'), 1]], shop, main)
  move(9, '周末活动备货', [
    [goods('超轻黏土'), 2.5],
    [goods('礼品袋'), 40],
  ])

  /** Goods that were counted, and by how much they differ from the books of that day. */
  function count(ago: number, warehouse_id: number, is_posted: 0 | 1, rows: [typeof machine, number][]) {
    const book = bookOn(daysAgo(ago))
    const held = (item: number) =>
      balance(book, 'stock', { item, party: warehouse_id }, daysAgo(ago)).quantity
    const product_list = rows.map(([goods, differs]) => {
      const quantity = held(goods.id)
      return line(goods, quantity, { actual_quantity: quantity + differs })
    })
    const remark = is_posted ? '季度盘点' : '抽查,待复核'
    book.save(stockTake, { date: daysAgo(ago), warehouse_id, employee_id: clerk, remark, product_list }, 0, {
      serverOnly: { is_posted },
    })
  }
  count(28, main, 1, [
    [goods('水彩颜料', '36色 12ml'), 0],
    [goods('油画笔'), -2],
    [goods('瓦楞纸箱'), 5],
  ])
  count(1, shop, 0, [
    [goods('拉菲草'), -1],
    [goods('文件收纳盒'), 0],
  ])
}
