import { expect, test } from 'vitest'
import { productTypes } from '../../../src/shared/comeTypes'
import { auditSetting, allRights, rightsFor, user } from '../../core'
import { rebuildAll } from '../../core/rebuild'
import { project } from '../../records/masterData/projects'
import { product } from '../../records/goods/products'
import { openWorkshop } from './workshop.testing'

test('a task issues material, reports work, passes inspection and stocks its product in', () => {
  const { make, begin, info, materials, steps, pick, use, report, accept, store, stockOf, ...shop } =
    openWorkshop()
  const { pot, soil, stand } = shop
  const task_id = begin({ is_in_order: 1 })
  expect(info(task_id)).toMatchObject({
    task_no: 'SC260315-0001',
    status: 3,
    amout: '0.00',
    material_count: 2,
    process_count: 2,
    step_list: { process_step: 0, material_step: 0, acceptance_step: 0, inbound_step: 0, complete_step: 0 },
    action_list: { complete: '1', cancel: '1', delete: '1', edit: '0' },
  })

  pick(task_id, 1, 20, 4)
  use(task_id, [15, 2])
  expect(stockOf(pot, soil)).toEqual([20, 6])
  // Scrapped material has to be issued again. Unused material can be returned.
  expect(materials(task_id, { op_type: 1, warehouse_id: shop.warehouse_id })).toMatchObject([
    { received_quantity: 20, used_quantity: 15, waste_quantity: 2, remain_quantity: 3, max_picking: 2 },
    { received_quantity: 4, max_picking: 1, stock_count: 6 },
  ])
  expect(() => pick(task_id, 1, 3)).toThrow('[花盆]数量不能大于2')
  expect(() => pick(task_id, 2, 4)).toThrow('[花盆]数量不能大于3')
  pick(task_id, 2, 3)

  expect(steps(task_id).map(({ status, status_cn }) => [status, status_cn])).toEqual([
    [2, '加工中'],
    [1, '待加工'],
  ])
  expect(() => report(task_id, 1, 1)).toThrow('请先完成前面的工序')
  report(task_id, 0, 10)
  const [first] = steps(task_id)
  expect(first).toMatchObject({ qualified_quantity: 10, remain_quantity: 0, amount: 20 })
  make('process_execution_status_update', { task_id, task_process_id: first!.id, status: 3 })
  report(task_id, 1, 9, { waste_quantity: 1, work_hour: 2.5 })

  accept(task_id, 8)
  expect(() => store(task_id, 9)).toThrow('[花架]数量不能大于8')
  store(task_id, 8)
  store(task_id, 3, 2)
  expect(stockOf(stand)).toEqual([5])
  expect(() => make('task_complete', { task_id })).toThrow('【成品入库数】少于【计划数】')
  accept(task_id, 2)
  store(task_id, 5)
  // 17 pots for 6, 4 bags for 3, 10 pieces for 2 and 2.5 hours for 30.
  expect(info(task_id)).toMatchObject({
    amout: '209.00',
    qualified_quantity: 10,
    stock_in_quantity: 10,
    inbound_count: 2,
    acceptance_count: 2,
    step_list: { process_step: 1, material_step: 1, acceptance_step: 2, inbound_step: 2, complete_step: 0 },
    action_list: { delete: '0' },
  })
  make('task_complete', { task_id })
  expect(info(task_id)).toMatchObject({ status: 4, completion_date: '2026-03-15' })
  expect(() => pick(task_id, 2, 1)).toThrow('该任务已完工')
})

