import { expect, test } from 'vitest'
import { product } from '../../records/goods/products'
import { openWorkshop } from './workshop.testing'

/** A workshop with an assembled product: two pots for each piece, ten pieces in a box. */
function openAssembly() {
  const shop = openWorkshop({ purchased_sync_price: 1 })
  const { make, line, pot, soil, payee_id, warehouse_id, typed, stock, pick } = shop
  const add = (prices: object = {}): number =>
    stock('SaveProductAssemble', {
      product_name: '套装',
      category_id: typed('producttype'),
      unit: '套',
      is_multi_unit: 1,
      vice_unit1: '箱',
      vice_unit_ratio1: 10,
      product_data: [{ product_id: pot, unit: '个', quantity: 2 }],
      ...prices,
    }).id
  const planned = (id: number, unit: string, price: number) =>
    line(id, unit === '箱' ? 1 : 10, { unit, purchase_price: price, unit_price: price })
  return {
    ...shop,
    add,
    /** Returns the price that a quick task calculates for one unit, made of pots and soil. */
    priceFromQuickTask(product_id: number, unit: string, price: number) {
      const head = { task_id: 0, task_name: '赶制', date: '2026-03-15' }
      const material_data = [line(pot, 20), line(soil, 10)]
      const product_data = [planned(product_id, unit, price)]
      const { id } = make('rapid_task_save', { ...head, product_data, material_data })
      return make('get_rapid_task_info', { task_id: id }).TaskInfo.product_list[0].purchase_price
    },
    /** Outsources 10 pieces made of the company's pots, stocks them in at the planned price, and returns the product's new price. */
    priceFromSupplier(product_id: number, unit: string, price: number) {
      const head = {
        task_id: 0,
        task_name: '委外',
        payee_id,
        planned_completion_date: '2026-04-01',
        status: 2,
      }
      const product_data = [planned(product_id, unit, price)]
      const { id: task_id } = make('outsourcing_save', { ...head, product_data })
      make('task_material_save', { task_id, product_id: pot, unit: '个', quantity: 20, purchase_price: 6 })
      pick(task_id, 1, 20)
      const [{ id, quantity }] = make('get_outsourcing_product_list', { task_id }).ProductList
      make('outsourcing_acceptance_save', { task_id, product_data: [{ id, qualified_quantity: quantity }] })
      const stored = [{ id, inbound_quantity: quantity, unit_price: price }]
      make('outsourcing_inbound', { task_id, op_type: 1, warehouse_id, product_data: stored })
      return shop.book.get(product, product_id).purchase_price
    },
  }
}

test('a product without a price costs its materials, without counting its parts twice', () => {
  const { add, priceFromQuickTask, priceFromSupplier } = openAssembly()
  // The form starts with the price that the picker shows: two pots for each piece.
  expect([priceFromQuickTask(add(), '套', 12), priceFromQuickTask(add(), '箱', 120)]).toEqual([15, 150])
  expect(priceFromSupplier(add(), '套', 12)).toBe(12)
})

test('the own price of a box already includes its material', () => {
  const { add, priceFromSupplier } = openAssembly()
  expect(priceFromSupplier(add({ purchase_price: 14, vice_unit_purchase_price1: 130 }), '箱', 130)).toBe(13)
})
