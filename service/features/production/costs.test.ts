import { expect, test } from 'vitest'
import { costPrice } from '../../records/goods/costPrices'
import { product } from '../../records/goods/products'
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
      issue: () => shop.pick(task_id, 1, 8),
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
      issue: () => shop.pick(task_id, 1, 8),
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
      issue: () => make('rapid_task_outbound', { task_id, warehouse_id, material_data }),
      receive: () => make('rapid_task_inbound', { task_id, warehouse_id, product_data: stored }),
    }
  }
  return {
    ...shop,
    planned,
    startTask: { workshopTask, outsourcedTask, quickTask },
    buyLeather(purchase_price: number) {
      const bought = { ...shop.line(leather, 20), purchase_price }
      pay(buy(0, { date: '2026-03-15', product_data: [bought] }), 0)
    },
  }
}

test.each([
  ['workshopTask', '', 415],
  ['outsourcedTask', '', 415],
  ['quickTask', '', 400],
  ['workshopTask', 60, 415],
  ['outsourcedTask', 60, 415],
  ['quickTask', 60, 400],
] as const)(
  'products cost what their material has cost when it was issued, not when it was planned: %s at "%s"',
  (kind, plannedPrice, cost) => {
    const { startTask, planned, buyLeather, book, stand } = openLeatherWorkshop(plannedPrice)
    const task = startTask[kind](planned())
    buyLeather(100)
    task.issue()
    buyLeather(130)
    task.receive()
    expect(costPrice(book, stand)).toBe(cost)
  },
)

test.each(['workshopTask', 'outsourcedTask', 'quickTask'] as const)(
  'material has the price that a user has entered for the task: %s',
  (kind) => {
    const { startTask, planned, buyLeather, book, stand } = openLeatherWorkshop(60)
    const task = startTask[kind](planned({ purchase_price: 80 }))
    buyLeather(100)
    task.issue()
    task.receive()
    expect(costPrice(book, stand)).toBe(kind === 'quickTask' ? 320 : 335)
  },
)
