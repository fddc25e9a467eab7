import { expect, test } from 'vitest'
import { Book, periodLock, periodLockTypes } from '../../core'
import { findCost } from '../../records/goods/costs'
import { product } from '../../records/goods/products'
import { flowCodesFor, taskMove } from '../../records/production/taskMoves'
import { taskProcess } from '../../records/production/tasks'
import { work } from '../../records/production/workReports'
import { openWorkshop } from './workshop.testing'

/** A workshop that makes 2 stands, with 4 pieces of leather for each. `leatherPrice` is its price before the first purchase. */
function openLeatherWorkshop(leatherPrice: number | '' = '') {
  const shop = openWorkshop()
  const { make, book, buy, pay, line, step, stand, typed, payee_id, warehouse_id, employee_id } = shop
  const fields = { product_name: '皮革', unit: '张', category_id: typed('producttype') }
  const leather = book.save(product, { ...fields, purchase_price: leatherPrice }).id
  const planned = (extraFields: object = {}) =>
    line(leather, 8, { purchase_price: leatherPrice || 0, ...extraFields })
  const where = { warehouse_id, employee_id }
  const head = { task_id: 0, task_name: '沙发', date: '2026-03-15', planned_completion_date: '2026-04-01' }

  const workshopTask = (material: object) => {
    const process_data = [step('缝制', 1, { wage: 15 })]
    const task_id = shop.begin({ quantity: 2, material_data: [material], process_data })
    return {
      task_id,
      issue: () => shop.pick(task_id, 1, 8),
      complete: () => make('task_complete', { task_id }),
      receive() {
        shop.report(task_id, 0, 2)
        shop.accept(task_id, 2)
        make('task_inbound', { ...where, task_id, op_type: 1, quantity: 2, unit_price: '' })
      },
    }
  }
  const outsourcedTask = (material: object) => {
    const product_data = [line(stand, 2, { unit_price: 15 })]
    const task_id: number = make('outsourcing_save', { ...head, payee_id, product_data, status: 2 }).id
    make('task_material_save', { ...material, task_id })
    const [{ id }] = make('get_outsourcing_product_list', { task_id }).ProductList
    return {
      task_id,
      issue: () => shop.pick(task_id, 1, 8),
      complete: () => make('outsourcing_complete', { task_id }),
      receive() {
        make('outsourcing_acceptance_save', { task_id, product_data: [{ id, qualified_quantity: 2 }] })
        const stored = [{ id, inbound_quantity: 2, unit_price: 15 }]
        make('outsourcing_inbound', { task_id, op_type: 1, warehouse_id, product_data: stored })
      },
    }
  }
  const quickTask = (material: object) => {
    const product_data = [line(stand, 2, { purchase_price: 0 })]
    const task_id: number = make('rapid_task_save', {
      ...head,
      material_data: [material],
      product_data,
      status: 3,
    }).id
    const { material_list, product_list } = make('get_rapid_task_info', { task_id }).TaskInfo
    const material_data = [{ id: material_list[0].id, outbound_quantity: 8 }]
    const stored = [{ id: product_list[0].id, inbound_quantity: 2 }]
    return {
      task_id,
      issue: () => make('rapid_task_outbound', { task_id, warehouse_id, material_data }),
      complete: () => make('rapid_task_complete', { task_id }),
      receive: () => make('rapid_task_inbound', { task_id, warehouse_id, product_data: stored }),
    }
  }
  return {
    ...shop,
    leather,
    planned,
    startTask: { workshopTask, outsourcedTask, quickTask },
    buyLeather(purchase_price: number): number {
      const bought = { ...shop.line(leather, 20), purchase_price }
      const purchaseId = buy(0, { date: '2026-03-15', product_data: [bought] })
      pay(purchaseId, 0)
      return purchaseId
    },
  }
}

const taskKinds = ['workshopTask', 'outsourcedTask', 'quickTask'] as const
/** What a stand costs with 4 pieces of leather at this price. Except in quick tasks, the work costs 15. */
const standCost = (kind: (typeof taskKinds)[number], leatherPrice: number) =>
  4 * leatherPrice + (kind === 'quickTask' ? 0 : 15)

