import { expect, test } from 'vitest'
import { balance, balancesBy, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import type { Reply } from '../../testing'
import { warehouse } from '../../records/goods/products'
import { openShop } from '../trade/shop.testing'
import { allocation, inbound, outbound, stockTake } from '../../records/goods/stockOrders'
import { serialNumber } from '../../records/goods/serialNumbers'

// Runs random operations that move goods outside sales and purchases. After each, the stock has to match the records, and no
// serial number may be in two warehouses.

function openStore(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const { stock, book, pot, payee_id, typed, ...shop } = openShop({
    inventory_in_out: seed % 2 ? 1 : 2,
    sales_minus: seed % 3 ? 1 : 2,
  })
  const warehouses = [shop.warehouse_id, book.save(warehouse, { warehouse_name: '门店' }).id]
  const [start] = warehouses
  const addProduct = (action: string, product_name: string, more: object): number =>
    stock(action, { product_name, unit: '个', category_id: typed('producttype'), ...more }).id
  const boxed = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12, [`warehouse_stock_${start}`]: 30 }
  const soil = addProduct('SaveProduct', '花土', boxed)
  const withSerials = { is_serial_number: 1, [`warehouse_stock_${start}`]: 2, [`product_sn_${start}`]: 'A,B' }
  const pump = addProduct('SaveProduct', '水泵', withSerials)
  const parts = [pot, soil].map((product_id) => ({ product_id, unit: '个', quantity: 2 }))
  const set = addProduct('SaveProductAssemble', '套装', { product_data: parts })
  const goods = [pot, soil, pump, set]

  const anyId = (kind: typeof inbound | typeof stockTake | typeof allocation | typeof serialNumber) =>
    one(book.all(kind as typeof inbound))?.id ?? 0
  const line = () => {
    const product_id = one(goods)
    const unit = product_id === soil ? one(['个', '箱']) : '个'
    return { id: 0, product_id, unit, quantity: (1 + upTo(20)) / one([1, 4]), actual_quantity: upTo(30) }
  }
  const order = () => ({
    warehouse_id: one(warehouses),
    to_warehouse_id: one(warehouses),
    payee_id,
    date: `2026-03-1${upTo(5)}`,
    product_data: [line(), line()],
  })
  const serial = () => one([...book.all(serialNumber).map((each) => each.serial_number), `S${upTo(99)}`])
  const stepAction = (kind: typeof inbound, op_type: 5 | 6) => () => {
    const data_id = anyId(kind)
    const linesWithSerials =
      book.find(kind, data_id)?.product_list.filter(({ product_id }) => product_id === pump) ?? []
    const serials = linesWithSerials.map(({ id }) => [`stock_inout_sn_${id}_${pump}`, serial()])
    stock('StockInOut', { op_type, data_id, ...Object.fromEntries(serials) })
  }
  const randomCount = () => ({ [`warehouse_stock_${one(warehouses)}`]: 1 + upTo(3) })
  const steps = [
    () => stock('SaveInbound', { ...order(), inboundId: one([0, 0, anyId(inbound)]) }),
    () => stock('SaveOutbound', { ...order(), outboundId: one([0, 0, anyId(outbound)]) }),
    stepAction(inbound, 5),
    stepAction(inbound, 5),
    stepAction(outbound, 6),
    stepAction(outbound, 6),
    () => stock('RevokeInbound', { inboundId: anyId(inbound) }),
    () => stock('RevokeOutbound', { outboundId: anyId(outbound) }),
    () => stock('DeleteInbound', { inboundId: anyId(inbound) }),
    () => stock('SaveCheck', { ...order(), checkId: one([0, anyId(stockTake)]) }),
    () => stock(one(['CheckPosting', 'CheckPosting', 'RevokePosting']), { checkId: anyId(stockTake) }),
    () => stock('SaveAllocation', { ...order(), allocationId: one([0, anyId(allocation)]) }),
    () => stock('DeleteAllocation', { allocationId: anyId(allocation) }),
    () => stock(one(['ProductAssembleInbound', 'SplitProduct']), { productId: set, ...randomCount() }),
    () => stock('SaveProduct', { productId: soil, vice_unit_ratio1: one([12, 24]), ...randomCount() }),
    () =>
      stock('SaveSerialNumber', { product_id: pump, warehouse_id: one(warehouses), serial_number: serial() }),
    () => stock('SaveSerialNumber', { SerialNumberId: anyId(serialNumber), serial_number: serial() }),
    () => stock('DeleteSerialNumber', { SerialNumberId: anyId(serialNumber) }),
    () => {
      const [to_warehouse_id, warehouse_id] = warehouses
      if (upTo(3)) return
      stock('WarehouseMerge', { warehouse_id, to_warehouse_id })
      warehouses[1] = book.save(warehouse, { warehouse_name: `门店${warehouse_id}` }).id
    },
  ]

  function check() {
    for (const [id, { quantity }] of balancesBy(book, 'serial', 'item'))
      expect([0, 1], `${id}`).toContain(quantity)
    const movements: Reply = stock('GetStockInventory')
    expect(round(movements.total_inbound_count - movements.total_outbound_count, 6)).toBe(
      balance(book, 'stock').quantity,
    )
  }
  return { book, step: () => one(steps)(), check }
}

test.each([1, 2, 3])('the stock matches the records after random operations (%i)', (seed) =>
  runRandomSteps(openStore(seed)),
)
