import { expect, test } from 'vitest'
import { product } from '../../records/goods/products'
import { openWorkshop } from './workshop.testing'

test('what is put together and has no price of its own costs what it was made of, not its parts besides', () => {
  const { make, line, pot, soil, payee_id, warehouse_id, typed, stock, book, pick } = openWorkshop({
    purchased_sync_price: 1,
  })
  const kit = stock('SaveProductAssemble', {
    product_name: '套装',
    category_id: typed('producttype'),
    unit: '套',
    product_data: [{ product_id: pot, unit: '个', quantity: 2 }],
  }).id
  // Plans start with the price that the picker shows: two pots.
  const planned = line(kit, 10, { unit: '套', purchase_price: 12, unit_price: 12 })
  const quick = { task_id: 0, task_name: '赶制', date: '2026-03-15', product_data: [planned] }
  const { id } = make('rapid_task_save', { ...quick, material_data: [line(pot, 20), line(soil, 10)] })
  expect(make('get_rapid_task_info', { task_id: id }).TaskInfo.product_list[0].purchase_price).toBe(15)

  const head = { task_id: 0, task_name: '委外', payee_id, planned_completion_date: '2026-04-01', status: 2 }
  const { id: task_id } = make('outsourcing_save', { ...head, product_data: [planned] })
  make('task_material_save', { task_id, product_id: pot, unit: '个', quantity: 20, purchase_price: 6 })
  pick(task_id, 1, 20)
  const rows = (more: object) =>
    make('get_outsourcing_product_list', { task_id }).ProductList.map((each: any) => ({
      id: each.id,
      ...more,
    }))
  make('outsourcing_acceptance_save', { task_id, product_data: rows({ qualified_quantity: 10 }) })
  const product_data = rows({ inbound_quantity: 3, unit_price: 12 })
  make('outsourcing_inbound', { task_id, op_type: 1, warehouse_id, product_data })
  expect(book.get(product, kit).purchase_price).toBe(12)
})

test('so it does by the box, and a box that has a price of its own holds its material already', () => {
  const { make, line, pot, soil, payee_id, warehouse_id, typed, stock, book, pick } = openWorkshop({
    purchased_sync_price: 1,
  })
  const add = (product_name: string, more: object) =>
    stock('SaveProductAssemble', {
      product_name,
      category_id: typed('producttype'),
      unit: '套',
      is_multi_unit: 1,
      vice_unit1: '箱',
      vice_unit_ratio1: 10,
      product_data: [{ product_id: pot, unit: '个', quantity: 2 }],
      ...more,
    }).id
  const planned = (id: number, price: number) =>
    line(id, 1, { unit: '箱', purchase_price: price, unit_price: price })
  const quick = { task_id: 0, task_name: '赶制', date: '2026-03-15' }
  const product_data = [planned(add('套装', {}), 120)]
  const { id } = make('rapid_task_save', {
    ...quick,
    product_data,
    material_data: [line(pot, 20), line(soil, 10)],
  })
  expect(make('get_rapid_task_info', { task_id: id }).TaskInfo.product_list[0].purchase_price).toBe(150)

  const boxed = add('礼盒', { purchase_price: 14, vice_unit_purchase_price1: 130 })
  const head = { task_id: 0, task_name: '委外', payee_id, planned_completion_date: '2026-04-01', status: 2 }
  const { id: task_id } = make('outsourcing_save', { ...head, product_data: [planned(boxed, 130)] })
  make('task_material_save', { task_id, product_id: pot, unit: '个', quantity: 20, purchase_price: 6 })
  pick(task_id, 1, 20)
  const rows = (more: object) =>
    make('get_outsourcing_product_list', { task_id }).ProductList.map((each: any) => ({
      id: each.id,
      ...more,
    }))
  make('outsourcing_acceptance_save', { task_id, product_data: rows({ qualified_quantity: 1 }) })
  const stored = {
    task_id,
    op_type: 1,
    warehouse_id,
    product_data: rows({ inbound_quantity: 1, unit_price: 130 }),
  }
  make('outsourcing_inbound', stored)
  expect(book.get(product, boxed).purchase_price).toBe(13)
})
