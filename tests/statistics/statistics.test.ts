import { button, expect, test } from '../app'

test('every report opens from the list; without the right, a message says so', async ({ app, page }) => {
  await app.open('statistical', {}, { as: 'clerk' })
  await expect(app.top.locator('main, .van-cell-group').getByRole('button')).toHaveCount(22)
  await button(page, '应收账龄').click()
  await expect(app.toast).toHaveText('本账号暂无权限')
  await button(page, '账户统计').click()
  await expect(page.getByRole('heading', { name: '账户统计' })).toBeVisible()
})

test('the arrows change the month; if it can’t be loaded, the previous month stays', async ({
  app,
  page,
}) => {
  await app.open('periodStatisticalDeatil', { searchType: 2 })
  const profit = page.locator('.profit strong')
  const now = await profit.textContent()
  await button(page, '上一月').click()
  await expect(button(page, /2026-2/)).toBeVisible()
  await expect(profit).not.toHaveText(now!)
  const before = await profit.textContent()
  app.refuse('AdvanceStatistic', '请稍后再试')
  await button(page, '上一月').click()
  await expect(app.toast).toHaveText('请稍后再试')
  await expect(button(page, /2026-2/)).toBeVisible()
  await expect(profit).toHaveText(before!)
  expect(app.sent('AdvanceStatistic').map(({ start_time, end_time }) => [start_time, end_time])).toEqual([
    ['2026-3-18', '2026-3-18'],
    ['2026-2', '2026-2'],
    ['2026-1', '2026-1'],
  ])
  await page.getByRole('tab', { name: '按来往单位' }).click()
  await expect(page.getByText('收支统计')).toBeVisible()
})

test('the profit report uses its filter, and the filter page keeps the selection', async ({ app, page }) => {
  await app.open('profitStatistic')
  await expect(page.getByText('收入类别')).toBeVisible()
  expect(app.sent('ProfitStatistic2')[0]).toMatchObject({ incometype_ids: '-1', payroll: '1' })
  expect(app.sent('ProfitStatistic2')[0]).not.toHaveProperty('start_time')

  await button(page, '筛选').click()
  await button(page, '展开收入类别').click()
  await page.getByRole('checkbox', { name: '服务收入' }).click()
  await page.getByRole('checkbox', { name: '支出类别' }).click()
  await page.getByRole('checkbox', { name: '待发放工资' }).click()
  await page.clock.runFor(3000) // whatever arrives late leaves that alone
  await button(page, '搜索').click()
  await expect(page.getByText('销售收入')).toBeVisible()
  await expect(page.getByText('服务收入')).toBeHidden()
  await expect(page.getByText('支出类别')).toBeHidden()
  const [, asked] = app.sent('ProfitStatistic2')
  expect(asked).toMatchObject({ piecework: '1' })
  expect(asked).not.toHaveProperty('payroll')
  expect(asked).not.toHaveProperty('expendituretype_ids')

  const total = await page.locator('.total strong').textContent()
  app.refuse('ProfitStatistic2', '请稍后再试')
  await page.getByRole('radio', { name: '收付实现制' }).click()
  await expect(app.toast).toHaveText('请稍后再试')
  await expect(page.getByRole('radio', { name: '权责发生制' })).toBeChecked()
  await expect(page.locator('.total strong')).toHaveText(total!)
})

test('the total of the projects grows with each page', async ({ app, page }) => {
  const entry = (place: number) => ({ project_name: `项目${place}`, profit: '0.10', amount_1: '0.10' })
  app.answer('ProjectStatistic', ({ pageIndex }) => {
    const size = pageIndex === '1' ? 20 : 5
    const data_list = Array.from({ length: size }, (_, place) => entry(place + (pageIndex === '1' ? 1 : 21)))
    // The service sends a special text for it.
    return { data: JSON.stringify({ recordCount: 25, total_profit: size / 10, data_list }) }
  })
  await app.open('projectStatistic')
  await expect(page.getByText('项目1', { exact: true })).toBeVisible()
  await page.getByText('项目20').scrollIntoViewIfNeeded()
  await expect(page.getByText('项目25')).toBeAttached()
  await expect(page.getByText('当前页总利润')).toHaveText('当前页总利润: 2.50 (元)')
  expect(app.sent('ProjectStatistic')).toHaveLength(2)
})

