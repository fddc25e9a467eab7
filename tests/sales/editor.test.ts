import type { Locator } from '@playwright/test'
import { type App, button, enter, expect, expectChecks, pickDay, test } from '../app'
import { addGoods } from '../products/goods'
import { firstRequiredInputs } from './documents'

const lines = (app: App, action: 'SaveSales' | 'SavePurchase' = 'SaveSales') =>
  JSON.parse(app.sent(action).at(-1)!.product_data!) as Record<string, unknown>[]

/** Creates a sale of two products. */
async function sold(app: App, more: object = {}) {
  const { ids, warehouse } = await addGoods(app, { 花盆: { stock: 40 }, 营养土: { stock: 30 } })
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList')
  const line = { id: 0, unit: '个', sale_price: 10, tax_rate: 13 }
  const { id } = await app.ask('StockService', 'SaveSales', {
    op_type: 1,
    warehouse_id: warehouse,
    payee_id: CustomerList[0].id,
    date: '2026-03-10',
    carriage: 5,
    product_data: [
      { ...line, product_id: ids.花盆, quantity: 3, remark: '陶的' },
      { ...line, product_id: ids.营养土, quantity: 2 },
    ],
    ...more,
  })
  const { salesInfo } = await app.ask('StockService', 'GetSalesInfo', { salesId: id })
  return { id: id as number, sale: salesInfo, ids, warehouse }
}

test('a sale is entered with prices per line, and its payment page opens after the save @remote', async ({
  app,
  page,
}) => {
  await addGoods(app, { 花盆: { stock: 40, sale_price: 100, sale_tax_rate: 13 } })
  await enter(app, 'editorSalesOrder', { salesId: 0, op_type: 1 })
  await expectChecks(app, page, '保存订单', firstRequiredInputs(app, '添加销售出货产品'))
  await button(page, /^1\. 花盆/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await panel.getByLabel('折扣', { exact: true }).fill('10')
  await expect(panel.getByLabel('含税金额')).toHaveValue('101.7')
  const size = page.viewportSize()!
  await page.setViewportSize({ width: 320, height: 480 })
  const saveLine = panel.getByRole('button', { name: '保存' })
  await expect(saveLine).toBeInViewport({ ratio: 1 })
  await page.setViewportSize(size)
  // The keyboard of a phone opens. What the user types stays visible above the buttons.
  const quantity = panel.getByLabel('数量', { exact: true })
  await quantity.fill('')
  await page.setViewportSize({ ...size, height: size.height - 336 })
  await page.keyboard.type('2.7')
  const top = async (element: Locator) => (await element.boundingBox())!.y
  await expect.poll(async () => (await top(saveLine)) - (await top(quantity))).toBeGreaterThan(24)
  await page.setViewportSize(size)
  await saveLine.click()
  await page.getByLabel('运费').fill('6.6')
  await page.getByLabel('折扣金额').first().fill('1000')
  await expect(page.getByLabel('折扣金额').first()).toHaveValue('210')
  await expect(page.getByText('合计金额: 0')).toBeVisible()
  await page.getByLabel('折扣金额').first().fill('10')
  await expect(page.getByText('合计金额: 200')).toBeVisible()

  await button(page, '下一步(财务处理)').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip(1000)
  await expect(app.top).toHaveAttribute('data-page', 'editorSalesOrderFinance')
  expect(lines(app)).toMatchObject([
    { id: 0, sale_price: 90, quantity: 2, tax_rate: 13, tax: 23.4, amount: 203.4 },
  ])
  const { SalesList } = await app.ask('StockService', 'GetSalesList', { op_type: 1 })
  expect(SalesList[0]).toMatchObject({ total_amount: '200.00', payee_name: '晨光文具店', order_status: 1 })
})

test('a stored sale keeps the ids of its lines, and copies and quotations are saved as such', async ({
  app,
  page,
}) => {
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList')
  const employee_id = EmployeeList[0].id
  const { id, sale } = await sold(app, { employee_id })
  await app.ask('EmployeeService', 'SaveEmployee', { employeeId: employee_id, status: 2 }) // he has left
  const [pots, soil] = sale.product_list
  await enter(app, 'editorSalesOrder', { salesId: id, op_type: 1 })
  await button(page, /^2\. 营养土/).click()
  await button(page, '删除').click()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveSales')[0]).toMatchObject({
    salesId: `${id}`,
    carriage: '5',
    date: '2026-03-10',
    employee_id: `${employee_id}`,
  })
  expect(lines(app)).toMatchObject([{ id: pots.id, quantity: 3, remark: '陶的' }])
  expect(soil.id).toBeGreaterThan(0)

  await app.open('editorSalesOrder', { salesId: id, op_type: 1, copy_tag: 1 })
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveSales')[1]).not.toHaveProperty('salesId')
  expect(app.sent('SaveSales')[1]).toMatchObject({ employee_id: '0', payee_id: `${sale.payee_id}` })
  expect(lines(app)).toMatchObject([{ id: 0, quantity: 3, remark: '陶的' }])

  const offer = await sold(app, { order_status: 0 })
  await app.open('editorSalesOrder', { salesId: offer.id, op_type: 1, offer: 1 })
  await expect(page.getByText('报价单产品列表 (2)')).toBeVisible()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveSales')[2]).toMatchObject({ salesId: `${offer.id}`, order_status: '0' })
})

