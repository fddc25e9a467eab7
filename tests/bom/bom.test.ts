import { type App, button, expect, test } from '../app'
import { addGoods, boxed } from '../products/goods'

const save = async (app: App, name = '保存') => {
  await app.page.locator('[id^=foot-]:visible').getByRole('button', { name, exact: true }).click()
  await app.skip()
}

test('adds materials to a product and edits them one by one', async ({ app, page }) => {
  await addGoods(app, { 花架: {}, 木板: { purchase_price: 6 }, 螺丝: { purchase_price: 0.1 } })
  await app.open('mrpGoodsBomManage')
  await expect(page.getByText('BOM产品列表 (3)')).toBeVisible()
  await button(page, /花架/).click()
  await button(page, '添加物料').click()
  await button(page, '保存并提交').click()
  await expect(app.toast).toHaveText('BOM物料不能为空')
  // The same material twice is one line. Quantities can be fractions.
  for (const name of ['木板', '螺丝', '木板']) {
    await button(page, '添加BOM物料').click()
    await app.top.getByPlaceholder('请输入搜索关键词').fill(name)
    await app.top.getByPlaceholder('请输入搜索关键词').press('Enter')
    await page.getByRole('checkbox', { name }).first().click()
    await button(page, '选好了').click()
  }
  await expect(page.getByText('BOM物料列表 (2)')).toBeVisible()
  await button(page, /螺丝/).click()
  await page.getByRole('textbox', { name: '价格' }).fill('0.333')
  await page.getByRole('textbox', { name: '所需数量' }).fill('1.5')
  await button(page, '保存').click()
  await expect(button(page, /螺丝/)).toContainText('0.4995')
  await save(app, '保存并提交')

  await button(page, /物料信息 \[2\]/).click()
  await expect(button(page, /木板/)).toContainText('2所需数量')
  await button(page, /螺丝/).click()
  await page.getByRole('textbox', { name: '成本价' }).fill('0')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成本价不能小于等于0')
  await page.getByRole('textbox', { name: '成本价' }).fill('2')
  await save(app)
  await expect(button(page, /螺丝/)).toContainText('3所需费用')
  await button(page, /螺丝/).click()
  await button(page, '删除').click()
  await button(page, '确定').click()
  await app.skip()
  await expect(page.getByText('物料列表 (1)')).toBeVisible()
  await page.goBack()
  await page.goBack()
  await button(page, /物料筛选/).click()
  await page.getByRole('option', { name: '已设置物料' }).click()
  await expect(page.getByText('BOM产品列表 (1)')).toBeVisible()
  await expect(page.getByText('所需物料: 1 种')).toBeVisible()
})

test('copies a procedure from the library, and edits the copy without changing the original', async ({
  app,
  page,
}) => {
  const { ids } = await addGoods(app, { 花架: {} })
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 3 })
  const [first, second, third] = EmployeeList.map((person: { real_name: string }) => person.real_name)
  const process_employee_data = [{ employee_id: EmployeeList[0].id }]
  const cut = { process_name: '裁板', execution_order: 1, process_employee_data }
  await app.ask('ProductionService', 'process_save', cut)
  await app.open('mrpGoodsBomProcedureList', { productId: ids.花架! })
  await button(page, '选择固定工序').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('请选择工序')

  // A missing procedure can be added from the picker.
  await button(page, '新增工序').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('工序名称不能为空')
  await page.getByRole('textbox', { name: '工序名称' }).fill('覆膜')
  await page.getByRole('textbox', { name: '执行顺序' }).fill('5')
  await page.getByRole('radio', { name: '计时' }).click()
  await page.getByRole('textbox', { name: '参考工时' }).fill('1.5')
  const pick = async (...names: string[]) => {
    await button(page, '添加员工').click()
    for (const name of names) await page.getByRole('checkbox', { name }).click()
    await button(page, '保存').click()
  }
  await pick(first, second)
  await button(page, `删除${first}`).click()
  await pick(second, third)
  await expect(app.top.locator('.row .name')).toHaveText([second, third])
  await button(page, '添加员工').click()
  await page.goBack() // a removed employee doesn't come back
  await expect(app.top.locator('.row .name')).toHaveText([second, third])
  await save(app)

  const laminating = page.getByRole('checkbox', { name: /覆膜/ })
  await page.getByRole('checkbox', { name: /裁板/ }).click()
  await laminating.click()
  await expect(page.getByText('已选 2 条')).toBeVisible()
  await app.top.getByPlaceholder('请输入搜索关键词').fill('覆')
  await app.top.getByPlaceholder('请输入搜索关键词').press('Enter')
  await expect(page.getByText('已选 0 条')).toBeVisible()
  await laminating.click()
  await save(app)

  await page.getByRole('link', { name: /覆膜/ }).click()
  await expect(app.top.getByText('计时', { exact: true })).toBeVisible()
  await button(page, '编辑').click()
  await page.getByRole('textbox', { name: '工价' }).fill('32')
  await page.getByRole('radio', { name: '计件' }).click()
  await save(app)
  await expect(app.top.getByText('计件', { exact: true })).toBeVisible()
  const { ProcessList } = await app.ask('ProductionService', 'get_process_list', { keyword: '覆膜' })
  expect(ProcessList).toMatchObject([{ charging_type: 2, wage: 0, time_consuming: 1.5 }])
  await button(page, '删除').click()
  await button(page, '确定').click()
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
})

