import { type App, button, enter, expect, pickDay, test, typeAmount } from '../app'
import { addGoods } from '../products/goods'
import {
  goBack,
  textbox,
  pickFromList,
  footButton,
  selectProduct,
  openRecords,
  deleteRecord,
  submitForm,
} from '../production/steps'

/** Adds plain boxes, which a supplier prints. */
async function addBoxes(app: App) {
  const { ids, warehouse } = await addGoods(app, { 素面箱: { purchase_price: 1.1, stock: 100 }, 印花箱: {} })
  const stock = async (name: string) =>
    (await app.ask('StockService', 'UpdateProductStockCount', { productId: ids[name], warehouse_id: 0 }))
      .stock_count
  const make = (action: string, fields: object) => app.ask('ProductionService', action, { ...fields })
  return { ids, warehouse, stock, make }
}
const line = ({ page }: App, name: string) => page.locator('.line:visible', { hasText: name })

test('a supplier gets material, returns products and is paid', async ({ app, page }) => {
  const { stock } = await addBoxes(app)
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 1 })
  await enter(app, 'mrpOutTaskManage')
  await button(page, '新增委外加工').first().click()
  await footButton(app, '提交').click()
  await expect(app.toast).toHaveText('请输入委外任务名称')
  await textbox(app, '委外任务名称').fill('纸箱印标志')
  await pickFromList(app, /^供应商/, '晨光文具店')
  await pickDay(page, '计划完工日期')
  await footButton(app, '提交').click()
  await expect(app.toast).toHaveText('请选择委外加工产品')
  await button(page, /添加委外产品/).click()
  await selectProduct(app, '印花箱')
  await button(page, '选好了').click()
  await button(page, /印花箱/).click()
  await expect(page.getByText('已选产品')).toBeVisible()
  await textbox(app, '价格').fill('0.8')
  await textbox(app, '所需数量').fill('50')
  await button(page, '保存').click()
  await expect(button(page, /印花箱/)).toContainText('40所需费用')
  await submitForm(app, '提交')

  // No approval is needed, so the task starts at once.
  await page.getByRole('link', { name: /纸箱印标志/ }).click()
  await expect(page.getByRole('list', { name: '进度' })).toHaveText('领料验收入库付款完成')
  await button(page, /出库物料 \[0\]/).click()
  await button(page, '添加物料').click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('请选择物料名称')
  await button(page, /^物料名称/).click()
  await selectProduct(app, '素面箱')
  await button(page, '选好了').click()
  await expect(textbox(app, '成本价')).toHaveValue('1.1')
  await textbox(app, '所需数量').fill('60')
  await submitForm(app)
  await expect(line(app, '素面箱')).toContainText('60未领料数')
  await button(page, '委外领料').click()
  await pickFromList(app, /^领料人/, EmployeeList[0].real_name)
  await page.getByRole('checkbox', { name: '一键委外领料' }).click()
  await submitForm(app)
  await expect(line(app, '素面箱')).toContainText('0未领料数')
  expect(await stock('素面箱')).toBe(40)
  await button(page, '委外退料').click()
  await pickFromList(app, /^退料人/, EmployeeList[0].real_name)
  await textbox(app, '本次退料').fill('10')
  await submitForm(app)
  await expect(line(app, '素面箱')).toContainText('10退料数')
  await goBack(app)

  await button(page, /入库产品 \[1\]/).click()
  await button(page, '产品入库').click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('本次入库数总量不能为0')
  await goBack(app)
  await button(page, '产品验收').click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('验收总数不能等于0')
  await textbox(app, '本次合格数').fill('48')
  await textbox(app, '本次不合格数').fill('2')
  await expect(page.getByText('合格总数量: 48')).toBeVisible()
  await submitForm(app)
  await expect(line(app, '印花箱')).toContainText('48验收合格')
  // The form starts with the accepted quantity and the planned price.
  await button(page, '产品入库').click()
  await expect(page.getByText('本次入库总金额: 38.4')).toBeVisible()
  await submitForm(app)
  await expect(line(app, '印花箱')).toContainText('48已入库数')
  expect(await stock('印花箱')).toBe(48)
  await button(page, '产品退库').click()
  await expect(textbox(app, '退库数')).toHaveValue('48')
  await textbox(app, '退库数').fill('49')
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('[印花箱]数量不能大于48')
  await goBack(app)
  await goBack(app)

  await button(page, /加工费用/).click()
  await expect(app.top.getByText('55.00')).toBeVisible()
  await button(page, '添加支出').click()
  await typeAmount(page, '支出金额', '30')
  await page.getByRole('radio', { name: '办公费' }).click()
  await footButton(app, '保存').click()
  await app.skip()
  await expect(page.getByRole('link', { name: /支出/ })).toContainText('备注: [委外加工]')
  await button(page, '添加应付款').click()
  await typeAmount(page, '应付款金额', '10')
  await page.getByRole('radio', { name: '费用' }).click()
  await submitForm(app)
  await expect(page.getByRole('link', { name: /应付款/ })).toContainText('晨光文具店')
  await goBack(app)
  await expect(app.top.getByText('95.00')).toBeVisible()
  await expect(page.getByRole('list', { name: '进度' })).toContainText('付款中')

  // The user can complete the task although two products are missing.
  await button(page, '完工').click()
  await expect(page.getByText(/^【成品入库数】少于【计划数】，确定要设置为完工/)).toBeVisible()
  await button(page, '确定').click()
  await expect(button(page, '完工')).toBeHidden()
  await button(page, /加工费用/).click()
  await expect(app.top.getByRole('link')).toHaveCount(2)
  await expect(button(page, '添加支出')).toBeHidden()
})

