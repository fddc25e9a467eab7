import { button, enter, expect, expectChecks, test } from '../app'
import { addMember } from '../members/member'
import { addGoods } from '../products/goods'

test('a member pays the discounted price with card and cash, and reopening the order returns both @remote', async ({
  app,
  page,
}) => {
  const { ask, payee_id, payee_name, holds } = await addMember(app, { balance: 60.32, points: 500 })
  await ask('SaveMemberSetting', { is_deduct_integral: 1, one_integral_to_yuan: 0.1 })
  await addGoods(app, { 花盆: { stock: 40, sale_price: 100 } })
  await enter(app, 'memberOrderPayment', { salesId: 0, op_type: 1, payee_id, payee_name })
  await expect(button(page, '项目/门店 翠湖店')).toBeVisible()
  await expectChecks(app, page, '下一步(财务处理)', [
    [
      '请添加产品',
      async () => {
        await button(page, '添加销售开单产品').click()
        await page.getByRole('checkbox', { name: '花盆' }).click()
        await button(page, '选好了').click()
      },
    ],
  ])
  await button(page, /^1\. 花盆/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await expect(panel.getByLabel('价格', { exact: true })).toHaveValue('100')
  await expect(panel.getByLabel('折扣', { exact: true })).toHaveValue('10')
  await panel.getByLabel('数量', { exact: true }).fill('2')
  await panel.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText('合计金额: 180')).toBeVisible()
  await button(page, '下一步(财务处理)').click()
  await app.skip(1000)

  await expect(app.top).toHaveAttribute('data-page', 'memberOrderPaymentFinance')
  await button(page, '余额抵扣全部').click()
  await page.getByLabel('积分抵扣').fill('900')
  await expect(page.getByLabel('积分抵扣')).toHaveValue('500')
  await expect(page.getByText('抵扣50元')).toBeVisible()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('请输入本次实收金额')
  await button(page, '本次实收全部').click()
  const cash = page.getByLabel('本次实收', { exact: true })
  await expect(cash).toHaveValue('69.68')
  await cash.fill('')
  await cash.pressSequentially('100.5')
  await expect(cash).toHaveValue('69.68') // no further figure lands inside it
  await cash.fill('10')
  await expect(page.getByText('提示: 本次实收 120.32元，应收款  59.68元')).toBeVisible()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(await holds()).toEqual([0, 0])

  await app.open('memberSalesOrder', { op_type: 1, order_from: '' })
  await expect(app.top.getByText('已收金额 :120.32')).toBeVisible()
  await app.top.getByRole('link', { name: /温悦/ }).click()
  await expect(app.top.getByText('关联应收款')).toBeVisible()
  await button(page, '更多').or(button(page, '变更订单状态')).first().click()
  if (await page.getByRole('button', { name: '取消' }).isVisible()) await button(page, '变更订单状态').click()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('操作成功')
  expect(await holds()).toEqual([60.32, 500])
  await app.skip()
  await expect(app.top.getByText('订单状态 : 意向订单')).toBeVisible()

  // An order that is opened from the list of all sales is paid on the same page.
  const own = { op_type: 1, is_member_order: 1 }
  const { SalesList } = await app.ask('StockService', 'GetSalesList', own)
  await app.open('erpSalesOrderDetail', { id: SalesList[0].id, op_type: 1 })
  await button(page, '财务处理').click()
  await expect(app.top).toHaveAttribute('data-page', 'memberOrderPaymentFinance')
})

