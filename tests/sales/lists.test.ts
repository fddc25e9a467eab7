import { button, enter, expect, test } from '../app'
import { saveDocuments, findCounterpartyId } from './documents'

test('sales can be filtered by period and status, and are listed without amounts if the right is missing', async ({
  app,
  page,
}) => {
  await saveDocuments(app, 'sales', { date: '2026-03-18' }, { date: '2026-03-17' }, { order_status: 0 })
  await enter(app, 'erpSalesOrder', { op_type: 1, order_from: "''" })
  await expect(app.top).toContainText('销售总额 :200.00(元)')
  await page.getByRole('button', { name: '时间' }).click()
  await page.getByRole('option', { name: '今天' }).click()
  await expect(page.getByRole('link')).toHaveCount(1)
  await page.getByRole('button', { name: '订单状态' }).click()
  await page.getByRole('option', { name: '已成交' }).click()
  await expect(app.top).toContainText('暂无数据')
  const [first, , last] = app.sent('GetSalesList')
  for (const name of ['order_status', 'start_time', 'sort_order', 'from'])
    expect(first).not.toHaveProperty(name)
  expect(last).toMatchObject({ order_status: '2', start_time: '2026-03-18', end_time: '2026-03-18' })

  const user = await app.stored('UserInfo')
  user.RoleValueList[0].stock_sale_list = { show: 1 }
  await app.goOnAs(user)
  await enter(app, 'erpSalesOrder', { op_type: 1, order_from: '' })
  await expect(app.top).toContainText('销售总额 :****(元)')
  await expect(page.getByRole('link').first()).toContainText('晨光文具店')
  await expect(app.top).not.toContainText('100.00')
  await expect(button(page, '新增销售出货')).toHaveCount(0)
})

test('quotations have a separate list, whose amounts need no right', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'sales', {}, { order_status: 0 })
  await enter(app, 'erpSalesOfferOrder', { op_type: 1, order_from: '' })
  await expect(app.top).toContainText('订单数量 :1')
  expect(app.sent('GetSalesList')).toMatchObject([{ order_status: '0' }])
  await page.getByRole('link').click()
  await expect(app.top).toHaveAttribute('aria-label', '报价单详情')
  await page.goBack()
  await button(page, '新增报价单').click()
  expect(new URL(page.url()).search).toBe('?salesId=0&op_type=1&offer=1')

  // Approvers open the page without the type in its query.
  await enter(app, 'erpSalesOrderDetail', { id: ids[1]!, op_type: 1 })
  await expect(app.top).toHaveAttribute('aria-label', '报价单详情')
  await button(page, '编辑').click()
  expect(new URL(page.url()).search).toBe(`?salesId=${ids[1]}&op_type=1&offer=1`)

  // A closed quotation is shown as an order, also when it is opened from the list of quotations.
  await app.ask('StockService', 'SalesPayment', { salesId: ids[1], amount: 0 })
  await enter(app, 'erpSalesOrderDetail', { id: ids[1]!, op_type: 1, offer: 1 })
  await expect(app.top).toHaveAttribute('aria-label', '销售出货详情')
})

test('sales list goods still to be shipped, returns goods still to be received', async ({ app }) => {
  const { ids } = await saveDocuments(app, 'sales', {}, { op_type: 2 })
  for (const salesId of ids) await app.ask('StockService', 'SalesPayment', { salesId, amount: 0 })
  for (const [op_type, mark] of [
    [1, '待出库'],
    [2, '待入库'],
  ] as const) {
    await enter(app, 'erpSalesOrder', { op_type, order_from: '' })
    await expect(app.top).toContainText(mark)
  }
})

test('a search passes all its conditions on and leaves out empty ones', async ({ app, page }) => {
  const payee = await findCounterpartyId(app, '晨光文具店')
  await enter(app, 'erpOrderSearchDetail', { searchType: 4 })
  await expect(app.top).toHaveAttribute('aria-label', '采购退货搜索')
  await button(page, '搜索订单').click()
  await expect(app.top).toHaveAttribute('data-page', 'erpPurchaseOrderSearch')
  await expect(app.top).toContainText('暂无数据')

  await page.goBack()
  await page.getByPlaceholder('请输入收入账单关键词').fill('A&B=1%')
  await button(page, /^来往单位/).click()
  await page.getByText('晨光文具店').click()
  await button(page, /^订单状态/).click()
  await button(page, '已成交').click()
  await button(page, '搜索订单').click()
  await expect.poll(() => app.sent('GetPurchaseList').length).toBe(2)
  const [all, some] = app.sent('GetPurchaseList')
  const asked = ['keyword', 'order_status', 'payee_id', 'start_time', 'project_id', 'channel_source_id']
  expect(asked.filter((name) => name in all!)).toEqual([])
  expect(some).toMatchObject({
    op_type: '2',
    keyword: 'A&B=1%',
    order_status: '2',
    payee_id: `${payee}`,
  })
})

test('the trade menu shows all entries, opens only permitted ones, and applies new settings', async ({
  app,
  page,
}) => {
  await enter(app, 'erpManage')
  const user = await app.stored('UserInfo')
  user.UserType = 2
  user.RoleValueList[0].stock_sale_list = { show: 1 }
  user.RoleValueList[0].stock_check = {}
  await app.goOnAs(user)
  await app.open('erpManage')
  for (const name of ['新增销售出货', '库存盘点', '功能设置']) {
    await button(page, name).click()
    await expect(app.toast).toHaveText('本账号暂无权限')
    await app.skip()
  }
  await button(page, '销售出货').click()
  await expect(app.top).toHaveAttribute('data-page', 'erpSalesOrder')

  expect(app.sent('GetCompanyVipInfo')).toEqual([])
  await app.store('erp_set_sync', 1)
  await page.goBack()
  await expect.poll(() => app.sent('GetCompanyVipInfo').length).toBe(1)
  expect(await app.stored('erp_set_sync')).toBe(0)
})

test('orders that deliver contracts have a separate list without an add button', async ({ app, page }) => {
  await saveDocuments(app, 'purchase')
  for (const [name, title, action] of [
    ['erpSalesOrder', '销售合同出货订单', 'GetSalesList'],
    ['erpPurchaseOrder', '采购进货', 'GetPurchaseList'],
  ] as const) {
    await enter(app, name, { op_type: 1, order_from: 'contract' })
    await expect(app.top).toHaveAttribute('aria-label', title)
    await expect(app.top).toContainText('暂无数据')
    expect(app.sent(action).at(-1)).toMatchObject({ from: 'contract' })
    await expect(button(page, /新增|批量采购/)).toHaveCount(0)
  }
  await enter(app, 'erpPurchaseOrder', { op_type: 1, order_from: '' })
  await button(page, '批量采购').click()
  await expect(app.top).toHaveAttribute('data-page', 'editorPurchaseOrderBatch')
})