test('a return contains what is left of the sale, with its share of carriage and discount @remote', async ({
  app,
  page,
}) => {
  const { id, sale } = await sold(app, { carriage: 10, discount_amount: 5 })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'incometype',
  })
  const money = {
    amount: 0,
    category_id: CategoryList[0].category_id,
    date: '2026-03-10',
    account_period: '2026-04-10',
  }
  await app.ask('StockService', 'SalesPayment', { salesId: id, ...money })
  await addGoods(app, { 花铲: {} })

  await enter(app, 'editorSalesOrder', { refundSalesId: id, op_type: 2, refundSalesTag: 1 })
  const sums = ['运费', '折扣金额'].map((label) => page.getByLabel(label).first())
  const expectSums = async (carriage: string, discount: string) => {
    await expect(sums[0]!).toHaveValue(carriage)
    await expect(sums[1]!).toHaveValue(discount)
  }
  await expectSums('10', '5')
  await button(page, /^2\. 营养土/).click()
  await button(page, '删除').click()
  await button(page, /^1\. 花盆/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await panel.getByRole('button', { name: '增加' }).click()
  await expect(app.toast).toHaveText('退货数量不能大于销售数量')
  await panel.getByRole('button', { name: '减少' }).click()
  await panel.getByRole('button', { name: '保存' }).click()
  await expectSums('4', '2')
  // Other goods can be returned, too, without a share of the sale's carriage and discount.
  await button(page, '添加销售退货产品').click()
  for (const name of ['花盆', '花铲']) await page.getByRole('checkbox', { name }).click()
  await button(page, '选好了').click()
  await expectSums('6', '3')
  await button(page, /^2\. 花铲/).click()
  await panel.getByRole('button', { name: '增加' }).click()
  await panel.getByRole('button', { name: '保存' }).click()
  await expectSums('6', '3')
  await button(page, /^1\. 花盆/).click()
  await panel.getByRole('button', { name: '减少' }).click()
  await panel.getByRole('button', { name: '保存' }).click()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(app.sent('SaveSales')[0]).toMatchObject({ relation_id: `${id}`, op_type: '2' })
  const [pots] = sale.product_list
  const [back, further] = lines(app)
  expect(back).toMatchObject({ id: 0, quantity: 2, refund_product_id: pots.id, refund_quantity: 0 })
  expect(further).toMatchObject({ id: 0, product_name: '花铲', quantity: 2 })
  for (const name of ['refund_product_id', 'refund_quantity']) expect(further).not.toHaveProperty(name)

  // Fewer goods have come back than the customer had announced.
  const { SalesList } = await app.ask('StockService', 'GetSalesList', { op_type: 2 })
  await app.open('editorSalesOrder', { salesId: SalesList[0].id, op_type: 2 })
  await expectSums('4', '2')
  await button(page, /^2\. 花铲/).click()
  await button(page, '删除').click()
  await expectSums('4', '2')
  await button(page, /^1\. 花盆/).click()
  await panel.getByRole('button', { name: '减少' }).click()
  await panel.getByRole('button', { name: '保存' }).click()
  await expectSums('2', '1')

  await app.open('editorSalesOrder', { refundSalesId: id, op_type: 2, refundSalesTag: 1 })
  await expect(page.getByText('已退货: 2 个')).toBeVisible()
  await expect(page.getByText('1 个')).toBeVisible()
  await expectSums('6', '3')
  await sums[1]!.fill('1')
  await button(page, /^2\. 营养土/).click()
  await button(page, '删除').click()
  await expectSums('2', '1')
  // A line that was removed and is picked again belongs to the sale again.
  await button(page, '添加销售退货产品').click()
  await page.getByRole('checkbox', { name: '营养土' }).click()
  await button(page, '选好了').click()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(lines(app)).toMatchObject([{}, { refund_product_id: sale.product_list[1].id, quantity: 1 }])
})

