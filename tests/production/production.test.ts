import { type App, button, expect, test } from '../app'
import { addGoods, boxed } from '../products/goods'
import {
  goBack,
  textbox,
  pickFromList,
  footButton,
  selectProduct,
  openRecords,
  deleteRecord,
  submitForm,
} from './steps'

/** Adds a stand made of two boards and four screws, which two employees assemble. */
async function openWorkshop(app: App) {
  const { ids, warehouse } = await addGoods(app, {
    花架: boxed,
    木板: { purchase_price: 6, stock: 40 },
    螺丝: { purchase_price: 0.1, stock: 100 },
    木屑: {},
  })
  const make = (action: string, fields: object) => app.ask('ProductionService', action, { ...fields })
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 2 })
  const staff: string[] = EmployeeList.map((person: { real_name: string }) => person.real_name)
  const material = (name: string, quantity: number, purchase_price: number) => ({
    id: 0,
    product_id: ids[name],
    unit: '个',
    quantity,
    purchase_price,
  })
  const bom_product_id = ids.花架
  const material_data = [material('木板', 2, 6), material('螺丝', 4, 0.1)]
  await make('bom_material_save2', { bom_product_id, material_data })
  await make('bom_process_save', {
    bom_product_id,
    process_name: '组装',
    execution_order: 1,
    wage: 2,
    process_employee_data: EmployeeList.map(({ id }: { id: number }) => ({ employee_id: id })),
  })
  const stock = async (name: string) =>
    (await app.ask('StockService', 'UpdateProductStockCount', { productId: ids[name], warehouse_id: 0 }))
      .stock_count
  /** Starts a task that makes stands of two boards each. */
  async function startTask(quantity: number) {
    const employee_id: number = EmployeeList[0].id
    const assembly = { id: 0, process_name: '组装', execution_order: 1, wage: 2, employee_ids: employee_id }
    const { id: task_id } = await make('task_save', {
      task_id: 0,
      product_id: ids.花架,
      unit: '个',
      quantity,
      planned_completion_date: '2026-04-01',
      material_data: [material('木板', 2 * quantity, 6)],
      process_data: [assembly],
      status: 2,
    })
    return { task_id, employee_id }
  }
  return { ids, warehouse, staff, make, stock, startTask }
}

