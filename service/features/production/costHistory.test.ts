import { expect, test } from 'vitest'
import { continueCostUpdates, startCostUpdates, updateProducts } from '../../core'
import { seededRandom } from '../../core/consistency.testing'
import { openWorkshop } from './workshop.testing'

// Buys, produces, assembles, sells, returns and corrects goods in random order. The stored costs have to be the same as after a complete
// recalculation.

function openRandomWorkshop(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const shop = openWorkshop({ sales_minus: 1, sales_order_cost_type: 1 + (seed % 2) })
  const { stock, make, book, db, line, pot, soil, stand, typed, warehouse_id, head, step } = shop
  const assembled = {
    product_name: '礼盒',
    category_id: typed('producttype'),
    unit: '套',
    product_data: [
      { product_id: pot, unit: '', quantity: 2 },
      { product_id: stand, unit: '', quantity: 1 },
    ],
  }
  const set: number = stock('SaveProductAssemble', assembled).id
  const [purchases, sales, tasks]: [number[], number[], number[]] = [[], [], []]
  const date = () => `2026-03-${10 + upTo(6)}`
  const goods = (of: number[]) => [line(one(of), 1 + upTo(9), { purchase_price: one([0, 4, 5.5, 7, 9.25]) })]

  const steps: (() => unknown)[] = [
    () => {
      const id = shop.buy(0, { date: date(), product_data: goods([pot, soil, stand]) })
      shop.pay(id, 0)
      purchases.push(id)
    },
    () => {
      const purchaseId = one(purchases)
      const [{ id, product_id, unit }] = shop.bought(purchaseId).product_list
      const returned = { id: 0, product_id, unit, quantity: 1, purchase_price: 1, refund_product_id: id }
      shop.pay(shop.buy(0, { op_type: 2, relation_id: purchaseId, product_data: [returned] }), 0, {
        op_type: 2,
      })
    },
    () => {
      const purchaseId = one(purchases)
      const [{ id, product_id, unit }] = shop.bought(purchaseId).product_list
      stock('RevokePurchase', { purchaseId })
      const corrected = { id, product_id, unit, quantity: 1 + upTo(9), purchase_price: 1 + upTo(9) }
      stock('SavePurchase', { purchaseId, date: date(), product_data: [corrected] })
      if (upTo(3)) shop.pay(purchaseId, 0)
    },
    () => stock('SaveInbound', { ...head, date: date(), product_data: goods([pot, soil]) }),
    () => stock('SaveOutbound', { ...head, date: date(), product_data: goods([pot, soil]) }),
    () => stock('SaveProduct', { productId: one([pot, soil, set]), purchase_price: one(['', 5, 8]) }),
    () => {
      const id = shop.sell(0, { date: date(), product_data: goods([pot, soil, stand, set]) })
      shop.receive(id, 0)
      sales.push(id)
    },
    () => {
      const salesId = one(sales)
      const [{ id, product_id, unit }] = shop.sale(salesId).product_list
      const returned = { id: 0, product_id, unit, quantity: 1, sale_price: 1, refund_product_id: id }
      shop.receive(shop.sell(0, { op_type: 2, relation_id: salesId, product_data: [returned] }), 0, {
        op_type: 2,
      })
    },
    () => stock('RevokeSales', { salesId: one(sales) }),
    () => {
      // Stands can be material for soil, and soil for stands.
      const [product_id, other] = one([
        [stand, soil],
        [soil, stand],
      ] as const)
      const material_data = [line(one([pot, other]), one([2, 4])), line(one([product_id, other]), 2)]
      const process_data = [step('组装', 1)]
      tasks.push(shop.begin({ product_id, unit: '', quantity: 4, material_data, process_data }))
    },
    () => shop.pick(one(tasks), one([1, 1, 2]), 1 + upTo(3), upTo(2)),
    () => shop.report(one(tasks), 0, 1),
    () => {
      const task_id = one(tasks)
      shop.accept(task_id, 2, { unqualified_quantity: upTo(2) })
      make('task_inbound', {
        task_id,
        op_type: 1,
        warehouse_id,
        employee_id: shop.employee_id,
        quantity: 2,
        unit_price: '',
      })
    },
    () => make('task_complete', { task_id: one(tasks) }),
    () =>
      stock(one(['ProductAssembleInbound', 'SplitProduct']), {
        productId: set,
        [`warehouse_stock_${warehouse_id}`]: 1,
      }),
  ]
  const finishUpdates = () => {
    while (continueCostUpdates(db, book.actor.now)) continue
  }
  const costs = () => db.prepare('select * from product_costs order by record, day, position').all()
  const records = () =>
    book.query<{ id: number; kind: string; fields: string }>(
      "select id, kind, fields from records where book = @book and deleted = 0 and kind in ('sales', 'taskMove', 'assembly')",
    )
  return {
    runStep() {
      try {
        one(steps)()
      } catch (error) {
        const isRefusal = 'ReturnValue' in (error as object)
        if (!isRefusal) throw error
      }
    },
    /** Returns the stored costs, and the same after a complete recalculation. */
    compare() {
      finishUpdates()
      const stored = [costs(), records()]
      db.exec('delete from product_costs')
      const products = [pot, soil, stand, set]
      updateProducts(book, products, { isRebuild: true })
      startCostUpdates(book, new Map(products.map((id) => [id, ''])))
      finishUpdates()
      return { stored, calculated: [costs(), records()] }
    },
  }
}

test.each([1, 2, 3, 4, 42, 89])(
  'stored costs are the same as recalculated ones after random changes (%i)',
  (seed) => {
    const workshop = openRandomWorkshop(seed)
    for (let count = 1; count <= 120; count++) {
      workshop.runStep()
      if (count % 10) continue
      const { stored, calculated } = workshop.compare()
      expect(calculated, `after ${count} steps`).toEqual(stored)
    }
  },
)