test.each(
  taskKinds.flatMap(
    (kind) =>
      [
        { kind, known: '', planned: 0, expected: 100 },
        { kind, known: 60, planned: 60, expected: 100 },
        { kind, known: 60, planned: 70, expected: 70 },
      ] as const,
  ),
)(
  'material costs what it does on the day of its issue, unless a user has entered a price: $kind, planned at $planned',
  ({ kind, known, planned, expected }) => {
    const shop = openLeatherWorkshop(known)
    const { book, stand, buyLeather } = shop
    const task = shop.startTask[kind](shop.planned({ purchase_price: planned }))
    buyLeather(100)
    task.issue()
    buyLeather(130)
    task.receive()
    expect(findCost(book, stand)).toBe(standCost(kind, expected))
  },
)

test.each([
  ['workshopTask', 215],
  ['outsourcedTask', 215],
] as const)('returned material makes the products of a completed task cheaper: %s', (kind, cost) => {
  const { startTask, planned, buyLeather, book, stand, pick } = openLeatherWorkshop()
  const task = startTask[kind](planned())
  buyLeather(100)
  task.issue()
  pick(task.task_id, 2, 4)
  task.receive()
  expect(findCost(book, stand)).toBe(415) // the returned material may still be needed
  task.complete()
  expect(findCost(book, stand)).toBe(cost)
})

test('products that are received first get the cost of their material at the end: quickTask', () => {
  const { startTask, planned, buyLeather, book, stand } = openLeatherWorkshop()
  const task = startTask.quickTask(planned())
  task.receive()
  buyLeather(100)
  task.issue()
  task.complete()
  expect(findCost(book, stand)).toBe(400)
})

test.each(taskKinds)('material counts whose purchase is entered after the completion: %s', (kind) => {
  const { startTask, planned, buyLeather, book, stand } = openLeatherWorkshop()
  const task = startTask[kind](planned())
  task.receive()
  task.complete()
  buyLeather(100)
  buyLeather(130)
  expect(findCost(book, stand)).toBe(standCost(kind, 100))
})

test('products contain the services that were bought for them, also with an invoice from a later day', () => {
  const { startTask, planned, stock, typed, line, buy, pay, book, stand } = openLeatherWorkshop()
  const fields = { product_name: '电镀', product_type: 5, unit: '次', category_id: typed('producttype') }
  const product_id = stock('SaveProduct', fields).id
  const task = startTask.workshopTask(planned({ product_id, unit: '次' }))
  task.receive()
  task.complete()
  pay(buy(0, { date: '2026-03-20', product_data: [line(product_id, 8, { purchase_price: 100 })] }), 0)
  expect(findCost(book, stand)).toBe(415)
})

test('material that is issued after the first products were received costs what it does on that day', () => {
  const { startTask, planned, buyLeather, pick, make } = openLeatherWorkshop()
  const task = startTask.workshopTask(planned({ quantity: 16 }))
  buyLeather(100)
  task.issue()
  task.receive()
  buyLeather(130)
  pick(task.task_id, 1, 8)
  expect(make('get_task_info', { task_id: task.task_id }).TaskInfo.amout).toBe('1870.00') // with 30 for the work
})

test('repaired goods go on costing what they did, also if they are issued after their receipt', () => {
  const { make, begin, line, stand, step, buy, pay, accept, pick, book, warehouse_id, employee_id } =
    openWorkshop()
  pay(buy(0, { product_data: [line(stand, 20, { purchase_price: 40 })] }), 0)
  const process_data = [step('返修', 1, { wage: 5 })]
  const material_data = [line(stand, 6, { purchase_price: 40 })]
  const task_id = begin({ quantity: 6, material_data, process_data })
  accept(task_id, 6)
  make('task_inbound', { task_id, op_type: 1, warehouse_id, employee_id, quantity: 6, unit_price: '' })
  expect(findCost(book, stand)).toBe(40)
  pick(task_id, 1, 6)
  expect(findCost(book, stand)).toBe(40)
})

test('material that came in without a price costs what is paid for it later', () => {
  const { startTask, planned, stock, head, buyLeather, book, stand, leather, line } = openLeatherWorkshop()
  // Warehouse staff often can't see prices, so they enter none.
  stock('SaveInbound', { ...head, product_data: [line(leather, 8, { purchase_price: 0 })] })
  const task = startTask.workshopTask(planned())
  task.issue()
  task.receive()
  expect(findCost(book, stand)).toBe(15)
  buyLeather(100)
  expect(findCost(book, stand)).toBe(415)
})