test('the purchase price of a product is the cost of its task, or the price entered at the receipt', () => {
  const { make, begin, pick, report, accept, store, book, stand, ...shop } = openWorkshop({
    purchased_sync_price: 1,
  })
  const price = () => book.get(product, stand).purchase_price
  const task_id = begin({ unit: '箱', quantity: 10 })
  pick(task_id, 1, 20)
  report(task_id, 0, 10)
  accept(task_id, 10)
  const { employee_id, warehouse_id } = shop
  make('task_inbound', { task_id, op_type: 1, warehouse_id, employee_id, quantity: 4, unit_price: '' })
  // The cost of 10 boxes with 12 pieces: 20 pots for 6, 5 bags for 3 that aren't issued yet, and work on 10 pieces for 2.
  expect(make('get_task_inbound_list', { task_id, op_type: 1 }).InboundList).toMatchObject([
    { unit_price: 15.5 },
  ])
  expect(price()).toBe(1.29166667)
  store(task_id, 6)
  expect(price()).toBe(1.66666667)
  make('task_inbound', { task_id, op_type: 2, warehouse_id, employee_id, quantity: 1, unit_price: '' })
  expect(make('get_task_inbound_list', { task_id, op_type: 2 }).InboundList).toMatchObject([
    { unit_price: 18.2 }, // the average of both receipts
  ])
})

test('the receipts of a task share its cost, also if they come in parts or exceed the plan', () => {
  const { make, begin, info, step, line, pot, stand, pick, report, accept, book, ...shop } = openWorkshop({
    purchased_sync_price: 1,
  })
  const { employee_id, warehouse_id } = shop
  const material_data = [line(pot, 10, { purchase_price: 10 })]
  const task_id = begin({ material_data, process_data: [step('组装', 1, { wage: 20 })] })
  for (const quantity of [5, 5, 2]) {
    report(task_id, 0, quantity)
    accept(task_id, quantity)
    make('task_inbound', { task_id, op_type: 1, warehouse_id, employee_id, quantity, unit_price: '' })
  }
  pick(task_id, 1, 10)
  // The last two pieces needed no material, so all have become cheaper.
  const { InboundList } = make('get_task_inbound_list', { task_id, op_type: 1 })
  expect(InboundList.map(({ unit_price }: any) => unit_price)).toEqual([28.3333, 28.3333, 28.3333])
  expect(info(task_id).amout).toBe('340.00')
  expect(book.get(product, stand).purchase_price).toBe(28.3333)
})

test('products without an entered price cost their share of the task, whatever others were priced at; returns cost the average', () => {
  const { make, begin, step, line, pot, accept, employee_id, warehouse_id } = openWorkshop()
  const material_data = [line(pot, 10, { purchase_price: 10 })]
  const task_id = begin({ material_data, process_data: [step('组装', 1, { wage: 20 })] })
  accept(task_id, 10)
  const move = (op_type: number, quantity: number, unit_price: number | '' = '') => {
    make('task_inbound', { task_id, op_type, warehouse_id, employee_id, quantity, unit_price })
    return make('get_task_inbound_list', { task_id, op_type }).InboundList[0].unit_price
  }
  expect([move(1, 8, 5), move(1, 2), move(2, 5), move(1, 5)]).toEqual([5, 30, 10, 30])
})

test('the costs of a task leave alone what users have entered in older versions', () => {
  const { make, begin, accept, store, pick, db } = openWorkshop()
  const task_id = begin()
  accept(task_id, 10)
  store(task_id, 5) // for 20 yuan each
  const formerFields = `replace(fields, '"has_entered_price":1', '"has_calculated_price":0')`
  db.exec(`update records set fields = ${formerFields} where kind = 'taskMove'`)
  rebuildAll(db)
  pick(task_id, 1, 20)
  const { InboundList } = make('get_task_inbound_list', { task_id, op_type: 1 })
  expect(InboundList).toMatchObject([{ unit_price: 20 }])
})

test('a procedure can be ended before its inspection, and is reopened if all reports of it are deleted', () => {
  const { make, begin, step, steps, report } = openWorkshop()
  const task_id = begin({
    process_data: [step('涂胶', 1, { is_required_acceptance: 1 }), step('组装', 2)],
    is_in_order: 1,
  })
  const [gluing, assembly] = steps(task_id).map(({ id }) => id as number)
  const end = (task_process_id: number | undefined) =>
    make('process_execution_status_update', { task_id, task_process_id, status: 3 })
  const states = () => steps(task_id).map(({ status, completion_date }) => [status, completion_date])
  const reports = [report(task_id, 0, 4), report(task_id, 0, 6)]
  end(gluing)
  report(task_id, 1, 10)
  end(assembly)
  const today = '2026-03-15'
  const remove = (execution_id: number) => make('task_process_execution_delete', { execution_id })
  remove(reports[0]!.id)
  expect(states()).toEqual([
    [3, today],
    [3, today],
  ])
  remove(reports[1]!.id)
  expect(states()).toEqual([
    [2, ''],
    [3, today],
  ])
})

