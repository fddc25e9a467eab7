import { expect, test } from 'vitest'
import { findCost } from '../../records/goods/costs'
import { product } from '../../records/goods/products'
import { openWorkshop } from './workshop.testing'

test("a quick task takes materials out of stock and puts products in; moved lines can't be removed from its plan", () => {
  const { make, line, pot, soil, stand, warehouse_id, stockOf } = openWorkshop()
  const plan = (more: object = {}) => ({
    task_id: 0,
    task_name: '赶制花架',
    date: '2026-03-15',
    status: 3,
    material_data: [line(pot, 20), line(soil, 5)],
    product_data: [line(stand, 10)],
    ...more,
  })
  expect(() => make('rapid_task_save', plan({ material_data: [] }))).toThrow('请选择物料信息')
  const task_id = make('rapid_task_save', plan({ status: 1 })).id
  const info = () => make('get_rapid_task_info', { task_id }).TaskInfo
  const move = (goodsType: 'material' | 'product', ...counts: number[]) => {
    const isMaterial = goodsType === 'material'
    const [action, field] = isMaterial ? ['outbound', 'material_list'] : ['inbound', 'product_list']
    const rows = info()[field].map(({ id }: any, index: number) => ({
      id,
      [`${action}_quantity`]: counts[index] ?? 0,
    }))
    return make(`rapid_task_${action}`, { task_id, warehouse_id, [`${goodsType}_data`]: rows })
  }
  expect(info()).toMatchObject({ status: 1, task_no: 'KS260315-0001' })
  expect(() => move('material', 1)).toThrow('该任务尚未开始生产')
  const { material_list, product_list } = info()
  make('rapid_task_save', plan({ task_id, material_data: material_list, product_data: product_list }))
  const out = make('get_rapid_task_material_list', { task_id, warehouse_id }).MaterialList as any[]
  expect(out.map(({ max_outbound }) => max_outbound)).toEqual([20, 5])
  move('material', 12, 5)
  move('product', 6)
  expect(() => move('product', 5)).toThrow('[花架]数量不能大于4')
  expect(stockOf(pot, soil, stand)).toEqual([28, 5, 6])
  expect(info()).toMatchObject({
    status: 3,
    production_costs: '87.00',
    inbound_list: [{ quantity: 6, amount: '36.00' }],
    action_list: { edit: '1', delete: '0', task_inbound: '1' },
  })

  // The plan can be changed while the task is running, except for lines that were moved.
  const { material_list: materials, product_list: products } = info()
  const edit = (more: object) =>
    make('rapid_task_save', plan({ task_id, material_data: materials, product_data: products, ...more }))
  expect(() => edit({ material_data: [materials[0]] })).toThrow('[花土]已有出入库记录,不能删除')
  expect(() => edit({ product_data: [{ ...products[0], unit: '箱' }] })).toThrow('不能更换产品或单位')
  expect(() => edit({ product_data: [{ ...products[0], quantity: 5 }] })).toThrow('不能小于已入库数6')
  edit({ product_data: [{ ...products[0], quantity: 8 }, line(pot, 1)], status: 1 })
  expect(info()).toMatchObject({ status: 3, quantity: 9 })

  // Refuses to move a line that was changed or deleted since the form was loaded.
  edit({ material_data: [...materials, line(soil, 1)] })
  const added = info().material_list[2]
  const seen = `${added.id}:${added.revision}`
  const material_data = [{ id: added.id, outbound_quantity: 1 }]
  const take = () => make('rapid_task_outbound', { task_id, warehouse_id, seen, material_data })
  edit({ material_data: [...materials, { ...added, product_id: pot, unit: '' }] })
  expect(take).toThrow('已被修改,请重新加载')
  edit({})
  expect(take).toThrow('已被修改,请重新加载')

  const [{ id: inbound_id }] = info().inbound_list
  expect(make('get_rapid_task_inbound_detail', { inbound_id })).toMatchObject({
    InboundList: [{ quantity: 6, purchase_price: 6 }],
    action_list: { delete: '1' },
  })
  make('rapid_task_inbound_delete', { inbound_id })
  make('rapid_task_complete', { task_id })
  expect([stockOf(stand), info().status]).toEqual([[0], 4])
  expect(() => edit({})).toThrow('该任务已完工')
})

test('a product without an entered price costs its materials, also after the plan has changed', () => {
  const { make, book, line, pot, soil, stand } = openWorkshop()
  const plan = (product_data: object[], task_id = 0, pots = 20) => {
    const head = { task_id, task_name: '赶制花架', date: '2026-03-15', status: 3 }
    const saved = make('rapid_task_save', { ...head, material_data: [line(pot, pots)], product_data })
    return make('get_rapid_task_info', { task_id: saved.id }).TaskInfo
  }
  const prices = ({ product_list }: any) =>
    product_list.map(({ purchase_price, amount }: any) => [purchase_price, amount])
  const free = line(stand, 8, { purchase_price: 0, amount: 0 })
  const { id, product_list } = plan([free])
  expect(prices({ product_list })).toEqual([[15, 120]])
  expect(prices(plan([{ ...product_list[0], quantity: 10 }], id, 40))).toEqual([[24, 240]])
  expect(prices(plan([{ ...product_list[0], purchase_price: 30, amount: 240 }], id))).toEqual([[30, 240]])
  // The form starts with the purchase price of the product, which may be an earlier cost.
  book.save(product, { purchase_price: 9 }, stand)
  const filledIn = { ...free, purchase_price: 9 }
  expect(prices(plan([filledIn]))).toEqual([[15, 120]])

  // Several products share the cost by quantity, by their sale prices, or best by their bills of materials.
  const shares = () =>
    prices(plan([filledIn, { ...free, product_id: soil }])).map(([price]: number[]) => price)
  expect(shares()).toEqual([7.5, 7.5])
  for (const [id, sale_price] of [
    [stand, 30],
    [soil, 10],
  ] as const)
    book.save(product, { sale_price }, id)
  expect(shares()).toEqual([11.25, 3.75])
  for (const [bom_product_id, pots] of [
    [stand, 2],
    [soil, 1],
  ] as const)
    make('bom_material_save2', { bom_product_id, material_data: [line(pot, pots)] })
  expect(shares()).toEqual([10, 5])
})

