import { beforeEach, expect, test } from 'vitest'
import { type StoredRecord, balance, int, idOf, defineKind, rowsWithIds, transact } from '../../core'
import { type TestCompany, openCompany } from '../../testing'
import { category } from '../../records/masterData/categories'
import { goodsLineFields, resolveLineUnits } from '../../records/goods/goodsLines'
import { product, warehouse } from '../../records/goods/products'
import { findSerialNumber } from '../../records/goods/serialNumbers'
import {
  type StockStepType,
  listMovedSerials,
  listStockSteps,
  moveRemainingGoods,
  removeStockSteps,
  remainingQuantities,
} from '../../records/goods/stockSteps'

// A kind of order for these tests.
const order = defineKind(
  'testStepOrder',
  { op_type: int, warehouse_id: idOf('warehouse'), product_list: rowsWithIds({ ...goodsLineFields }) },
  {
    title: '测试单',
    deriveFields: ({ product_list }, book) => ({ product_list: resolveLineUnits(book, product_list) }),
  },
)

let { book }: TestCompany = {} as TestCompany
let [main, shop, plain, traced, service] = [0, 0, 0, 0, 0]
beforeEach(() => {
  ;({ book } = openCompany())
  main = book.save(warehouse, { warehouse_name: '主仓' }).id
  shop = book.save(warehouse, { warehouse_name: '门店' }).id
  const category_id = book.save(category, { category_type: 'producttype', category_name: '家电' }).id
  const add = (product_name: string, more = {}) =>
    book.save(product, { product_name, category_id, unit: '个', ...more }).id
  plain = add('插座', {
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 10,
    opening: [{ warehouse_id: main, count: 30 }],
  })
  traced = add('冰箱', { is_serial_number: 1 })
  service = add('安装', { product_type: 5 })
})

const errorOf = (run: () => unknown) => {
  try {
    transact(book.db, run)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}
const createOrder = (warehouse_id: number, ...rows: [number, number, string?][]) =>
  book.save(order, {
    warehouse_id,
    product_list: rows.map(([product_id, quantity, unit = '个']) => ({
      product_id,
      quantity,
      unit,
    })),
  })
type TestOrder = StoredRecord<(typeof order)['shape']>
const addStep = (how: StockStepType, of: TestOrder, ...serials: string[]) =>
  moveRemainingGoods(book, how, of, {
    serials: Object.fromEntries(of.product_list.map(({ id }) => [id, serials])),
  })
const stock = (item: number, party = main) => balance(book, 'stock', { item, party }).quantity
const currentWarehouse = (serial_number: string) =>
  findSerialNumber(book, traced, serial_number)?.currentWarehouseId

test('a step moves all remaining goods without serial numbers, and the given serial numbers of the others', () => {
  const bought = createOrder(main, [plain, 2, '箱'], [traced, 3], [service, 1])
  const [first, second] = bought.product_list.map(({ id }) => id) as [number, number]
  expect([...remainingQuantities(book, bought).values()]).toEqual([2, 3, 0])
  moveRemainingGoods(book, 'purchase', bought, { serials: { [second]: ['A1', ' A2', ''] } })
  expect([...remainingQuantities(book, bought).values()]).toEqual([0, 1, 0])
  expect([stock(plain), stock(traced)]).toEqual([50, 2])
  expect(moveRemainingGoods(book, 'purchase', bought)).toBeUndefined()
  expect(
    errorOf(() => moveRemainingGoods(book, 'purchase', bought, { serials: { [second]: ['A3', 'A4'] } })),
  ).toBe('[冰箱]最多可以选择1个序列号')
  moveRemainingGoods(book, 'purchase', bought, { serials: { [first]: ['ignored'], [second]: ['A3'] } })
  expect([stock(traced), listStockSteps(book, bought).length]).toEqual([3, 2])
  expect(listMovedSerials(book, bought).map((each) => each.serial_number)).toEqual(['A1', 'A2', 'A3'])
})

test('refuses unknown, duplicate and unavailable serial numbers', () => {
  addStep('purchase', createOrder(main, [traced, 2]), 'A1', 'A2')
  const sold = createOrder(main, [traced, 2])
  expect(errorOf(() => addStep('sale', sold, 'A9'))).toBe('[冰箱]的序列号A9不在该仓库的库存中')
  expect(errorOf(() => addStep('sale', sold, 'A1', 'A1'))).toBe('序列号A1重复')
  expect(errorOf(() => addStep('purchase', createOrder(shop, [traced, 1]), 'A1'))).toBe(
    '[冰箱]的序列号A1已在库存中',
  )
  expect(errorOf(() => addStep('sale', createOrder(shop, [traced, 1]), 'A1'))).toBe(
    '[冰箱]的序列号A1不在该仓库的库存中',
  )
  addStep('sale', sold, 'A1')
  expect([currentWarehouse('A1'), currentWarehouse('A2'), stock(traced)]).toEqual([0, main, 1])
  // Only sold goods can be returned, but to any warehouse.
  const back = createOrder(shop, [traced, 1])
  expect(errorOf(() => addStep('saleReturn', back, 'A2'))).toBe('[冰箱]的序列号A2已在库存中')
  expect(errorOf(() => addStep('saleReturn', back, 'A7'))).toBe('[冰箱]没有序列号A7')
  addStep('saleReturn', back, 'A1')
  expect([currentWarehouse('A1'), stock(traced), stock(traced, shop)]).toEqual([shop, 1, 1])
})

test('removing steps undoes their stock movements, unless the goods were moved again', () => {
  const bought = createOrder(main, [plain, 5], [traced, 1])
  addStep('purchase', bought, 'A1')
  const sold = createOrder(main, [traced, 1])
  addStep('sale', sold, 'A1')
  expect(errorOf(() => removeStockSteps(book, bought))).toBe('序列号A1已出库,请先撤回出库记录')
  removeStockSteps(book, sold)
  expect([currentWarehouse('A1'), stock(traced)]).toEqual([main, 1])
  // Deleting an order deletes its steps.
  book.remove(order, bought.id)
  expect([currentWarehouse('A1'), stock(traced), stock(plain)]).toEqual([undefined, 0, 30])
})