test('plans a task, issues material, reports work, inspects the product and stocks it in @remote', async ({
  app,
  page,
}) => {
  const { staff, stock } = await openWorkshop(app)
  const [worker] = staff as [string]
  await app.open('mrpTaskManage')
  await button(page, '新增生产任务').first().click()
  await footButton(app, '提交').click()
  await expect(app.toast).toHaveText('请选择加工产品')

  // Materials and wages of a box are those of twelve stands.
  await button(page, /^生产产品/).click()
  await selectProduct(app, '花架')
  await page.getByRole('radio', { name: '箱' }).click()
  await button(page, '增加').last().click()
  await button(page, '加入购物车').click()
  await button(page, '选好了').click()
  await expect(button(page, /木板/)).toContainText('24所需数量')
  await page.getByRole('tab', { name: '生产工序' }).click()
  await button(page, /新增临时工序/).click()
  await textbox(app, '工序名称').fill('检验')
  await textbox(app, '执行顺序').fill('2')
  await page.getByRole('radio', { name: '计时' }).click()
  await textbox(app, '工价').fill('30')
  await button(page, '添加员工').click()
  await page.getByRole('checkbox', { name: worker }).click()
  await footButton(app, '保存').click()
  await footButton(app, '保存').click()
  await expect(page.getByRole('link', { name: /检验/ })).toContainText(`${worker}等1人`)
  await button(page, /^计划完工日期/).click()
  await button(page, '确认').click()
  await submitForm(app, '提交')

  // No approval is needed, so the task starts at once.
  await page.getByRole('link', { name: /花架/ }).click()
  await expect(page.getByText('物料信息 [2]')).toBeVisible()
  await button(page, '完工').click()
  await expect(page.getByText('暂时无法进行完工操作')).toBeVisible()
  await button(page, '取消').click()

  await button(page, /物料信息/).click()
  await button(page, '生产领料').click()
  await expect(page.getByText('默认仓库')).toBeVisible()
  const boards = page.locator('.line', { hasText: '木板' })
  await boards.getByRole('textbox').fill('30')
  await expect(boards.getByRole('textbox')).toHaveValue('24')
  await boards.getByRole('textbox').fill('')
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('请选择领料人')
  await pickFromList(app, /^领料人/, worker)
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('领料总数不能等于0')
  await page.getByRole('checkbox', { name: '一键生产领料' }).click()
  await submitForm(app)
  await expect(page.locator('.line', { hasText: '木板' })).toContainText('24领料数')
  expect([await stock('木板'), await stock('螺丝')]).toEqual([16, 52])
  await button(page, '用料登记').click()
  const used = page.locator('.line', { hasText: '木板' })
  await used.getByRole('button', { name: '全部' }).click()
  await submitForm(app)
  await expect(page.getByText(/已用: 24,报废: 0, 可用: 0/)).toBeVisible()
  await goBack(app)

  // Reports the work on both procedures.
  await button(page, /工序信息 \[2\]/).click()
  const step = (name: string) => page.getByRole('link', { name })
  await step('组装').getByRole('button', { name: '执行', exact: true }).click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('请选择检查人员')
  await pickFromList(app, /^检查人员/, worker)
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('请填写合格数或报废数')
  await textbox(app, '合格数量').first().fill('1')
  await submitForm(app)
  await expect(step('组装')).toContainText('所需费用：24')
  await step('组装').getByRole('button', { name: '结束' }).click()
  await button(page, '确定').click()
  await expect(step('组装').getByRole('button', { name: '返工' })).toBeVisible()
  await step('检验').getByRole('button', { name: '执行', exact: true }).click()
  await pickFromList(app, /^检查人员/, worker)
  await textbox(app, '合格数量').fill('1')
  await textbox(app, '时长').fill('0.5')
  await submitForm(app)
  await expect(step('检验')).toContainText('所需费用：15')
  await goBack(app)

  await button(page, /入库记录 \[0\]/).click()
  await button(page, '成品入库').click()
  await textbox(app, '本次入库数').fill('1')
  await expect(textbox(app, '本次入库数')).toHaveValue('0') // nothing was inspected yet
  await goBack(app)
  await goBack(app)
  await button(page, /验收记录 \[0\]/).click()
  await button(page, '添加验收记录').click()
  await button(page, /^验收日期/).click()
  await button(page, '确认').click()
  await pickFromList(app, /^验收人员/, worker)
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('验收总数量不能为0')
  await textbox(app, '合格数量').fill('1')
  await submitForm(app)
  await expect(page.getByRole('link', { name: /验收日期/ })).toContainText('验收类型 : 成品')
  await goBack(app)
  await button(page, /入库记录 \[0\]/).click()
  await button(page, '成品入库').click()
  await pickFromList(app, /^入库人员/, worker)
  await textbox(app, '本次入库数').fill('12')
  await expect(textbox(app, '本次入库数')).toHaveValue('1')
  await textbox(app, '入库单价').fill('260')
  await submitForm(app)
  await expect(page.getByText('入库数量 : 1')).toBeVisible()
  expect(await stock('花架')).toBe(12)
  await goBack(app)

  // 24 boards at 6, 48 screws at 0.1, and the work.
  await expect(page.getByText('187.80')).toBeVisible()
  await button(page, '完工').click()
  await button(page, '确定').click()
  await expect(button(page, '作废')).toBeHidden()
  await goBack(app)
  await expect(page.getByRole('link', { name: /花架/ })).toContainText('已完工')
})