test("a task can't be completed while all of its material is still in stock", () => {
  const { make, begin, pick, accept, store, line, pot, soil, stand, stockOf, stock, warehouse_id, ...shop } =
    openWorkshop()
  const service = shop.book.save(product, {
    product_name: '喷漆',
    unit: '次',
    product_type: productTypes.service,
    category_id: shop.typed('producttype'),
  }).id
  const produce = (material_data = [line(pot, 5), line(soil, 2)]) => {
    const task_id = begin({ quantity: 1, material_data })
    accept(task_id, 1)
    store(task_id, 1)
    return task_id
  }
  const complete = (task_id: number) => make('task_complete', { task_id })
  const message = '物料还没有领料,请先在“物料信息”中领料'

  const unissued = produce()
  expect(() => complete(unissued)).toThrow(message)
  pick(unissued, 1, 1)
  const [{ id: picking_id }] = make('get_task_material_picking_list', {
    task_id: unissued,
    op_type: 1,
  }).PickingList
  make('task_material_picking_delete', { picking_id })
  expect(() => complete(unissued)).toThrow(message)
  pick(unissued, 1, 1)
  complete(unissued)
  // The customer has brought the material.
  const returned = produce()
  pick(returned, 1, 5)
  pick(returned, 2, 5)
  complete(returned)
  complete(produce([line(service, 1)]))
  // Only a stopped warehouse has the material.
  const outOfReach = produce()
  stock('SaveWarehouse', { warehouseId: warehouse_id, warehouse_name: '主仓', status: 2 })
  complete(outOfReach)
})

test('refuses to delete records that later ones depend on; records of a void task can be deleted', () => {
  const { make, begin, info, materials, pick, use, accept, store, stockOf, pot, stand } = openWorkshop()
  const task_id = begin()
  const last = (action: string, list: string, more: object = {}) =>
    make(action, { task_id, ...more })[list][0].id as number
  pick(task_id, 1, 6)
  const picking_id = last('get_task_material_picking_list', 'PickingList', { op_type: 1 })
  // Used material can be scrapped, too. The rest is then 0, not negative.
  use(task_id, [4, 3])
  expect(materials(task_id)[0]!.remain_quantity).toBe(0)
  expect(() => make('task_material_picking_delete', { picking_id })).toThrow('[花盆]已使用或退回')
  accept(task_id, 5)
  const acceptance_id = last('get_task_acceptance_list', 'AcceptanceList')
  store(task_id, 4)
  expect(() => make('task_acceptance_delete', { acceptance_id })).toThrow('成品入库数不能大于合格数')
  expect(() => accept(task_id, 3, { acceptance_id })).toThrow('成品入库数不能大于合格数')
  accept(task_id, 4, { acceptance_id })
  expect(() => make('task_delete', { task_id })).toThrow('该任务已有生产记录')

  make('task_cancel', { task_id })
  expect([info(task_id).status, ...stockOf(pot, stand)]).toEqual([5, 34, 4])
  expect(() => accept(task_id, 1)).toThrow('该任务已作废')
  const inbound_id = last('get_task_inbound_list', 'InboundList', { op_type: 1 })
  make('task_inbound_delete', { inbound_id })
  make('task_acceptance_delete', { acceptance_id })
  make('task_material_used_delete', { used_id: last('get_task_material_used_list', 'UsedList') })
  make('task_material_picking_delete', { picking_id })
  expect(stockOf(pot, stand)).toEqual([40, 0])
  make('task_delete', { task_id })
})

