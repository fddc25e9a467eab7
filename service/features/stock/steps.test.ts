import { beforeEach, expect, test } from 'vitest'
import { type StoredRecord, balance, int, idOf, defineKind, rowsWithIds, transact } from '../../core'
import { type TestCompany, openCompany } from '../../testing'
import { category } from '../../records/basics/categories'
import { goods, measured } from '../../records/goods/goodsLines'
import { product, warehouse } from '../../records/goods/products'
import { findSerial } from '../../records/goods/serials'
import { type Move, serialsMoved, stepsOf, takeStep, undoSteps, waiting } from '../../records/goods/steps'

// An order of whatever kind, as sales and purchases are.
const order = defineKind(
  'testStepOrder',
  { op_type: int, warehouse_id: idOf('warehouse'), product_list: rowsWithIds({ ...goods }) },
  {
    title: '测试单',
    deriveFields: ({ product_list }, book) => ({ product_list: measured(book, product_list) }),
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

const say = (run: () => unknown) => {
  try {
    transact(book.db, run)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}
const make = (warehouse_id: number, ...rows: [number, number, string?][]) =>
  book.save(order, {
    warehouse_id,
    product_list: rows.map(([product_id, quantity, unit = '个']) => ({
      product_id,
      quantity,
      unit,
    })),
  })
type Made = StoredRecord<(typeof order)['shape']>
const move = (how: Move, of: Made, ...serials: string[]) =>
  takeStep(book, how, of, Object.fromEntries(of.product_list.map(({ id }) => [id, serials])))
const stock = (item: number, party = main) => balance(book, 'stock', { item, party }).quantity
const lies = (serial_number: string) => findSerial(book, traced, serial_number)?.place

test('a step moves the whole rest of plain lines, and of traced ones as many as serial numbers come', () => {
  const bought = make(main, [plain, 2, '箱'], [traced, 3], [service, 1])
  const [first, second] = bought.product_list.map(({ id }) => id) as [number, number]
  expect([...waiting(book, bought).values()]).toEqual([2, 3, 0])
  takeStep(book, 'purchase', bought, { [second]: ['A1', ' A2', ''] })
  expect([...waiting(book, bought).values()]).toEqual([0, 1, 0])
  expect([stock(plain), stock(traced)]).toEqual([50, 2])
  expect(takeStep(book, 'purchase', bought)).toBeUndefined()
  expect(say(() => takeStep(book, 'purchase', bought, { [second]: ['A3', 'A4'] }))).toBe(
    '[冰箱]最多可以选择1个序列号',
  )
  takeStep(book, 'purchase', bought, { [first]: ['ignored'], [second]: ['A3'] })
  expect([stock(traced), stepsOf(book, bought).length]).toEqual([3, 2])
  expect(serialsMoved(book, bought).map((each) => each.serial_number)).toEqual(['A1', 'A2', 'A3'])
})

test('unknown, repeated and absent serial numbers are refused, and each lies in one place', () => {
  move('purchase', make(main, [traced, 2]), 'A1', 'A2')
  const sold = make(main, [traced, 2])
  expect(say(() => move('sale', sold, 'A9'))).toBe('[冰箱]的序列号A9不在该仓库的库存中')
  expect(say(() => move('sale', sold, 'A1', 'A1'))).toBe('序列号A1重复')
  expect(say(() => move('purchase', make(shop, [traced, 1]), 'A1'))).toBe('[冰箱]的序列号A1已在库存中')
  expect(say(() => move('sale', make(shop, [traced, 1]), 'A1'))).toBe('[冰箱]的序列号A1不在该仓库的库存中')
  move('sale', sold, 'A1')
  expect([lies('A1'), lies('A2'), stock(traced)]).toEqual([0, main, 1])
  // What comes back was sold before, and may come back elsewhere.
  const back = make(shop, [traced, 1])
  expect(say(() => move('saleReturn', back, 'A2'))).toBe('[冰箱]的序列号A2已在库存中')
  expect(say(() => move('saleReturn', back, 'A7'))).toBe('[冰箱]没有序列号A7')
  move('saleReturn', back, 'A1')
  expect([lies('A1'), stock(traced), stock(traced, shop)]).toEqual([shop, 1, 1])
})

test('steps are taken back with what they brought, unless that has gone on', () => {
  const bought = make(main, [plain, 5], [traced, 1])
  move('purchase', bought, 'A1')
  const sold = make(main, [traced, 1])
  move('sale', sold, 'A1')
  expect(say(() => undoSteps(book, bought))).toBe('序列号A1已出库,请先撤回出库记录')
  undoSteps(book, sold)
  expect([lies('A1'), stock(traced)]).toEqual([main, 1])
  // Steps go with their order, and come back with it.
  book.remove(order, bought.id)
  expect([lies('A1'), stock(traced), stock(plain)]).toEqual([undefined, 0, 30])
})
