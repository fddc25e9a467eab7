import { type App, button, expect, pickDay, test, today } from '../app'
import { addGoods } from '../products/goods'

/** Adds a task with unpaid work of two employees. */
async function addUnpaidWork(app: App, charging_type: number) {
  const make = (action: string, fields: object) =>
    app.ask('ProductionService', action, fields as Record<string, unknown>)
  const { ids } = await addGoods(app, { 花架: {}, 木板: {} })
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 2 })
  const people: number[] = EmployeeList.map(({ id }: { id: number }) => id)
  const line = { id: 0, unit: '个', quantity: 10, purchase_price: 6, amount: 60 }
  const step = { id: 0, process_name: '组装', execution_order: 1, charging_type, wage: 2 }
  const { id: task_id } = await make('task_save', {
    task_id: 0,
    product_id: ids.花架,
    unit: '个',
    quantity: 10,
    planned_completion_date: today,
    material_data: [{ ...line, product_id: ids.木板 }],
    process_data: [{ ...step, employee_ids: people.join() }],
    status: 2,
  })
  const { ProcessList } = await make('get_task_process_list', { task_id })
  await make('task_process_execution', {
    task_id,
    task_process_id: ProcessList[0].id,
    employee_id: people[0],
    process_employee_data: people.map((employee_id) => ({
      employee_id,
      qualified_quantity: 5,
      work_hour: 4,
    })),
  })
}

const sheets = [
  {
    kind: '计件',
    charging_type: 1,
    list: 'mrpTaskWage',
    add: '请选择未计件的工序执行记录',
    dateError: '日期不能为空',
    paid: '计件数量',
    total: '计件总数量',
  },
  {
    kind: '计时',
    charging_type: 2,
    list: 'mrpTaskTimeWage',
    add: '请选择未计时的工序执行记录',
    dateError: '计时日期不能为空',
    paid: '工作时长',
    total: '总工作时长',
  },
] as const

for (const { kind, charging_type, list, add, dateError, paid, total } of sheets)
  test(`${list}: a wage sheet pays work once, and deleting it makes the work unpaid again`, async ({
    app,
    page,
  }) => {
    await addUnpaidWork(app, charging_type)
    await app.open(list)
    await button(page, `新增${kind}工资`).click()
    await button(page, '保存').click()
    await expect(app.toast).toHaveText(dateError)
    await pickDay(page, `${kind}日期`)
    await button(page, '保存').click()
    await expect(app.toast).toHaveText('员工不能为空')

    await button(page, add).click()
    const reports = page.getByRole('checkbox')
    await reports.first().click()
    await button(page, '保存').click()
    await button(page, add).click()
    await expect(reports).toHaveCount(1) // the work on this sheet isn't listed
    await page.goBack()
    await page.getByRole('textbox', { name: paid }).fill('3')
    await page.getByRole('textbox', { name: '工价' }).fill('1.1')
    await expect(page.locator('output')).toHaveText('3.3')
    await button(page, '保存').click()
    await app.skip()

    await page.getByRole('link').first().click()
    await expect(app.top.locator('.van-cell', { hasText: total })).toContainText('3')
    await expect(app.top.locator('.van-cell', { hasText: '总金额' })).toContainText('3.30')
    await page.goBack()
    await button(page, '执行记录').click()
    await expect(app.top.getByText(/^J[JS]26/)).toHaveCount(1)
    await expect(app.top.getByText('未关联')).toHaveCount(1)
    await page.goBack()

    await page.getByRole('link').first().click()
    await button(page, '删除').click()
    await button(page, '确定').click()
    await app.skip()
    await expect(page.getByText('暂无数据')).toBeVisible()
    await button(page, '执行记录').click()
    await expect(app.top.getByText('未关联')).toHaveCount(2)
  })

test('selected work stays selected after a search until the next selection', async ({ app, page }) => {
  const row = { employee_id: 1, task_no: 'SC1', process_name: '裁纸', product_name: '纸', wage: 0.35 }
  const all = ['甲', '乙', '丙'].map((employee_name, id) => ({
    ...row,
    id,
    employee_name,
    qualified_quantity: 10,
  }))
  app.answer('get_process_execution_employee', ({ keyword = '' }) => {
    const EmployeeList = all.filter(({ employee_name }) => employee_name.includes(keyword))
    return { EmployeeList, RecordCount: EmployeeList.length }
  })
  await app.open('mrpAddTaskWage')
  await button(page, '请选择未计件的工序执行记录').click()
  const search = async (text: string) => {
    await page.getByPlaceholder('请输入搜索关键词').fill(text)
    await page.getByPlaceholder('请输入搜索关键词').press('Enter')
    await expect(page.getByRole('checkbox')).toHaveCount(1)
  }
  const toggle = (name: string) => page.getByRole('checkbox', { name }).click()
  await toggle('甲')
  await search('乙')
  await expect(page.getByText('已选 1 条')).toBeVisible()
  await toggle('乙')
  await expect(page.getByText('已选 1 条')).toBeVisible()
  await search('丙')
  await button(page, '保存').click()
  await expect(app.top.locator('.list-item')).toHaveCount(1)
  await expect(app.top.locator('.list-item')).toContainText('乙')
  await expect(page.locator('output')).toHaveText('3.5')
})