test('adding a product adds its materials, calculated for the selected unit', async ({ app, page }) => {
  const { ids } = await addGoods(app, { 花架: boxed, 木板: { purchase_price: 6 } })
  const plank = { id: 0, product_id: ids.木板, unit: '个', quantity: 2, purchase_price: 6, amount: 12 }
  const bill = { bom_product_id: ids.花架, material_data: [plank] }
  await app.ask('ProductionService', 'bom_material_save2', bill)

  await app.open('mrpAddFastTask', { task_id: 0 })
  const pick = async () => {
    await button(page, /添加成品/).click()
    await page.getByRole('checkbox', { name: '花架' }).click()
    await page.getByRole('radio', { name: '箱' }).click()
    await page.getByRole('dialog').getByRole('button', { name: '增加' }).click()
    await button(page, '加入购物车').click()
    await button(page, '选好了').click()
  }
  const materials = async () => {
    await page.getByRole('tab', { name: '生产物料' }).click()
    await expect(button(page, /木板/)).toContainText('24所需数量')
    await page.getByRole('tab', { name: '生产成品' }).click()
  }
  await pick()
  await materials()
  // A later change of the quantity doesn't change the materials.
  const enterQuantity = async (quantity: string, name = /花架/) => {
    await button(page, name).click()
    await page.getByRole('textbox', { name: '所需数量' }).fill(quantity)
    await button(page, '保存').click()
  }
  await enterQuantity('5')
  await expect(page.getByText('所需物料是1箱的用量')).toBeVisible()
  await enterQuantity('1')
  await expect(page.getByText('的用量')).toBeHidden()
  // A product without a bill of materials adds none, so they aren't for any quantity of it.
  await button(page, /添加成品/).click()
  await page.getByRole('checkbox', { name: '木板' }).click()
  await button(page, '选好了').click()
  await enterQuantity('5', /木板/)
  await expect(button(page, /木板/)).toContainText('5所需数量')
  await expect(page.getByText('的用量')).toBeHidden()
  app.refuse('get_bom_material_list2', '服务暂不可用')
  await pick()
  await expect(app.toast).toHaveText('服务暂不可用')
  await expect(button(page, /花架/)).toContainText('2所需数量')
  await expect(page.getByText('所需物料是1箱的用量')).toBeVisible()
  await materials()
})

test('the product pickers of production can add a product', async ({ app, page }) => {
  for (const [name, comeType] of [
    ['mrpTaskSelectGoods', 30],
    ['mrpCommonSelectGoods', 20],
  ] as const) {
    await app.open(name, { comeType })
    await button(page, '新增').click()
    await expect(app.top).toHaveAttribute('data-page', 'editorErpGoods')
  }
})

test('the employee picker can add an employee, and then lists him', async ({ app, page }) => {
  await app.open('workDataPremissionClassify', { classifyType: 4 })
  await button(page, '新增').click()
  await page.getByLabel('员工名称').fill('苏木')
  await button(page, /^所属部门/).click()
  await page.getByRole('button', { name: '市场部' }).click()
  await button(page, /^性别/).click()
  await page.getByRole('button', { name: '女' }).click()
  await button(page, /^入职时间/).click()
  await page.getByRole('button', { name: '确认' }).click()
  await save(app)
  await expect(page.getByRole('checkbox', { name: '苏木' })).toBeVisible()
})