test('a return gives back to the card what the card has paid, and money for the rest', async ({
  app,
  page,
}) => {
  const { ask, payee_id, holds } = await addMember(app, { balance: 50, points: 900 })
  await ask('SaveMemberSetting', { is_deduct_integral: 1, one_integral_to_yuan: 0.1 })
  const { ids, warehouse: warehouse_id } = await addGoods(app, { 花盆: { stock: 40 } })
  const order = { is_member_order: 1, payee_id, date: '2026-03-18', warehouse_id }
  const line = { product_id: ids.花盆, unit: '个', sale_price: 10 }
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const sell = async (quantity: number, paid: object) => {
    const product_data = [{ ...line, quantity }]
    const { id } = await app.ask('StockService', 'SaveSales', { op_type: 1, ...order, product_data })
    await app.ask('StockService', 'SalesPayment', {
      salesId: id,
      op_type: 1,
      paytype_id: CategoryList[0].category_id,
      ...paid,
    })
    return id as number
  }
  const salesId = await sell(10, { offset_integral: 300, amount: 70 })
  expect(await holds()).toEqual([50, 600])

  await enter(app, 'editorSalesOrder', { refundSalesId: salesId, op_type: 2, refundSalesTag: 1 })
  await button(page, /^1\. 花盆/).click()
  const panel = page.getByRole('dialog', { name: '已选商品' })
  await panel.getByLabel('数量', { exact: true }).fill('5')
  await panel.getByRole('button', { name: '保存' }).click()
  await button(page, '下一步(财务处理)').click()
  await app.skip(1000)
  await expect(app.top).toContainText('退回积分 :150 (抵15.00元)应退余额 :35.00')
  const amount = page.getByLabel('本次实退', { exact: true })
  await amount.fill('50')
  await expect(amount).toHaveValue('35')
  await expect(app.top).toContainText('应退余额 :0.00')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(await holds()).toEqual([50, 750])

  // The other goods are returned without the order, and refunded over two accounts.
  const { salesInfo } = await app.ask('StockService', 'GetSalesInfo', { salesId })
  const { id: back } = await app.ask('StockService', 'SaveSales', {
    ...order,
    op_type: 2,
    relation_id: salesId,
    product_data: [{ ...line, quantity: 5, refund_product_id: salesInfo.product_list[0].id }],
  })
  await app.open('memberSalesOrderDetail', { id: back, op_type: 2 })
  await button(page, '财务处理').click()
  await page.getByRole('switch', { name: '多账户收款' }).click()
  const parts = page.getByLabel('金额')
  await parts.nth(0).fill('30')
  await parts.nth(1).fill('6')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('账户总额不能大于35')
  await parts.nth(1).fill('5')
  await button(page, '保存').click()
  await expect(app.top).toContainText('应退余额 :0.00')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(await holds()).toEqual([50, 900])

  // If the card has paid everything, no refund is asked for.
  await enter(app, 'editorSalesOrder', {
    refundSalesId: await sell(5, { offset_balance: 30, offset_integral: 200, amount: 0 }),
    op_type: 2,
    refundSalesTag: 1,
  })
  await button(page, '下一步(财务处理)').click()
  await app.skip(1000)
  await expect(app.top).toContainText('退回会员余额 :30.00退回积分 :200 (抵20.00元)应退余额 :0.00')
  await expect(amount).toBeHidden()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(await holds()).toEqual([50, 900])
})

test("users who can only sell to members see members' orders with amounts", async ({ app, page }) => {
  const { payee_id, payee_name } = await addMember(app)
  const { ids, warehouse: warehouse_id } = await addGoods(app, { 花盆: {} })
  await app.ask('StockService', 'SaveSales', {
    op_type: 1,
    is_member_order: 1,
    payee_id,
    date: '2026-03-18',
    warehouse_id,
    product_data: [{ product_id: ids.花盆, unit: '个', quantity: 1, sale_price: 90 }],
  })
  const user = await app.signIn()
  user.RoleValueList[0] = { member_sale_list: { show: 1, edit: 1 } }
  await app.goOnAs(user)
  await enter(app, 'erpSalesOrderSearch', { op_type: 1, selectKey: payee_name })
  await page.getByRole('link', { name: '销售总额 : 90.00' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'memberSalesOrderDetail')
  await expect(button(page, '财务处理')).toBeVisible()
})

test('a payment without an order can use the balance, points or cash', async ({ app, page }) => {
  const { payee_id, payee_name, holds } = await addMember(app, { balance: 100, points: 50 })
  const query = { payee_id, payee_name, balance: '100.00', integral: '50' }
  await enter(app, 'memberFastPayment', query)
  const amount = page.getByLabel('消费金额')
  await expect(button(page, '项目/门店 翠湖店')).toBeVisible()
  await expectChecks(app, page, '结算', [['请输入余额', () => amount.fill('130')]])
  await expect(amount).toHaveValue('100')
  await amount.fill('60')
  await button(page, '清除项目/门店').click()
  await button(page, '结算').click()
  await expect(app.toast).toHaveText('请选择门店')
  await button(page, /^项目\/门店/).click()
  await app.top.getByText('翠湖店').click()
  // Each method keeps its own amount.
  await page.getByRole('tab', { name: '积分消费' }).click()
  await page.getByLabel('消费积分').fill('20')
  await page.getByRole('tab', { name: '余额消费' }).click()
  await expect(amount).toHaveValue('60')
  await button(page, '结算').click()
  await expect(app.toast).toHaveText('消费成功')
  expect(await holds()).toEqual([40, 50])

  await enter(app, 'memberFastPayment', query)
  await page.getByRole('tab', { name: '积分消费' }).click()
  await page.getByLabel('消费积分').fill('20')
  await button(page, '结算').click()
  await expect(app.toast).toHaveText('操作积分成功')
  expect(await holds()).toEqual([40, 30])

  await enter(app, 'memberFastPayment', query)
  await page.getByRole('tab', { name: '现金消费' }).click()
  await expectChecks(app, page, '结算', [
    ['输入金额不能为0', () => amount.fill('15')],
    [
      '收入分类不能为空',
      async () => {
        await button(page, /^收入分类/).click()
        await app.top.getByText('销售收入').click()
      },
    ],
    [
      '支付账户不能为空',
      async () => {
        await button(page, /^支付账户/).click()
        await app.top.getByText('微信').first().click()
      },
    ],
    [
      '经手人不能为空',
      async () => {
        await button(page, /^经 手 人/).click()
        await app.top.getByText('公司').first().click()
      },
    ],
  ])
  await button(page, '结算').click()
  await expect(app.toast).toHaveText('添加账单成功')
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { relation_type: 11 })
  expect(IncomeList).toMatchObject([{ money: '15.00', payee_name }])
})