test('a purchase that is entered late sets the cost of earlier material, also if a later production has cost the same', () => {
  const shop = openWorkshop()
  const { begin, line, step, soil, pot, pick, accept, store, info } = shop
  const process_data = [step('组装', 1)]
  const potting = begin({ material_data: [line(soil, 1)], process_data })
  pick(potting, 1, 1)
  const mixing = begin({ product_id: soil, unit: '', material_data: [line(pot, 1)], process_data })
  accept(mixing, 1)
  store(mixing, 1)
  expect(Number(info(potting).amout)).toBe(3) // as planned
  shop.pay(shop.buy(0, { date: '2026-03-12', product_data: [{ ...line(soil, 1), purchase_price: 20 }] }), 0)
  expect(Number(info(potting).amout)).toBe(20)
})

test('material whose price was emptied costs what is planned until another price is known', () => {
  const { startTask, planned, stock, head, buyLeather, book, stand, leather, line } = openLeatherWorkshop(60)
  stock('SaveProduct', { productId: leather, purchase_price: '' })
  stock('SaveInbound', { ...head, product_data: [line(leather, 8, { purchase_price: 0 })] })
  const task = startTask.workshopTask(planned({ purchase_price: 3 }))
  task.issue()
  task.receive()
  expect(findCost(book, stand)).toBe(27)
  buyLeather(100)
  expect(findCost(book, stand)).toBe(415)
})

type LeatherWorkshop = ReturnType<typeof openLeatherWorkshop>

/** Locks the month, and returns the book as it is a day later. */
function lockMonth({ book }: Pick<LeatherWorkshop, 'book'>): Book {
  book.save(periodLock, { type: periodLockTypes.date, date: '2026-03-16' })
  return new Book(book.db, book.id, { ...book.actor, now: '2026-03-17 09:00:00' })
}

/** Reports further work on the only procedure of a task. */
function reportWork(book: Book, task_id: number, fields: object) {
  const { id: process_id, wage, charging_type } = book.getOwned({ id: task_id }, taskProcess)[0]!
  const date = book.actor.now.slice(0, 10)
  book.create(work, { task_id, process_id, wage, charging_type, date, ...fields })
}

const addByproduct = ({ make, warehouse_id, soil }: LeatherWorkshop, task_id: number, unit_price: number) =>
  make('task_byproduct_inbound', { task_id, warehouse_id, product_id: soil, quantity: 10, unit_price })

test.each<[event: string, price: number, run: (shop: LeatherWorkshop, task_id: number) => void]>([
  ['late work', 422.5, (shop, task_id) => shop.report(task_id, 0, 1)],
  ['a by-product', 405, (shop, task_id) => addByproduct(shop, task_id, 2)],
  ['a by-product that is worth more than the task', 0, (shop, task_id) => addByproduct(shop, task_id, 200)],
  [
    'late work after the month was closed',
    415,
    (shop, task_id) => reportWork(lockMonth(shop), task_id, { qualified_quantity: 1 }),
  ],
])(
  'products cost what the completed task did, also with %s, and so do those already sold',
  (_, price, run) => {
    const shop = openLeatherWorkshop()
    const { make, stock, line, stand } = shop
    const { task_id, issue, receive, complete } = shop.startTask.workshopTask(shop.planned())
    shop.buyLeather(100)
    issue()
    receive()
    const salesId = shop.sell(0, { product_data: [line(stand, 1, { sale_price: 900 })] })
    shop.receive(salesId, 0)
    const costs = () => [
      make('get_task_inbound_list', { task_id, op_type: 1 }).InboundList[0].unit_price,
      Number(stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price),
    ]
    expect(costs()).toEqual([415, 415])
    run(shop, task_id)
    complete()
    expect(costs()).toEqual([price, price])
  },
)

test('planned material and work stop counting when the material is deleted or the procedure ends', () => {
  const {
    make,
    begin,
    line,
    pot,
    soil,
    stand,
    step,
    pick,
    accept,
    report,
    materials,
    steps,
    book,
    warehouse_id,
    employee_id,
  } = openWorkshop()
  const material_data = [line(pot, 20), line(soil, 10, { purchase_price: 2 })]
  const task_id = begin({ material_data, process_data: [step('组装', 1, { charging_type: 2, wage: 30 })] })
  pick(task_id, 1, 20)
  report(task_id, 0, 5, { work_hour: 1 })
  accept(task_id, 10)
  make('task_inbound', { task_id, op_type: 1, warehouse_id, employee_id, quantity: 10, unit_price: '' })
  const cost = () => findCost(book, stand)
  expect(cost()).toBe(20) // per stand 12 for pots, 2 for soil, and 12 minutes of work
  make('task_material_delete', { material_id: materials(task_id)[1]!.id })
  expect(cost()).toBe(18)
  make('process_execution_status_update', { task_id, task_process_id: steps(task_id)[0]!.id, status: 3 })
  expect(cost()).toBe(15)
})