test("the older form keeps remarks of lines and files, which it doesn't show", async ({ app, page }) => {
  const file = { attach_id: 0, attach_filename: '合同.pdf', attach_filepath: '/a.pdf', attach_filesize: 8 }
  const { id, sale } = await sold(app, file)
  await enter(app, 'editorSalesOfferOrder', { salesId: id, op_type: 1 })
  await button(page, /^1\. 花盆/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await expect(panel.getByLabel('备注')).toBeHidden()
  await panel.getByLabel('数量', { exact: true }).fill('4')
  await panel.getByRole('button', { name: '保存' }).click()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  const { salesInfo } = await app.ask('StockService', 'GetSalesInfo', { salesId: id })
  expect(salesInfo.attach_list).toEqual(sale.attach_list)
  expect(salesInfo.product_list).toMatchObject([{ quantity: 4, remark: '陶的' }, { quantity: 2 }])
})

test('without the right to see amounts, the form hides prices and keeps them', async ({ app, page }) => {
  const { id } = await sold(app)
  const user = await app.signIn()
  const [rights] = user.RoleValueList
  rights.stock_sale_list = { ...rights.stock_sale_list, viewfinanceinfo: 0, payment: 0 }
  await app.goOnAs(user)
  await enter(app, 'editorSalesOrder', { salesId: id, op_type: 1 })
  await expect(page.getByText('3 个')).toBeVisible()
  await expect(page.getByText('合计金额')).toBeHidden()
  await expect(button(page, '下一步(财务处理)')).toBeHidden()
  await button(page, /^1\. 花盆/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await expect(panel.getByLabel('价格')).toBeHidden()
  await panel.getByRole('button', { name: '保存' }).click()
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(lines(app)).toMatchObject([{ sale_price: 10 }, { sale_price: 10 }])
})

test('prices follow the customer, unless the user has entered them', async ({ app, page }) => {
  await app.ask('UserService', 'SaveCompanyInfo', { sale_get_last_price: 1 })
  // The stationery shop has paid 10 yuan for pots and soil. Others pay the usual prices.
  const { id } = await sold(app)
  await addGoods(app, { 花铲: { sale_price: 7, stock: 9 } })
  for (const [name, sale_price] of Object.entries({ 花盆: 12, 营养土: 15 }))
    await app.ask('StockService', 'SaveProduct', {
      productId: (await app.ask('StockService', 'SelectProduct', { keyword: name })).ProductList[0].id,
      sale_price,
    })
  const selectCustomer = async (name: string) => {
    await button(page, /^来往单位/).click()
    await page.getByText(name).click()
  }
  const panel = page.getByRole('dialog', { name: '已选商品' })

  await app.store('erpSetInfo', { sale_get_last_price: 1 })
  await enter(app, 'editorSalesOrder', { salesId: 0, op_type: 1 })
  await selectCustomer('海棠花艺')
  await button(page, '添加销售出货产品').click()
  for (const name of ['花盆', '营养土', '花铲']) await page.getByRole('checkbox', { name }).click()
  await button(page, '选好了').click()
  await button(page, /营养土/).click()
  await panel.getByLabel('价格').fill('14')
  await panel.getByRole('button', { name: '保存' }).click()
  await selectCustomer('晨光文具店')
  await expect(app.toast).toHaveText('已按“晨光文具店”更新1个产品的价格')
  await expect(page.getByText('原价: 12')).toBeVisible()
  await pickDay(page, '时间')
  await button(page, '保存订单').click()
  await expect(app.toast).toHaveText('保存成功')
  const prices = () =>
    Object.fromEntries(
      lines(app).map((line) => [line.product_name, [Number(line.sale_price), line.tax_rate]]),
    )
  expect(prices()).toEqual({ 花盆: [10, 13], 营养土: [14, 0], 花铲: [7, 0] })

  // The prices of a stored sale may have been entered, so the user decides.
  for (const answer of ['保持原价', '更新价格']) {
    await app.open('editorSalesOrder', { salesId: id, op_type: 1 })
    await selectCustomer('海棠花艺')
    await expect(page.getByText('“海棠花艺”有2个产品的价格不同,是否更新？')).toBeVisible()
    await button(page, answer).click()
    await expect(page.getByText(answer === '更新价格' ? '12 * 3 个' : '10 * 3 个')).toBeVisible()
  }
})

test('scanned goods get the last price of the customer, and later scans keep an entered price', async ({
  app,
  page,
}) => {
  await app.ask('UserService', 'SaveCompanyInfo', { sale_get_last_price: 1 })
  const { ids } = await sold(app) // for 10 yuan and 13% tax
  await app.ask('StockService', 'SaveProduct', { productId: ids.花盆, sale_price: 12, bar_code: '690' })
  await app.store('erpSetInfo', { sale_get_last_price: 1 })
  const scan = async () => {
    await button(page, '连续扫码').click()
    await page.getByRole('textbox', { name: '编码' }).fill('690')
    await page.keyboard.press('Enter')
    await button(page, '扫好了').click()
  }
  await enter(app, 'editorSalesOrder', { salesId: 0, op_type: 1 })
  await button(page, /^来往单位/).click()
  await page.getByText('晨光文具店').click()
  await scan()
  await expect(button(page, /^1\. 花盆/)).toContainText('10 * 1 个')
  await expect(button(page, /^1\. 花盆/)).toContainText('税率:13%')
  await button(page, /^1\. 花盆/).click()
  await page.getByLabel('价格').fill('9')
  await page.getByRole('dialog', { name: '已选商品' }).getByRole('button', { name: '保存' }).click()
  await scan()
  await expect(button(page, /^1\. 花盆/)).toContainText('9 * 2 个')
})

test('a customer brings his usual salesperson, and the department of that one @remote', async ({
  app,
  page,
}) => {
  await app.ask('UserService', 'SaveCompanyInfo', { is_sync_last_payee_employee: 1 })
  for (const [real_name, department_name] of [
    ['顾青', '批发部'],
    ['孟夏', '零售部'],
  ]) {
    const { id: department_id } = await app.ask('EmployeeService', 'SaveDepartment', { department_name })
    await app.ask('EmployeeService', 'SaveEmployee', { real_name, department_id, status: 1 })
  }
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { keyword: '孟夏' })
  await sold(app, { employee_id: EmployeeList[0].id, employee_name: '孟夏' })
  await enter(app, 'editorSalesOrder', { salesId: 0, op_type: 1 })
  await button(page, /^销售员/).click()
  await page.getByText('顾青').click()
  await button(page, /^来往单位/).click()
  await page.getByText('晨光文具店').click()
  await expect(button(page, /^销售员/)).toContainText('孟夏')
  await button(page, /^更多/).click()
  await expect(button(page, /^关联部门/)).toContainText('零售部')

  // The user chooses another department. It stays while customers bring the same salesperson, or one without a department. The
  // remote services send none.
  await button(page, /^关联部门/).click()
  await page.getByText('批发部').click()
  for (const [customer, last] of [
    [
      '青藤民宿',
      { employee_id: EmployeeList[0].id, employee_name: '孟夏', department_id: 1, department_name: '零售部' },
    ],
    ['小满烘焙', { employee_id: 1, employee_name: '许言' }],
  ] as const) {
    app.answer('GetLastPayeeEmployee', last)
    await button(page, /^来往单位/).click()
    await page.getByText(customer).click()
    await expect(button(page, /^来往单位/)).toContainText(customer)
    await app.skip(0)
    await expect(button(page, /^销售员/)).toContainText(last.employee_name)
    await expect(button(page, /^关联部门/)).toContainText('批发部')
  }
})

test('a salesperson who was just selected stays when the usual one is loaded late', async ({ app, page }) => {
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList')
  const [usual] = EmployeeList
  await sold(app, { employee_id: usual.id, employee_name: usual.real_name })
  await app.ask('EmployeeService', 'SaveEmployee', { ...usual, employeeId: 0, real_name: '顾青' })
  await app.ask('UserService', 'SaveCompanyInfo', { is_sync_last_payee_employee: 1 })
  await enter(app, 'editorSalesOrder', { salesId: 0, op_type: 1 })
  const release = app.hold('GetLastPayeeEmployee')
  await button(page, /^来往单位/).click()
  await page.getByText('晨光文具店').click()
  await button(page, /^销售员/).click()
  await page.getByText('顾青').click()
  const reply = page.waitForResponse(
    (response) => !!response.request().postData()?.includes('GetLastPayeeEmployee'),
  )
  release()
  await reply
  await pickDay(page, '时间')
  await expect(button(page, /^销售员/)).toContainText('顾青')
})