test('a plan loads the materials of its product, and production starts after the approval', async ({
  app,
  page,
}) => {
  const { ids, staff } = await openWorkshop(app)
  const { userId } = await app.session()
  await app.ask('UserService', 'SaveAuditSettingWithDeptProject', {
    audit_setting_list: [
      { workflow_type: 15, is_one_approve: 1, audit_mode: 1, audit_user_list: [{ user_id: userId }] },
    ],
  })
  await app.open('mrpAddTask', { task_id: 0 })
  const selectOther = async (name: string) => {
    await button(page, /^生产产品/).click()
    await selectProduct(app, name)
    await button(page, '选好了').click()
  }
  const selectStand = async (unit: string) => {
    await button(page, /^生产产品/).click()
    await selectProduct(app, '花架')
    await page.getByRole('radio', { name: unit }).click()
    await button(page, '增加').last().click()
    await button(page, '加入购物车').click()
    await button(page, '选好了').click()
  }
  await selectStand('个')
  await expect(page.getByText('所需物料共2种')).toBeVisible()
  // A later change of the quantity doesn't change the materials.
  await textbox(app, '生产数量').fill('50')
  await expect(page.getByText('所需物料是1个的用量')).toBeVisible()
  await selectStand('箱')
  await expect(page.getByText('的用量')).toBeHidden()
  await expect(button(page, /木板/)).toContainText('24所需数量')

  // The materials of the previous product are removed, also if those of the new one can't be loaded.
  app.refuse('get_bom_material_list', '系统繁忙')
  await selectOther('木屑')
  await expect(app.toast).toHaveText('系统繁忙')
  await expect(page.getByText('所需物料共0种')).toBeVisible()
  app.restore('get_bom_material_list')
  await button(page, /重新加载/).click()
  await expect(page.getByText('物料或工序加载失败')).toBeHidden()
  await button(page, /添加物料/).click()
  await selectProduct(app, '木板')
  await button(page, '选好了').click()
  await button(page, /木板/).click()
  await textbox(app, '所需数量').fill('0.5')
  await button(page, '保存').click()
  await expect(button(page, /木板/)).toContainText('3所需费用')
  await button(page, /^计划完工日期/).click()
  await button(page, '确认').click()
  await footButton(app, '保存草稿').click()
  await expect(app.toast).toHaveText('请选择工序信息')
  await expect(page.getByRole('tab', { name: '生产工序' })).toHaveAttribute('aria-selected', 'true')
  await button(page, /新增临时工序/).click()
  await textbox(app, '工序名称').fill('筛选')
  await textbox(app, '执行顺序').fill('1')
  await button(page, '添加员工').click()
  await page.getByRole('checkbox', { name: staff[0] }).click()
  await footButton(app, '保存').click()
  await footButton(app, '保存').click()
  await submitForm(app, '提交')

  const { TaskList } = await app.ask('ProductionService', 'get_task_list')
  await app.open('mrpTaskInfoDetail', { task_id: TaskList[0].id })
  await expect(app.top.getByText('待审核', { exact: true })).toBeVisible()
  const decide = async (name: string, remark: string) => {
    await button(page, name).click()
    await page.getByPlaceholder('请输入备注信息').fill(remark)
    await button(page, '确定').click()
    await expect(app.toast).toHaveText('操作账单成功')
  }
  await decide('驳回', '太少了')
  await expect(page.getByText('备注: 太少了')).toBeVisible()
  await button(page, '编辑').click()
  await expect(button(page, /木板/)).toContainText('0.5所需数量')
  await textbox(app, '生产数量').fill('20')
  await submitForm(app, '提交')
  await expect(app.top.getByText('20 个')).toBeVisible()
  await decide('通过', '')
  await expect(app.top.getByText('加工中')).toBeVisible()
  await expect(button(page, '编辑')).toBeHidden()
  const { TaskInfo } = await app.ask('ProductionService', 'get_task_info', { task_id: TaskList[0].id })
  expect(TaskInfo).toMatchObject({ product_id: ids.木屑, quantity: 20, material_count: 1, status: 3 })
})

test('deletes the movements and reports of a task one by one', async ({ app, page }) => {
  const { warehouse, staff, make, stock, startTask } = await openWorkshop(app)
  const { task_id, employee_id } = await startTask(5)
  const { MaterialList } = await make('get_task_material_list', { task_id })
  await make('task_material_picking', {
    task_id,
    op_type: 1,
    warehouse_id: warehouse,
    employee_id,
    material_data: [{ id: MaterialList[0].id, picking_quantity: 10 }],
  })
  await make('task_material_used', {
    task_id,
    material_data: [{ id: MaterialList[0].id, used_quantity: 8, waste_quantity: 1 }],
  })

  await app.open('mrpTaskMaterialManage', { task_id, task_status: 3 })
  await button(page, '生产退料').click()
  await pickFromList(app, /^退料人/, staff[0]!)
  await page.getByRole('button', { name: '全部' }).click()
  await submitForm(app)
  await expect(page.locator('.line')).toContainText('1退料数')
  expect(await stock('木板')).toBe(31)

  await openRecords(app, '领料记录')
  await page.getByRole('link', { name: /领料时间/ }).click()
  await expect(page.getByText('本次领料 : 10')).toBeVisible()
  await deleteRecord(app)
  await expect(app.toast).toHaveText('[木板]已使用或退回,请先删除用料或退料记录')
  await goBack(app)
  await goBack(app)
  await openRecords(app, '用料记录')
  await page.getByText('明细').click()
  await deleteRecord(app)
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await goBack(app)
  await expect(page.locator('.line')).toContainText('可用: 9')

  // By-products need no plan, and their records can be deleted directly.
  await app.open('mrpTaskStorageManage', { task_id, task_status: 3 })
  await button(page, '副产品入库').click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('请选择入库副产品')
  await button(page, /^入库产品/).click()
  await selectProduct(app, '木屑')
  await button(page, '选好了').click()
  await expect(textbox(app, '本次入库数')).toHaveValue('1')
  await submitForm(app)
  expect(await stock('木屑')).toBe(1)
  await openRecords(app, '副产品入库记录')
  await deleteRecord(app)
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  expect(await stock('木屑')).toBe(0)

  // The list of returned material for all tasks.
  await app.open('mrpMaterialReceiveRecord', { op_type: 2 })
  await button(page, /任务类型/).click()
  await page.getByRole('option', { name: '委外加工' }).click()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await button(page, /委外加工/).click()
  await page.getByRole('option', { name: '生产任务' }).click()
  await page.getByRole('link', { name: /任务编号/ }).click()
  await expect(page.getByText('本次退料 : 1')).toBeVisible()
})