test('the value of a by-product is deducted from products that are received later', () => {
  const shop = openLeatherWorkshop(100)
  const { task_id, receive } = shop.startTask.workshopTask(shop.planned())
  addByproduct(shop, task_id, 2)
  receive()
  expect(findCost(shop.book, shop.stand)).toBe(405)
})

/** Opens a purchase again, corrects the price of its only line, and closes it. */
function correctPrice({ stock, bought, pay }: LeatherWorkshop, purchaseId: number, purchase_price: number) {
  const product_data = bought(purchaseId).product_list.map((line: object) => ({ ...line, purchase_price }))
  stock('RevokePurchase', { purchaseId })
  stock('SavePurchase', { purchaseId, product_data })
  pay(purchaseId, 0)
}

test('a corrected purchase price reaches the material, the products made of it, and what was made of these and sold', () => {
  const shop = openLeatherWorkshop()
  const { line, stand, soil, pick, make, accept, warehouse_id, employee_id, book } = shop
  const purchaseId = shop.buyLeather(145)
  const { issue, receive, complete } = shop.startTask.workshopTask(shop.planned({ purchase_price: 145 }))
  issue()
  receive()
  complete()
  // Soil is made of a stand, and another stand is then made of soil.
  const wrap = (product_id: number, material: number) => {
    const { purchase_price } = book.get(product, material)
    const material_data = [line(material, 1, { purchase_price })]
    const task_id = shop.begin({ product_id, unit: '', quantity: 1, material_data })
    pick(task_id, 1, 1)
    accept(task_id, 1)
    make('task_inbound', { task_id, op_type: 1, warehouse_id, employee_id, quantity: 1, unit_price: '' })
    return task_id
  }
  const packing = wrap(soil, stand)
  const salesId = shop.sell(0, {
    date: '2026-03-15',
    product_data: [line(soil, 1, { sale_price: 900 })],
  })
  shop.receive(salesId, 0)
  wrap(stand, soil)
  const costOfSale = () =>
    Number(shop.stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo.purchase_price)
  const work = costOfSale() - (4 * 145 + 15)
  correctPrice(shop, purchaseId, 14.5)
  expect(costOfSale()).toBe(4 * 14.5 + 15 + work)
  // The first task now uses a stand that was made of its own product. The update of their costs has to end.
  make('task_material_picking', {
    task_id: packing,
    op_type: 2,
    warehouse_id,
    employee_id,
    material_data: shop.materials(packing).map(({ id }) => ({ id, picking_quantity: 1 })),
  })
  pick(packing, 1, 1)
  correctPrice(shop, purchaseId, 10)
  expect(findCost(book, soil)).toBeLessThan(2000)
})

test('good pieces bear the cost of rejected and scrapped ones, by-products cost what is deducted for them, and closed months keep their costs', () => {
  const { begin, line, pot, soil, step, pick, accept, make, employee_id, warehouse_id, book } = openWorkshop()
  const task_id = begin({
    material_data: [line(pot, 20)],
    process_data: [step('组装', 1, { charging_type: 2, wage: 30 })],
  })
  const store = (quantity: number) =>
    make('task_inbound', { task_id, op_type: 1, warehouse_id, employee_id, quantity, unit_price: '' })
  const prices = () =>
    make('get_task_inbound_list', { task_id, op_type: 1 }).InboundList.map(
      ({ unit_price }: any) => unit_price,
    )
  pick(task_id, 1, 20)
  accept(task_id, 4, { unqualified_quantity: 1 })
  store(4)
  accept(task_id, 0, { waste_quantity: 1 })
  expect(prices()).toEqual([15]) // 20 pots for 6, for 8 good pieces
  make('task_byproduct_inbound', { task_id, warehouse_id, product_id: soil, quantity: 10, unit_price: 2 })
  expect([...prices(), findCost(book, soil)]).toEqual([12.5, 2])

  accept(task_id, 4)
  const later = lockMonth({ book })
  reportWork(later, task_id, { qualified_quantity: 8, work_hour: 2 })
  const move = book
    .getOwned({ id: task_id }, taskMove)
    .find(({ flow }) => flowCodesFor('product', 1).includes(flow))!
  later.create(
    taskMove,
    { task_id, flow: move.flow, warehouse_id, date: '2026-03-17' },
    { serverOnly: { lines: move.lines } },
  )
  expect(prices()).toEqual([20, 12.5]) // 160 yuan for 8 pieces
})
