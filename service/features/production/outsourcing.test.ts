import { expect, test } from 'vitest'
import { Book, auditSetting, balance, rightsFor } from '../../core'
import { findCost } from '../../records/goods/costs'
import { product } from '../../records/goods/products'
import { flowCodesFor, taskMove } from '../../records/production/taskMoves'
import { openWorkshop } from './workshop.testing'

function openTask(settings: object = {}, hasOneProduct = false, unit_price = 5) {
  const shop = openWorkshop(settings)
  const { make, line, soil, stand, payee_id, warehouse_id, employee_id, ask, typed, paytype_id } = shop
  const head = { task_id: 0, task_name: '花架喷漆', payee_id, planned_completion_date: '2026-04-01' }
  const stands = line(stand, 10, { unit_price })
  const product_data = hasOneProduct ? [stands] : [stands, line(soil, 4, { unit_price: 2.5 })]
  const task_id: number = make('outsourcing_save', { ...head, product_data, status: 2 }).id
  const info = () => make('get_outsourcing_info', { task_id }).TaskInfo
  const products = (op_type?: number) =>
    make('get_outsourcing_product_list', { task_id, op_type }).ProductList as any[]
  const rows = (field: string, counts: number[]) =>
    products().map(({ id }, index) => ({ id, [field]: counts[index] ?? '', unit_price: 5 }))
  const accept = (...counts: number[]) =>
    make('outsourcing_acceptance_save', { task_id, product_data: rows('qualified_quantity', counts) })
  const store = (op_type: number, ...counts: number[]) =>
    make('outsourcing_inbound', {
      task_id,
      op_type,
      warehouse_id,
      product_data: rows('inbound_quantity', counts),
    })
  const link = { relation_id: task_id, payee_id, project_id: 0 }
  const addExpense = (money: number, more: object = {}): number =>
    ask('FinanceService.SaveExpenditure', {
      ...link,
      relation_type: 12,
      money,
      expenditure_date: '2026-03-15',
      paytype_id,
      ...more,
    }).id
  const addPayable = (amount: number): number =>
    ask('FinanceService.SavePayable', {
      ...link,
      relation_type: 4,
      amount,
      date: '2026-03-15',
      category_id: typed('payabletype'),
    }).id
  return { ...shop, task_id, info, products, accept, store, addExpense, addPayable, employee_id }
}

test('a supplier gets material and returns inspected products; the bills are the cost of the task', () => {
  const { make, task_id, info, products, accept, store, pick, stockOf, ...shop } = openTask()
  const { pot, soil, stand, addExpense, addPayable, ask, addUser } = shop
  const planned = make('task_material_save', {
    task_id,
    product_id: pot,
    unit: '个',
    quantity: 6,
    purchase_price: 6,
    amount: 36,
    spec: '',
  })
  expect(() => make('task_material_save', { material_id: planned.id, task_id, quantity: 0 })).toThrow(
    '所需数量',
  )
  pick(task_id, 1, 6)
  expect(() => make('task_material_delete', { material_id: planned.id })).toThrow('[花盆]已有出入库记录')
  expect(() => store(1, 1)).toThrow('[花架]没有待入库的合格品,请先验收')
  accept(8, 4)
  expect(products(1).map(({ max_inbound }) => max_inbound)).toEqual([8, 4])
  store(1, 8, 4)
  store(2, 3)
  expect(stockOf(pot, soil, stand)).toEqual([34, 14, 5])

  addExpense(20)
  const debt = addPayable(40)
  expect(info()).toMatchObject({
    quantity: 14,
    stock_in_quantity: 9,
    total_amount: '96.00',
    material_amount: '36.00',
    working_amount: '60.00',
    amount_balance: '40.00',
    step_list: { material_step: 2, acceptance_step: 1, inbound_step: 1, pay_step: 1, complete_step: 0 },
  })
  const fees = make('get_outsourcing_fee_list', { task_id }) as any
  expect(fees.FeeList.map(({ fee_type, fee }: any) => [fee_type, fee])).toEqual([
    [2, '40.00'],
    [1, '20.00'],
  ])
  // Users who can't open a bill still see the total.
  const clerk = addUser(rightsFor(['production_task', 'payable_list'], ['show', 'view', 'edit']))
  expect(clerk.ask('ProductionService.get_outsourcing_fee_list', { task_id })).toMatchObject({
    FeeList: [{ fee_id: debt }],
    RecordCount: 1,
    working_amount: '60.00',
  })
  addExpense(40, { relation_type: 1, relation_id: debt })
  expect([info().step_list.pay_step, info().total_amount]).toEqual([2, '96.00'])

  expect(() => make('outsourcing_delete', { task_id })).toThrow('可以作废')
  // It can be completed before all products are returned.
  make('outsourcing_complete', { task_id })
  expect(() => addPayable(5)).toThrow('该任务已完工')
  expect(() => accept(1)).toThrow('该任务已完工')
  expect(ask('FinanceService.GetPayableInfo', { payableId: debt }).PayableInfo.relation_id).toBe(task_id)
})

