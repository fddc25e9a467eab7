import { expect, test } from 'vitest'
import { balance, balancesBy, continueCostUpdates, round, startCostUpdates } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import { expenditure } from '../../records/money/bills'
import { payable } from '../../records/money/debts'
import { type TaskMove, flowCodesFor, unusedQuantity, taskMove } from '../../records/production/taskMoves'
import {
  type Task,
  type TaskMaterial,
  outProduct,
  outTask,
  quickProduct,
  quickTask,
  taskStates,
  taskState,
  task,
  taskMaterial,
  taskProcess,
} from '../../records/production/tasks'
import { piecework, pieceworkSheet, timework, timeworkSheet } from '../../records/production/wages'
import { acceptance, execution, materialUse, work } from '../../records/production/workReports'
import { openWorkshop } from './workshop.testing'

// Runs random operations on tasks of all kinds, many of which are refused. After that, stock, quantities, costs and unpaid
// work must match what is calculated from the records alone.

type Any = any

function openAll(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const shop = openWorkshop({ sales_minus: seed % 2 ? 2 : 1 })
  const { make, ask, book, line, plan, pot, soil, stand, payee_id, paytype_id } = shop
  const { warehouse_id, employee_id } = shop

  const any = (...kinds: Any[]): number => one(kinds.flatMap((kind) => book.all(kind)))?.id ?? 0
  /** Returns the id of a random task, mostly a running one. */
  const anyTask = (...kinds: Any[]): number => {
    const all = kinds.flatMap((kind) => book.all(kind) as Task[])
    const run = all.filter((each) => taskState(each) === taskStates.running)
    return one(upTo(8) && run.length ? run : all)?.id ?? 0
  }
  const some = () => (1 + upTo(12)) / one([1, 1, 4])
  const goods = () => line(one([pot, soil, stand]), some(), { unit: '' })
  const where = { warehouse_id, employee_id }
  /** Returns lines as forms send them, mostly with their maximum quantity. */
  const typed = (lines: Any[], field: string, most: string) =>
    lines.map((each) => {
      const all = Number(each[most]) || 0
      return { ...each, [field]: one([all, all, round(all / 2, 6), '', '', upTo(5) ? 0 : some()]) }
    })

  const pick = (op_type: number) => {
    const asked = { ...where, task_id: anyTask(task, outTask), op_type }
    const { MaterialList } = make('get_task_material_list', asked)
    make('task_material_picking', {
      ...asked,
      material_data: typed(MaterialList, 'picking_quantity', 'max_picking'),
    })
  }
  const use = () => {
    const task_id = anyTask(task)
    const lines = typed(shop.materials(task_id), 'used_quantity', 'remain_quantity')
    const material_data = lines.map((each) => ({ ...each, waste_quantity: one(['', '', '', 1]) }))
    make('task_material_used', { task_id, material_data })
  }
  const check = () => {
    const task_id = anyTask(outTask)
    const { ProductList } = make('get_outsourcing_product_list', { task_id })
    const product_data = typed(ProductList, 'qualified_quantity', 'quantity')
    make('outsourcing_acceptance_save', { task_id, product_data })
  }
  const takeIn = () => {
    const asked = { ...where, task_id: anyTask(outTask), op_type: one([1, 1, 2]) }
    const { ProductList } = make('get_outsourcing_product_list', asked)
    make('outsourcing_inbound', {
      ...asked,
      product_data: typed(ProductList, 'inbound_quantity', 'max_inbound'),
    })
  }
  const quickly = (way: 'outbound' | 'inbound') => {
    const asked = { ...where, task_id: anyTask(quickTask) }
    const [of, list, most] =
      way === 'outbound'
        ? ['material', 'MaterialList', 'max_outbound']
        : ['product', 'ProductList', 'remain_quantity']
    const lines = make(`get_rapid_task_${of}_list`, asked)[list as string]
    make(`rapid_task_${way}`, { ...asked, [`${of}_data`]: typed(lines, `${way}_quantity`, most as string) })
  }
  const link = (side: 'SaveExpenditure' | 'SavePayable') => {
    const of = {
      relation_id: anyTask(outTask, outTask, task),
      payee_id,
      money: some(),
      amount: some(),
      date: '2026-03-15',
    }
    const category_id = shop.typed(side === 'SavePayable' ? 'payabletype' : 'expendituretype')
    const relation_type = side === 'SavePayable' ? 4 : 12
    ask(`FinanceService.${side}`, {
      ...of,
      expenditure_date: of.date,
      paytype_id,
      category_id,
      relation_type,
    })
  }
  const pay = (charging_type: 1 | 2) => {
    const { EmployeeList } = make('get_process_execution_employee', { charging_type, status: one([0, 1, 1]) })
    const found = one(EmployeeList as Any[])
    const line = { ...found, unit_price: 2.004, piece_quantity: 1.5, work_hour: 1.5 }
    const head = { piecework_date: '2026-03-15', timework_date: '2026-03-15' }
    make(charging_type === 1 ? 'piecework_save' : 'timework_save', { ...head, employee_data: [line] })
  }
  const quickPlan = () => {
    const task_id = one([0, anyTask(quickTask), anyTask(quickTask)])
    const left = (kind: Any) =>
      (book.getOwned({ id: task_id }, kind) as Any[]).map((each) => ({
        ...each,
        quantity: one([each.quantity, some()]),
      }))
    make('rapid_task_save', {
      task_id,
      task_name: '赶工',
      date: '2026-03-15',
      status: one([1, 3, 3]),
      material_data: [...left(taskMaterial), goods()].slice(upTo(2)),
      product_data: [...left(quickProduct), goods()].slice(upTo(2)),
    })
  }
  const remove: [string, string, Any][] = [
    ['task_material_picking_delete', 'picking_id', taskMove],
    ['task_material_picking_delete', 'picking_id', taskMove],
    ['task_material_used_delete', 'used_id', materialUse],
    ['task_acceptance_delete', 'acceptance_id', acceptance],
    ['task_process_execution_delete', 'execution_id', execution],
    ['piecework_delete', 'piecework_id', pieceworkSheet],
    ['timework_delete', 'timework_id', timeworkSheet],
    ['task_delete', 'task_id', task],
    ['outsourcing_delete', 'task_id', outTask],
    ['rapid_task_delete', 'task_id', quickTask],
  ]
  const end: [string, Any][] = [
    ['task_complete', task],
    ['task_cancel', task],
    ['outsourcing_complete', outTask],
    ['outsourcing_cancel', outTask],
    ['rapid_task_complete', quickTask],
    ['rapid_task_cancel', quickTask],
  ]
  const undo = () => {
    const [action, field, kind] = one(remove)
    make(action, { [field]: any(kind) })
  }
  const onTask = (run: (task_id: number) => unknown) => () => run(anyTask(task))
  const steps: (() => unknown)[] = [
    () =>
      make(
        'task_save',
        plan({ quantity: some(), unit: one(['个', '箱']), material_data: [goods(), goods()] }),
      ),
    () => make('task_save', plan({ status: 1, task_id: one([0, any(task)]) })),
    () =>
      make('outsourcing_save', {
        task_id: 0,
        task_name: '喷漆',
        payee_id,
        planned_completion_date: '2026-04-01',
        status: 2,
        product_data: [goods(), goods()],
      }),
    quickPlan,
    quickPlan,
    () => make('task_material_save', { task_id: anyTask(outTask), ...goods() }),
    () => {
      const old = book.find(taskMaterial, any(taskMaterial))
      const product_id = one([pot, soil])
      make('task_material_save', { ...old, material_id: old?.id, quantity: some(), product_id })
    },
    () => make('task_material_delete', { material_id: any(taskMaterial) }),
    () => pick(1),
    () => pick(1),
    () => pick(1),
    () => pick(2),
    use,
    use,
    onTask((task_id) => shop.report(task_id, upTo(2), some(), { work_hour: some() })),
    onTask((task_id) => shop.report(task_id, upTo(2), some(), { work_hour: some() })),
    () => {
      const id = any(taskProcess)
      make('process_execution_status_update', { task_process_id: id, status: one([2, 3]) })
    },
    onTask((task_id) => shop.accept(task_id, some(), { acceptance_id: one([0, 0, any(acceptance)]) })),
    onTask((task_id) => {
      const { qualified_quantity, stock_in_quantity } = shop.info(task_id)
      shop.store(task_id, one([qualified_quantity - stock_in_quantity, some()]), one([1, 1, 2]))
    }),
    onTask((task_id) =>
      make('task_byproduct_inbound', { ...where, task_id, product_id: soil, unit: '袋', quantity: some() }),
    ),
    check,
    takeIn,
    takeIn,
    () => quickly('outbound'),
    () => quickly('inbound'),
    () => link('SaveExpenditure'),
    () => link('SavePayable'),
    () => ask('FinanceService.DeletePayable', { payableId: any(payable) }),
    () => pay(1),
    () => pay(2),
    undo,
    () => {
      const [action, kind] = one(end)
      if (!upTo(4)) make(action, { task_id: any(kind) })
    },
  ]

  /** Returns the products with negative stock. */
  const negativeStock = () =>
    [...balancesBy(book, 'stock', 'item')].flatMap(([item, { quantity }]) => (quantity < 0 ? [item] : []))

  function step() {
    const before = negativeStock()
    const run = one(steps)
    run()
    // Production can't make the stock negative, also if the company allows sales without stock.
    if (run !== undo) expect(before).toEqual(expect.arrayContaining(negativeStock()))
  }

  /** Sums up the movements of a line from the records of its task. */
  const sumMoved = (
    task_id: number,
    role: 'material' | 'product',
    direction: 1 | 2,
    line_id: number,
    measure = (line: TaskMove['lines'][number]) => line.quantity,
  ) =>
    book
      .all(taskMove, { where: { task_id, flow: flowCodesFor(role, direction) } })
      .flatMap(({ lines }) => lines)
      .filter((each) => each.line_id === line_id)
      .reduce((sum, line) => sum + measure(line), 0)

  function checkConsistency() {
    for (const each of book.all(taskMaterial)) {
      const [issued, returned] = [1, 2].map((direction) =>
        sumMoved(each.task_id, 'material', direction as 1, each.id),
      )
      const used = book
        .all(materialUse, { where: { task_id: each.task_id } })
        .flatMap(({ lines }) => lines)
        .filter(({ line_id }) => line_id === each.id)
      const sum = (of: 'used_quantity' | 'waste_quantity') => used.reduce((all, row) => all + row[of], 0)
      expect([each.issued, -each.returned + 0, -each.used + 0, each.scrapped]).toEqual(
        [issued!, returned!, sum('used_quantity'), sum('waste_quantity')].map((count) => round(count, 6)),
      )
      expect(unusedQuantity(each) + each.scrapped).toBeGreaterThanOrEqual(0)
    }
    for (const each of [...book.all(task), ...book.all(outProduct), ...book.all(quickProduct)] as Any[]) {
      const of = each.task_id || each.id
      const stored = sumMoved(of, 'product', 1, each.id) - sumMoved(of, 'product', 2, each.id)
      expect(each.stock_in_quantity).toBe(round(stored, 6))
      expect(each.stock_in_quantity).toBeGreaterThanOrEqual(0)
      expect(each.qualified_quantity).toBeGreaterThanOrEqual(each.stock_in_quantity)
      if (each.task_no && taskState(each) === taskStates.completed)
        expect(each.stock_in_quantity).toBeGreaterThanOrEqual(each.quantity)
    }
    if (seed % 2) expect(negativeStock()).toEqual([])
    const journal = shop.stock('GetStockInventory')
    expect(round(journal.total_inbound_count - journal.total_outbound_count, 6)).toBe(
      round(balance(book, 'stock').quantity, 6),
    )

    const findCosts = () => {
      while (continueCostUpdates(book.db, book.actor.now)) continue
      return book.all(taskMove).flatMap(({ lines }) => lines)
    }
    const storedCosts = findCosts()
    startCostUpdates(book, new Map([pot, soil, stand].map((id) => [id, ''])))
    expect(findCosts()).toEqual(storedCosts)

    for (const { id } of book.all(task)) {
      const materialValue = (line: TaskMaterial) => {
        if (line.has_entered_price) return line.purchase_price * (line.issued + line.returned)
        const value = (direction: 1 | 2) =>
          sumMoved(id, 'material', direction, line.id, ({ quantity, price }) => quantity * price)
        return value(1) - value(2)
      }
      const material = book.getOwned({ id }, taskMaterial).reduce((sum, line) => sum + materialValue(line), 0)
      const done = book.all(work, { where: { task_id: id } }).reduce((sum, { amount }) => sum + amount, 0)
      expect(Number(shop.info(id).amout)).toBeCloseTo(material + done, 1)
    }
    for (const { id } of book.all(outTask)) {
      const bills = book.all(expenditure, { where: { relation_type: 12, relation_id: id } })
      const debts = book.all(payable, { where: { relation_type: 4, relation_id: id } })
      const billed = [...bills.map(({ money }) => money), ...debts.map(({ amount }) => amount)]
      const { working_amount } = make('get_outsourcing_info', { task_id: id }).TaskInfo
      expect(Number(working_amount)).toBeCloseTo(billed.reduce((sum, each) => sum + each, 0))
    }

    const paid = [...book.all(piecework), ...book.all(timework)].map(({ work_id }) => work_id)
    expect(new Set(paid).size).toBe(paid.length)
    const left = book.all(work, { where: { unpaid: 1 } }).map(({ id }) => id)
    expect(left).toEqual(book.all(work).flatMap(({ id }) => (paid.includes(id) ? [] : [id])))
    for (const id of left) expect(balance(book, 'unpaid', { item: id }).quantity).toBe(1)
  }
  return { book, step, check: checkConsistency }
}

test.each([1, 2, 3, 4, 9])(
  'stock, quantities, costs and unpaid work match the records after random operations (%i)',
  (seed) => runRandomSteps(openAll(seed)),
)