test("a plan awaits approval, and can't be changed once production has started", () => {
  const { make, book, company, plan, begin, addUser, ...shop } = openWorkshop()
  const boss = addUser()
  const audit_user_list = [{ user_id: boss.id, user_name: '', audit_user_group_id: 0 }]
  book.save(auditSetting, { workflow_type: 15, audit_mode: 1, audit_user_list })
  const files = (...names: string[]) => ({ attach_filename: names.join(), attach_filepath: names.join() })
  const task_id = begin({ status: 1, ...files('a.jpg', 'b.pdf') })
  const state = () => make('get_task_info2', { task_id }).TaskInfo
  const countTasks = (status: number) => make('get_task_list', { status }).RecordCount as number
  expect(state()).toMatchObject({ status: 1, action_list: { edit: '1', audit: '0' } })
  expect(() => shop.pick(task_id, 1, 1)).toThrow('该任务尚未开始生产')

  const [material] = state().material_list
  const changed = { ...material, quantity: 22 }
  begin({ task_id, material_data: [changed, shop.line(shop.soil, 1)], ...files('c.jpg') })
  // Forms send only pictures.
  expect(state().attach_list.map(({ file_path }: any) => file_path)).toEqual(['c.jpg', 'b.pdf'])
  expect(state().material_list.map(({ id }: any) => id === material.id)).toEqual([true, false])
  expect([state().status, countTasks(1), countTasks(2)]).toEqual([2, 0, 1])
  expect(boss.ask('UserService.GetTodoList').TodoList).toMatchObject([{ remark: '花架 10个' }])
  expect(boss.ask('UserService.GetMessageList').MessageList[0].content).toContain('花架 10个')
  const decide = (auditType: number) => boss.ask('ProductionService.task_audit', { task_id, auditType })
  expect(boss.ask('ProductionService.get_task_info2', { task_id }).TaskInfo.action_list.audit).toBe('1')
  decide(2)
  expect([state().status, state().status_cn]).toEqual([1, '已驳回'])
  begin({ task_id })
  decide(1)
  expect([state().status, countTasks(3)]).toEqual([3, 1])
  expect(() => begin({ task_id })).toThrow('该任务已开始生产')
  shop.pick(task_id, 1, 1)
})

test('if only creators can change records, other users can work on a task but not complete it', () => {
  const { make, addUser, begin, accept, pick, info } = openWorkshop({
    other_module_modify_only_self: 1,
    bill_modify_only_self: 1,
  })
  const task_id = begin()
  accept(task_id, 5)
  pick(task_id, 1, 1)
  const colleague = addUser(allRights)
  const askColleague = (action: string, fields: object) =>
    colleague.ask(`ProductionService.${action}`, fields)
  const { acceptance_id, picking_id } = {
    acceptance_id: make('get_task_acceptance_list', { task_id }).AcceptanceList[0].id,
    picking_id: make('get_task_material_picking_list', { task_id, op_type: 1 }).PickingList[0].id,
  }
  const noActions = { edit: '0', delete: '0' }
  expect(askColleague('get_task_info', { task_id }).TaskInfo.action_list).toMatchObject({
    ...noActions,
    complete: '0',
    cancel: '0',
    working: '1',
  })
  expect(askColleague('get_task_acceptance_info', { acceptance_id }).AcceptanceInfo.action_list).toEqual(
    noActions,
  )
  expect(askColleague('get_task_material_picking_detail', { picking_id }).action_list).toEqual(noActions)
  for (const [action, fields] of [
    ['task_cancel', { task_id }],
    ['task_acceptance_delete', { acceptance_id }],
    ['task_material_picking_delete', { picking_id }],
  ] as const)
    expect(() => askColleague(action, fields)).toThrow('只有录入人和管理员可以')
  // He can change inspections of his own.
  askColleague('task_acceptance_save', {
    ...make('get_task_acceptance_info', { acceptance_id }).AcceptanceInfo,
    acceptance_id: 0,
  })
  const [{ id }] = askColleague('get_task_acceptance_list', { task_id }).AcceptanceList
  expect(
    askColleague('get_task_acceptance_info', { acceptance_id: id }).AcceptanceInfo.action_list.delete,
  ).toBe('1')
  expect(info(task_id).action_list.complete).toBe('1')
})