test.each([20, 6])(
  'a product from a supplier costs his price plus the planned material, if %i of 20 are issued',
  (issued) => {
    const { make, task_id, accept, products, pick, book, ...shop } = openTask(
      { purchased_sync_price: 1 },
      true,
    )
    const { pot, stand, warehouse_id } = shop
    make('task_material_save', { task_id, product_id: pot, unit: '个', quantity: 20, purchase_price: 6 })
    pick(task_id, 1, issued)
    accept(10)
    for (const unit_price of [5, 5]) {
      const product_data = products().map(({ id }) => ({ id, inbound_quantity: 3, unit_price }))
      make('outsourcing_inbound', { task_id, op_type: 1, warehouse_id, product_data })
      expect(book.get(product, stand).purchase_price).toBe(17)
    }
  },
)

test.each([
  { unit_price: 0, billed: 60, cost: 18 },
  { unit_price: 5, billed: 60, cost: 18 },
  { unit_price: 5, billed: 20, cost: 17 },
])(
  'products with 12 yuan of material each cost $cost, if 10 were billed with $billed and have the price $unit_price',
  ({ unit_price, billed, cost }) => {
    const shop = openTask({}, true, unit_price)
    const { ask, make, task_id, accept, products, pick, addExpense, pot, stand, warehouse_id, book } = shop
    make('task_material_save', { task_id, product_id: pot, unit: '个', quantity: 20, purchase_price: 6 })
    pick(task_id, 1, 20)
    accept(10)
    const product_data = products().map(({ id }) => ({ id, inbound_quantity: 5, unit_price }))
    make('outsourcing_inbound', { task_id, op_type: 1, warehouse_id, product_data })
    const expenditureId = addExpense(billed)
    expect(findCost(book, stand)).toBe(cost)
    ask('FinanceService.DeleteExpenditure', { expenditureId })
    expect(findCost(book, stand)).toBe(12 + unit_price)
  },
)

test('a price taken over from the product includes the material, also if the price has changed since', () => {
  const { make, line, stand, pot, payee_id, warehouse_id, book, db, pick } = openWorkshop()
  book.patch(product, stand, { purchase_price: 17, typed_prices: [{ said: 1, ratio: 1, price: 17 }] })
  const head = { task_id: 0, task_name: '花架喷漆', payee_id, planned_completion_date: '2026-04-01' }
  const product_data = [line(stand, 10, { unit_price: 17 })]
  const task_id: number = make('outsourcing_save', { ...head, product_data, status: 2 }).id
  make('task_material_save', { task_id, product_id: pot, unit: '个', quantity: 20, purchase_price: 6 })
  pick(task_id, 1, 20)
  new Book(db, book.id, { ...book.actor, now: '2026-03-17 09:00:00' }).save(
    product,
    { purchase_price: 20 },
    stand,
  )
  const [{ id }] = make('get_outsourcing_product_list', { task_id }).ProductList
  make('outsourcing_acceptance_save', { task_id, product_data: [{ id, qualified_quantity: 10 }] })
  const costAtReceipt = (unit_price: number) => {
    const stored = [{ id, inbound_quantity: 1, unit_price }]
    make('outsourcing_inbound', { task_id, op_type: 1, warehouse_id, product_data: stored })
    return book.first(taskMove, { flow: flowCodesFor('product', 1) })!.lines[0]!.cost
  }
  // A price entered at the receipt is for the work only.
  expect([costAtReceipt(17), costAtReceipt(5)]).toEqual([17, 17])
})

test("a task with a bill that awaits approval can't be deleted", () => {
  const { make, book, addUser, task_id, info, addExpense } = openTask()
  const audit_user_list = [{ user_id: addUser().id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 2, audit_mode: 1, audit_user_list })
  const expenditureId = addExpense(20)
  expect(info()).toMatchObject({ working_amount: '0.00', action_list: { delete: '0' } })
  expect(balance(book, 'taskBills', { item: task_id })).toMatchObject({ quantity: 1, amount: 0 })
  make('outsourcing_cancel', { task_id })
  expect(info()).toMatchObject({ status: 5, step_list: { complete_step: 5 } })
  expect(expenditureId).toBeGreaterThan(0)
})