test('after a change, products cost their new share unless a user has entered a price', () => {
  const { make, book, line, pot, soil, stand } = openWorkshop()
  const save = (pots: number, product_data: object[], task_id = 0) => {
    const head = { task_id, task_name: '赶制花架', date: '2026-03-15', status: 3 }
    const saved = make('rapid_task_save', { ...head, material_data: [line(pot, pots)], product_data })
    return make('get_rapid_task_info', { task_id: saved.id }).TaskInfo
  }
  const withPrice = (product_id: number, purchase_price: number) => line(product_id, 10, { purchase_price })
  const calculated = save(20, [withPrice(stand, 0), withPrice(soil, 0)])
  const entered = save(20, [withPrice(stand, 7)])
  // The cost is now divided in another way, and products start with another price.
  for (const id of [stand, soil])
    book.save(product, { sale_price: id === stand ? 30 : 10, purchase_price: 7 }, id)
  const pricesAfterSave = ({ id, product_list }: any) =>
    save(40, product_list, id).product_list.map(({ purchase_price }: any) => purchase_price)
  expect(pricesAfterSave(calculated)).toEqual([18, 6])
  expect(pricesAfterSave(entered)).toEqual([7])
})

/** A workshop whose quick tasks issue a quantity of each material, and receive one of each product. */
function openQuickWorkshop() {
  const shop = openWorkshop()
  const { make, warehouse_id } = shop
  const begin = (material_data: object[], product_data: object[]): number => {
    const plan = { task_id: 0, task_name: '赶制', date: '2026-03-15', status: 3 }
    return make('rapid_task_save', { ...plan, material_data, product_data }).id
  }
  const info = (task_id: number) => make('get_rapid_task_info', { task_id }).TaskInfo
  const issue = (task_id: number, outbound_quantity: number) => {
    const material_data = info(task_id).material_list.map(({ id }: any) => ({ id, outbound_quantity }))
    make('rapid_task_outbound', { task_id, warehouse_id, material_data })
  }
  const receive = (task_id: number, inbound_quantity: number) => {
    const product_data = info(task_id).product_list.map(({ id }: any) => ({ id, inbound_quantity }))
    make('rapid_task_inbound', { task_id, warehouse_id, product_data })
  }
  return { ...shop, begin, info, issue, receive }
}
const unpriced = { purchase_price: 0, amount: 0 }

test('a task that is completed early shows what its products have cost', () => {
  const { make, pot, stand, line, begin, info, issue, receive } = openQuickWorkshop()
  const task_id = begin([line(pot, 20)], [line(stand, 10, unpriced)])
  issue(task_id, 10)
  receive(task_id, 5)
  make('rapid_task_complete', { task_id })
  expect(info(task_id)).toMatchObject({
    inbound_list: [{ amount: '60.00' }],
    product_list: [{ purchase_price: 12 }],
  })
})

test('costs can be calculated for two tasks that each use the product of the other', () => {
  const { book, soil, pot, stand, line, begin, issue, receive } = openQuickWorkshop()
  book.save(product, { purchase_price: 3 }, soil)
  const assembling = begin([line(soil, 10), line(pot, 10)], [line(stand, 10, unpriced)])
  const dismantling = begin([line(stand, 10, unpriced)], [line(soil, 10)])
  receive(assembling, 10)
  receive(dismantling, 10)
  issue(assembling, 10)
  expect(findCost(book, stand)).toBeGreaterThan(0)
})

test('after a save, the page knows the revisions of products whose prices have changed', () => {
  const { make, pot, stand, line, begin, info, warehouse_id } = openQuickWorkshop()
  const task_id = begin([line(pot, 20)], [line(stand, 10, unpriced)])
  const { task_name, date, revision, material_list, product_list } = info(task_id)
  const shown = [{ id: task_id, revision }, ...material_list, ...product_list]
  const { seen } = make('rapid_task_save', {
    task_id,
    task_name,
    date,
    product_data: product_list,
    material_data: [{ ...material_list[0], quantity: 30 }],
    seen: shown.map((each) => `${each.id}:${each.revision}`).join(),
  })
  const product_data = [{ id: product_list[0].id, inbound_quantity: 5 }]
  make('rapid_task_inbound', { task_id, seen, warehouse_id, product_data })
  expect(info(task_id).stock_in_quantity).toBe(5)
})