test('the money flow opens its records, and its totals follow the settings', async ({ app, page }) => {
  await app.open('cashFlowManage')
  await expect(page.getByText('2026-3月结余')).toBeVisible()
  await button(page, '上一月').click()
  await expect(page.getByText('2026-2月结余')).toBeVisible()
  await page.getByRole('tab', { name: '年账单' }).click()
  await expect(page.getByText('2026年结余')).toBeVisible()
  await page.getByRole('tab', { name: '月账单' }).click()
  await expect(page.getByText('2月流出')).toBeVisible()
  expect(app.sent('GetFinanceFlow').at(-1)).toMatchObject({ time_type: '1', start_time: '2026-2' })
  await app.top.getByRole('link', { name: /支出/ }).first().click()
  await expect(page.getByText('支付账户').last()).toBeVisible()
  await page.goBack()

  await button(page, '配置').click()
  await page.getByRole('switch', { name: '支出账单' }).click()
  await button(page, '保存配置').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await expect(app.top.getByRole('link', { name: /收入/ }).first()).toBeVisible()
  await expect(app.top.getByRole('link', { name: /支出/ })).toHaveCount(0)
})

test('a trade report loads with the selected filters only when the user submits them', async ({
  app,
  page,
}) => {
  const goods = (of: string) => ({
    RecordCount: 1,
    total_quantity: 3,
    total_amount: '30.00',
    [of]: [
      { product_name: '花盆', spec: '大', quantity: 3, amount: '30.00', order_no: 'XS1', payee_name: '拾光' },
    ],
  })
  app.answer('GetSalesProductList', goods('SalesProductList'))
  app.answer('GetSalesProductFlow', goods('GetSalesProductFlow'))
  await app.open('erpSalesShipmentSummary', { op_type: 2 })
  await expect(page.getByRole('heading', { name: '销售退货汇总' })).toBeVisible()
  await expect(page.getByText('退货金额 : 30.00')).toBeVisible()
  await button(page, /^订单状态/).click()
  await button(page, '已成交').click()
  expect(app.sent('GetSalesProductList')).toHaveLength(1)
  await button(page, '开始统计').click()
  await page.getByRole('tab', { name: '流水' }).click()
  await expect(page.getByText('单号 : XS1')).toBeVisible()
  expect(app.sent('GetSalesProductFlow')[0]).toMatchObject({ op_type: '2', order_status: '2' })

  // The summary can't be loaded: the tab with the lines stays open.
  app.refuse('GetSalesProductList', '请稍后再试')
  await page.getByRole('tab', { name: '汇总' }).click()
  await expect(app.toast).toHaveText('请稍后再试')
  await expect(page.getByRole('tab', { name: '流水' })).toHaveAttribute('aria-selected', 'true')
  await expect(page.getByText('单号 : XS1')).toBeVisible()
})

test('advanced statistics use the selected categories; totals of a counterparty need the right to see it', async ({
  app,
  page,
}) => {
  await app.open('rankStatistical')
  await button(page, '取消选中').first().click()
  await page.getByRole('checkbox', { name: '服务收入' }).click()
  await page.getByRole('radio', { name: '按月份' }).click()
  await button(page, '开始统计').click()
  await expect(page.getByText('2026-03', { exact: true })).toBeVisible()
  const [asked] = app.sent('AdvanceStatistic')
  expect(asked).toMatchObject({ start_time: '2026-01-01', end_time: '2026-03-31', stat_type: '2' })
  expect(asked!.incometype_ids).toMatch(/^\d+$/)
  expect(asked).not.toHaveProperty('sponsor_id')

  app.answer('GetCustomerInfo', { CustomerInfo: { id: 1 } })
  await app.open('customerStatisticalDetail', { payee_id: 1, payee_name: '拾光' })
  await expect(page.getByText('暂无查看来往单位资料的权限')).toBeVisible()
})
