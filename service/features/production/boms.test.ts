import { expect, test } from 'vitest'
import { employeeStatuses } from '../../../src/shared/staff'
import { rightsFor } from '../../core'
import { openShop } from '../trade/shop.testing'
import { employee } from '../../records/masterData/staff'
import { product, unit } from '../../records/goods/products'

function openWorkshop() {
  const shop = openShop()
  const { ask, book, pot, typed } = shop
  const make = (action: string, fields: object = {}) => ask(`ProductionService.${action}`, fields)
  const [soil, stand] = ['花土', '花架'].map(
    (product_name) => book.save(product, { product_name, unit: '个', category_id: typed('producttype') }).id,
  ) as [number, number]
  book.patch(product, stand, { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 })
  const worker = book.first(employee, { status: employeeStatuses.employed })!
  const employee_list = [{ employee_id: worker.id, employee_name: '' }]
  const line = (product_id: number, quantity: number, more: object = {}) => ({
    id: 0,
    product_id,
    product_name: '',
    unit: '个',
    quantity,
    purchase_price: 6,
    amount: 6 * quantity,
    ...more,
  })
  return { ...shop, make, soil, stand, pot, line, worker, employee_list }
}

test('a bill of materials is for one piece, and returns the materials for any unit and quantity', () => {
  const { make, ask, book, stand, pot, soil, line } = openWorkshop()
  const save = (...lines: object[]) =>
    make('bom_material_save2', { bom_product_id: stand, material_data: lines })
  const read = (unit?: string) =>
    make('get_bom_material_list', { bom_product_id: stand, unit, pageSize: 1000 }).MaterialList as any[]
  expect(() => save()).toThrow('BOM物料不能为空')
  expect(() => save(line(pot, -1))).toThrow('[花盆]数量不能小于0')
  save(line(pot, 2), line(soil, 0.5))
  const [first, second] = read()
  expect([first.product_name, first.quantity, second.quantity, second.amount]).toEqual(['花盆', 2, 0.5, 3])
  // Saving the list again keeps the ids of remaining lines and deletes missing ones.
  save({ ...second, quantity: 0.25 }, line(pot, 1))
  expect(read().map(({ id, quantity }) => [id === second.id, quantity])).toEqual([
    [true, 0.25],
    [false, 1],
  ])
  expect(read('箱').map(({ quantity, amount }) => [quantity, amount])).toEqual([
    [3, 18],
    [12, 72],
  ])
  const planned = { bom_product_id: `${stand},${stand}`, quantity: '2,1', unit: '箱,个' }
  const all = make('get_bom_material_list2', planned).MaterialList as any[]
  expect(all.map(({ quantity }) => quantity)).toEqual([6, 24, 0.25, 1])

  // Renamed products and units are renamed in the bill of materials, too.
  book.save(product, { product_name: '大花盆' }, pot)
  ask('StockService.SaveUnit', { unitId: book.first(unit, { unit_name: '个' })!.id, unit_name: '只' })
  expect(read()[1]).toMatchObject({ product_name: '大花盆', unit: '只' })
  ask('StockService.SaveProduct', { productId: pot, unit: '件' })
  expect(read()[1]!.unit).toBe('件')

  const listNames = (fields: object) =>
    (make('get_bom_product_list', fields).ProductList as any[]).map((each) => each.product_name)
  expect(listNames({ is_set_material: 1 })).toEqual(['花架'])
  expect(listNames({ is_set_material: 2, is_set_process: 2 })).not.toContain('花架')
  make('bom_material_delete', { bom_material_id: second.id })
  expect(make('get_bom_product_info', { bom_product_id: stand }).ProductInfo.material_count).toBe(1)
})

test('materials cost what they cost now, unless a user has entered a price or made them free', () => {
  const { make, book, stand, pot, soil, line } = openWorkshop()
  const free = { purchase_price: 0, amount: 0 }
  const material_data = [
    line(pot, 2),
    line(pot, 1, { purchase_price: 5, amount: 5 }),
    line(pot, 1, free),
    // Soil has no price yet, so an entered one is an estimate.
    line(soil, 1, { purchase_price: 0, amount: 0 }),
    line(soil, 1, { purchase_price: 6, amount: 6 }),
  ]
  make('bom_material_save2', { bom_product_id: stand, material_data })
  const read = () =>
    make('get_bom_material_list', { bom_product_id: stand, pageSize: 1000 }).MaterialList as any[]
  const prices = () => read().map(({ purchase_price }) => purchase_price)
  expect(prices()).toEqual([6, 5, 0, 0, 6])
  book.save(product, { purchase_price: 3 }, soil)
  const changePrice = (purchase_price: number) => book.save(product, { purchase_price }, pot)
  changePrice(8)
  expect(read().map(({ purchase_price, amount }) => [purchase_price, amount])).toEqual([
    [8, 16],
    [5, 5],
    [0, 0],
    [3, 3],
    [3, 3],
  ])
  // Saving the list again changes nothing, even if the product costs as much as the user has entered.
  changePrice(5)
  make('bom_material_save2', { bom_product_id: stand, material_data: read() })
  changePrice(9)
  expect(prices()).toEqual([9, 5, 0, 3, 3])
  // A price that the material had when the list was saved can be entered, too.
  const [first] = read()
  make('bom_material_save', { ...first, bom_material_id: first.id, purchase_price: 5 })
  expect(prices()).toEqual([5, 5, 0, 3, 3])
})

test('copies procedures from the library to a product; users who plan tasks can read both', () => {
  const { make, ask, addUser, stand, employee_list, worker } = openWorkshop()
  const procedure = { process_name: '刷漆', execution_order: 2, charging_type: 2, wage: 30 }
  expect(() => make('process_save', procedure)).toThrow('请选择员工')
  const { id } = make('process_save', { ...procedure, process_employee_data: employee_list })
  make('bom_process_save2', { bom_product_id: stand, process_ids: id })
  make('bom_process_save', {
    ...procedure,
    bom_product_id: stand,
    process_name: '组装',
    execution_order: 1,
    charging_type: 1,
    process_employee_data: employee_list,
  })
  make('process_save', { process_id: id, process_name: '喷漆' })
  // The procedure still needs the employee.
  expect(() => ask('EmployeeService.DeleteEmployee', { employeeId: worker.id })).toThrow('该员工已有单据记录')
  const planner = addUser(rightsFor(['production_task'], ['add']))
  const select = (fields: object = {}) =>
    planner.ask('ProductionService.select_process', fields).ProcessList as any[]
  expect(select().map(({ process_name }) => process_name)).toEqual(['喷漆'])
  expect(select({ bom_product_id: stand })).toMatchObject([
    { process_name: '组装' },
    { process_name: '刷漆', charging_type: 2, charging_type_cn: '计时', employees: worker.real_name },
  ])
  // For a box of 12, piecework pays 12 times as much. Hourly wages stay the same.
  const wages = (unit: string) => select({ bom_product_id: stand, unit }).map(({ wage }) => wage)
  expect([wages('个'), wages('箱')]).toEqual([
    [30, 30],
    [360, 30],
  ])
  ask('EmployeeService.SaveEmployee', { employeeId: worker.id, status: employeeStatuses.left })
  const workers = [...select(), ...select({ bom_product_id: stand })].map(({ employees }) => employees)
  expect(workers).toEqual(['', '', ''])
  expect(() => addUser().ask('ProductionService.select_process')).toThrow('暂无该权限')
})