test('refuses negative quantities, empty forms and disabled warehouses; limits in boxes are rounded down', () => {
  const { make, begin, pick, use, accept, store, line, stand, stockOf, warehouse_id, ...shop } =
    openWorkshop()
  const task_id = begin({ unit: '箱', quantity: 1, material_data: [line(shop.pot, 1), line(shop.pot, 40)] })
  accept(task_id, 1)
  store(task_id, 1)
  expect(stockOf(stand)).toEqual([12])
  expect(() => pick(task_id, 1, -1)).toThrow('数量不能小于0')
  expect(() => pick(task_id, 1, 0)).toThrow('数量不能为0')
  expect(() => use(task_id, ['', ''])).toThrow('请填写本次用料或废料')
  expect(() => accept(task_id, 0)).toThrow('验收总数量不能为0')
  // Together, both lines need more than the 40 pots in stock. The setting for sales without stock doesn't matter.
  expect(() => pick(task_id, 1, 1, 40)).toThrow('库存不足')

  const task = begin({ material_data: [line(stand, 10), line(stand, 5, { unit: '箱' })] })
  pick(task, 1, 10)
  // 2 pieces are left: a sixth of a box.
  expect(shop.materials(task, { op_type: 1, warehouse_id })[1]!.max_picking).toBe(0.166666)
  expect(() => pick(task, 1, 0, 0.166667)).toThrow('数量不能大于0.166666')
  shop.stock('SaveWarehouse', { warehouseId: warehouse_id, warehouse_name: '主仓', status: 2 })
  expect(() => pick(task, 2, 1)).toThrow('主仓已停用')
})

test('hides prices from viewers, and tasks of hidden projects', () => {
  const { make, begin, addUser, pick, report, book, company, line, stand, payee_id, paytype_id, typed } =
    openWorkshop()
  const { id: project_id } = book.first(project)!
  const tasks = [begin({ project_id }), begin()] as const
  for (const task_id of tasks) {
    pick(task_id, 1, 1)
    report(task_id, 0, 1)
  }
  const modules = ['production_task', 'production_piecework', 'expenditure_list'] as const
  const viewer = addUser(rightsFor([...modules], ['show', 'view']))
  const read = (action: string, more: object = {}) =>
    viewer.ask(`ProductionService.${action}`, { task_id: tasks[0], ...more })
  expect(read('get_task_info').TaskInfo).toMatchObject({ quantity: 10, amout: '' })
  expect(read('get_task_material_list').MaterialList[0]).toMatchObject({ purchase_price: '', quantity: 20 })
  const plan = { task_id: 0, task_name: '喷漆', payee_id, planned_completion_date: '2026-04-01', status: 2 }
  const { id: task_id } = make('outsourcing_save', {
    ...plan,
    product_data: [line(stand, 1, { unit_price: 12.34 })],
  })
  expect(JSON.stringify(read('get_outsourcing_info2', { task_id }))).not.toContain('12.34')
  expect(() => read('task_cancel')).toThrow('暂无该权限')

  const counts = () =>
    [
      read('get_task_list'),
      read('get_task_material_picking_list', { task_id: 0, op_type: 1 }),
      read('get_process_execution_employee', { charging_type: 1 }),
    ].map(({ RecordCount }) => RecordCount as number)
  expect(counts()).toEqual([2, 2, 2])
  const scope = { classes: {}, is_restrict_project_data: 1, is_restrict_department_data: 0 }
  company.patch(user, viewer.id, {
    scopes: { [book.id]: scope },
    rights: { [book.id]: allRights },
  } as object)
  expect(counts()).toEqual([1, 1, 1])
  expect(() => read('get_task_material_list', { task_id: tasks[1] })).toThrow('任务不存在')

  // Users can't add costs to a task that they can't see.
  const relation_id = make('outsourcing_save', { ...plan, product_data: [line(stand, 1)] }).id
  const bill = {
    money: 5,
    expenditure_date: '2026-03-15',
    paytype_id,
    payee_id,
    project_id,
    relation_type: 12,
  }
  const category_id = typed('expendituretype')
  const spend = (ask: typeof viewer.ask) =>
    ask('FinanceService.SaveExpenditure', { ...bill, category_id, relation_id })
  expect(() => spend(viewer.ask)).toThrow('数据不存在')
  expect(() => spend(addUser(allRights).ask)).not.toThrow()
})
