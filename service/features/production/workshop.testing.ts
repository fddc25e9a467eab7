import { balance } from '../../core'
import type { Reply } from '../../testing'
import { openShop } from '../trade/shop.testing'
import { employee } from '../../records/masterData/staff'
import { product } from '../../records/goods/products'

// Opens a workshop that makes stands. Each needs two pots (40 in stock, for 6 yuan) and half a bag of soil (10 in stock).
export function openWorkshop(settings: object = {}) {
  const shop = openShop(settings)
  const { ask, book, pot, typed, warehouse_id } = shop
  const make = (action: string, fields: object = {}): Reply => ask(`ProductionService.${action}`, fields)
  const category_id = typed('producttype')
  const opening = [{ warehouse_id, count: 10 }]
  const soil = book.save(product, { product_name: '花土', unit: '袋', category_id, opening }).id
  const stand = book.save(product, { product_name: '花架', unit: '个', category_id }).id
  book.patch(product, stand, { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 })
  const [worker, other] = book.all(employee, { order: 'id', limit: 2 }).map(({ id }) => ({ id }))
  const employee_id = worker!.id

  const line = (product_id: number, quantity: number, extraFields: object = {}) => {
    const price = product_id === soil ? 3 : 6
    const prices = { purchase_price: price, unit_price: price, amount: price * quantity }
    return { id: 0, product_id, unit: '', quantity, ...prices, ...extraFields }
  }
  const step = (process_name: string, execution_order: number, extraFields: object = {}) => ({
    id: 0,
    process_name,
    execution_order,
    charging_type: 1,
    wage: 2,
    employee_ids: `${worker!.id},${other!.id}`,
    ...extraFields,
  })
  const plan = (extraFields: object = {}) => ({
    task_id: 0,
    product_id: stand,
    unit: '个',
    quantity: 10,
    planned_completion_date: '2026-04-01',
    material_data: [line(pot, 20), line(soil, 5)],
    process_data: [step('组装', 1), step('刷漆', 2, { charging_type: 2, wage: 30 })],
    status: 2,
    ...extraFields,
  })
  const begin = (extraFields: object = {}): number => make('task_save', plan(extraFields)).id
  const info = (task_id: number) => make('get_task_info', { task_id }).TaskInfo as Reply
  const materials = (task_id: number, extraFields: object = {}) =>
    make('get_task_material_list', { task_id, task_type: 1, ...extraFields }).MaterialList as Reply[]
  const steps = (task_id: number) => make('get_task_process_list', { task_id }).ProcessList as Reply[]
  /** Issues (`op_type` 1) or returns (2) a quantity of each material. */
  const pick = (task_id: number, op_type: number, ...counts: number[]) =>
    make('task_material_picking', {
      task_id,
      op_type,
      warehouse_id,
      employee_id,
      material_data: materials(task_id).map(({ id }, index) => ({
        id,
        picking_quantity: counts[index] ?? 0,
      })),
    })
  const use = (task_id: number, ...counts: [used: number | string, waste: number | string][]) =>
    make('task_material_used', {
      task_id,
      material_data: materials(task_id).map(({ id }, index) => {
        const [used_quantity, waste_quantity] = counts[index] ?? ['', '']
        return { id, used_quantity, waste_quantity }
      }),
    })
  const report = (task_id: number, index: number, qualified: number | string, extraFields: object = {}) =>
    make('task_process_execution', {
      task_id,
      task_process_id: steps(task_id)[index]!.id,
      employee_id,
      process_employee_data: [
        {
          employee_id: worker!.id,
          qualified_quantity: qualified,
          waste_quantity: '',
          work_hour: '',
          ...extraFields,
        },
        { employee_id: other!.id, qualified_quantity: '', waste_quantity: '', work_hour: '' },
      ],
    })
  const accept = (task_id: number, qualified_quantity: number, extraFields: object = {}) =>
    make('task_acceptance_save', {
      task_id,
      acceptance_type: 1,
      acceptance_date: '2026-03-15',
      employee_id,
      qualified_quantity,
      ...extraFields,
    })
  const store = (task_id: number, quantity: number, op_type = 1) =>
    make('task_inbound', { task_id, op_type, warehouse_id, employee_id, quantity, unit_price: 20 })
  const stockOf = (...goods: number[]) => goods.map((item) => balance(book, 'stock', { item }).quantity)
  return {
    ...shop,
    make,
    soil,
    stand,
    employee_id,
    worker,
    other,
    line,
    step,
    plan,
    begin,
    info,
    materials,
    steps,
    pick,
    use,
    report,
    accept,
    store,
    stockOf,
  }
}