test('a plan awaits approval, and the records of a task can be deleted one by one', async ({ app, page }) => {
  const { ids, warehouse, stock, make } = await addBoxes(app)
  const { userId } = await app.session()
  await app.ask('UserService', 'SaveAuditSettingWithDeptProject', {
    audit_setting_list: [
      { workflow_type: 1501, is_one_approve: 1, audit_mode: 1, audit_user_list: [{ user_id: userId }] },
    ],
  })
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword: '恒信纸业' })
  const { id: task_id } = await make('outsourcing_save', {
    task_id: 0,
    task_name: '纸箱印标志',
    payee_id: CustomerList[0].id,
    planned_completion_date: '2026-04-01',
    product_data: [{ id: 0, product_id: ids.印花箱, unit: '个', quantity: 50, unit_price: 0.8 }],
    status: 2,
  })
  await app.open('mrpOutTaskManage')
  await page.getByRole('link', { name: /纸箱印标志/ }).click()
  await expect(app.top.getByText('待审核', { exact: true })).toBeVisible()
  // After a refused decision, the list reloads.
  app.refuse('outsourcing_audit', '该数据已审核,请刷新后查看')
  await button(page, '通过').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('该数据已审核,请刷新后查看')
  app.restore('outsourcing_audit')
  await goBack(app)
  await expect.poll(() => app.sent('get_outsourcing_list').length).toBe(2)
  await page.getByRole('link', { name: /纸箱印标志/ }).click()
  await button(page, '编辑').click()
  await expect(button(page, /印花箱/)).toContainText('0.8采购价')
  await textbox(app, '委外任务名称').fill('纸箱印新标志')
  await submitForm(app, '提交')
  await expect(app.top.getByText('纸箱印新标志')).toBeVisible()
  await button(page, '通过').click()
  await expect(page.getByText('生产任务审核操作')).toBeVisible()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('操作成功')
  await expect(app.top.getByText('加工中', { exact: true })).toBeVisible()

  const { ProductList } = await make('get_outsourcing_product_list', { task_id })
  const [{ id }] = ProductList
  await make('outsourcing_acceptance_save', { task_id, product_data: [{ id, qualified_quantity: 30 }] })
  const receiptFields = { task_id, warehouse_id: warehouse, remark: '首批' }
  const product_data = [{ id, inbound_quantity: 30, unit_price: 2 }]
  await make('outsourcing_inbound', { ...receiptFields, op_type: 1, product_data })
  await app.open('mrpOutTaskStorageManage', { task_id, task_status: 3 })
  await openRecords(app, '验收记录')
  await deleteRecord(app)
  await expect(app.toast).toHaveText('成品入库数不能大于合格数')
  await goBack(app)
  await openRecords(app, '入库记录')
  await page.getByRole('link', { name: /入库时间/ }).click()
  await expect(page.getByText('入库价格 : 2')).toBeVisible()
  await deleteRecord(app)
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  expect(await stock('印花箱')).toBe(0)
  await goBack(app)
  await expect(line(app, '印花箱')).toContainText('0已入库数')

  // A void task only shows its records.
  await make('outsourcing_cancel', { task_id })
  await app.open('mrpOutTaskDetail', { task_id })
  await expect(page.getByRole('list', { name: '进度' })).toContainText('作废')
  await button(page, /入库产品/).click()
  await expect(line(app, '印花箱')).toContainText('30验收合格')
  await expect(button(page, '产品入库')).toBeHidden()
})
