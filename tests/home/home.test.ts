import { type App, expect, test } from '../app'

test('the home tab shows the account book and its figures, and can hide amounts', async ({ app, page }) => {
  await app.open('index')
  await expect(page.getByRole('heading', { name: '默认账本' })).toBeVisible()
  await expect(page.getByRole('button', { name: '应收款' }).last()).toBeVisible()

  await page.getByRole('button', { name: '隐藏金额' }).click()
  await expect(page.getByRole('button', { name: '收入 ****' }).first()).toBeVisible()
  await page.reload()
  await expect(page.getByRole('button', { name: '显示金额' })).toBeVisible()
  expect(await app.stored('erpSetInfo')).toHaveProperty('order_mode')
  expect(await app.stored('incometype')).not.toHaveLength(0)
})

test('a home tab that stays open shows the figures of a new day as soon as they are loaded', async ({
  app,
  page,
}) => {
  await app.open('index')
  await expect(page.getByText('本月 · 3月18日')).toBeVisible()
  app.fail('GetStatisticSummary')
  await app.skip(15 * 3600_000)
  await expect.poll(() => app.sent('GetStatisticSummary').length).toBe(2)
  await expect(page.getByText('本月 · 3月18日')).toBeVisible()
  await page.getByRole('button', { name: '今日收入' }).click()
  await expect(page).toHaveURL(/start_time=2026-03-18&end_time=2026-03-18/)
  await page.goBack()
  app.restore('GetStatisticSummary')
  await app.skip(60_000)
  await expect(page.getByText('本月 · 3月19日')).toBeVisible()
  expect(app.sent('GetStatisticSummary')).toHaveLength(3)
})

/** Sends the app to the background for some time, as if the user opened another one. */
async function leaveApp(app: App, ms: number) {
  const setHidden = (isHidden: boolean) =>
    app.page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, isHidden)
  await setHidden(true)
  await app.skip(ms)
  await setHidden(false)
}

test('the home tab shows the present figures when the user comes back from another app', async ({
  app,
  page,
}) => {
  await app.open('index')
  const income = page.getByRole('button', { name: '今日收入' })
  await expect(income).toContainText('8,904.50')
  app.answer('GetStatisticSummary', { StatisticSummary: { today_income_money: '9000.00' } })
  await leaveApp(app, 1000)
  await expect(income).toContainText('9,000.00')
})

test('a new day brings the permissions that the user got meanwhile, even if the first request fails', async ({
  app,
  page,
}) => {
  const moneyTab = page.getByRole('button', { name: '财务', exact: true })
  const goodsTab = page.getByRole('button', { name: '进销存' }).first()
  await app.restrictClerk({ income_list: { show: 1 } })
  await app.open('index', {}, { as: 'clerk' })
  await page.getByRole('button', { name: '功能' }).click()
  await expect(goodsTab).toHaveAttribute('aria-current', 'true')
  await expect(moneyTab).toHaveCount(0)

  await app.restrictClerk({ receivable_list: { show: 1 } })
  app.fail('StartLogin', 503)
  const start = app.sent('StartLogin').length
  await app.skip(15 * 3600_000)
  await expect.poll(() => app.sent('StartLogin').length).toBe(start + 1)
  app.restore('StartLogin')
  await app.skip(60_000)
  await expect(moneyTab).toBeVisible()
  await expect(goodsTab).toHaveAttribute('aria-current', 'true')
  await page.getByRole('button', { name: '首页' }).click()
  await expect(page.getByRole('button', { name: '应收款' }).last()).toBeVisible()
})

test('a refused refresh isn’t repeated every minute, except during an upgrade', async ({ app, page }) => {
  await app.open('index')
  await expect(page.getByText('本月 · 3月18日')).toBeVisible()
  app.refuse('StartLogin', '50001')
  await app.skip(15 * 3600_000)
  await expect.poll(() => app.sent('StartLogin').length).toBe(2)
  app.refuse('StartLogin', '该账号已停用,请联系管理员')
  await app.skip(60_000)
  await expect.poll(() => app.sent('StartLogin').length).toBe(3)
  const requests = app.requests.length
  await app.skip(60_000)
  await app.skip(60_000)
  expect(app.requests).toHaveLength(requests)
})

test('an hour in the background brings the figures that the user may see now', async ({ app, page }) => {
  const balances = page.getByRole('region', { name: '往来余额' })
  await app.restrictClerk({ receivable_list: { show: 1 } })
  await app.open('index', {}, { as: 'clerk' })
  await expect(balances).toContainText(/应收款\s*[\d,]+\.\d\d/)
  await app.restrictClerk({ income_list: { show: 1 } })
  await leaveApp(app, 3600_000)
  await expect(balances).toBeHidden()
  await expect(page.getByRole('region', { name: '本月收支' })).toContainText(/收入\s*[\d,]+\.\d\d/)
})

/** Opens the form for an expense above the home tab, and enters an amount and a category. */
async function beginExpense({ page }: App) {
  await page.getByRole('button', { name: '快速记账' }).click()
  await page.getByRole('button', { name: '支出记账' }).click()
  await page.getByLabel('支出金额').fill('12')
  await page.getByRole('radio', { name: '办公费' }).click()
}

test('an hour in the background brings new settings, and an open form keeps what was entered', async ({
  app,
  page,
}) => {
  await app.ask('UserService', 'SaveBook', { is_project_show: 0 })
  await app.open('index')
  await beginExpense(app)
  await app.ask('UserService', 'SaveBook', { is_project_show: 1, is_project_required: 1 })

  const start = app.sent('StartLogin').length
  await leaveApp(app, 10 * 60_000)
  expect(app.sent('StartLogin')).toHaveLength(start)
  // The network drops before the settings have arrived.
  app.fail('GetBookInfo')
  const refreshes = app.sent('GetAppFunctionList').length
  await leaveApp(app, 3600_000)
  await expect.poll(() => app.sent('GetAppFunctionList').length).toBe(refreshes + 1)
  app.restore('GetBookInfo')
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(async () => (await app.stored('customDataInfo')).is_project_required).toBe(1)
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('请选择关联项目')
  await expect(page.getByRole('button', { name: /^关联项目/ })).toBeVisible()
  await expect(page.getByLabel('支出金额')).toHaveValue('12')
})

test('a refresh neither delays a save nor loses its reply, even if it brings a new session key', async ({
  app,
  page,
}) => {
  await app.open('index')
  await beginExpense(app)
  const { encryptKey } = await app.signIn()
  app.answer('StartLogin', { UserInfo: { ...(await app.stored('UserInfo')), encryptKey } })
  const releaseSave = app.hold('SaveExpenditure')
  const releaseSettings = app.hold('GetBookInfo')
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect.poll(() => app.sent('SaveExpenditure').length).toBe(1)
  const categories = app.sent('GetCategoryList').length
  await page.clock.fastForward(15 * 3600_000)
  await expect.poll(async () => (await app.stored('UserInfo')).encryptKey).toBe(encryptKey)
  releaseSave()
  await expect(app.toast).toHaveText('添加账单成功')
  // Browsers run six requests at a time. The refresh has used only three.
  expect(app.sent('GetCategoryList')).toHaveLength(categories)
  releaseSettings()
})

test('a form stays open on a new day, even if the user has signed out in another window', async ({
  app,
  page,
}) => {
  await app.open('index')
  await beginExpense(app)
  const other = await page.context().newPage()
  await other.goto(`${app.origin}/manifest.webmanifest`)
  await other.evaluate(() => localStorage.removeItem('UserInfo'))
  await other.close()
  await app.skip(15 * 3600_000)
  await app.skip(60_000)
  await expect(page.getByLabel('支出金额')).toHaveValue('12')
})

test('the balance of the month opens a report with the same amount', async ({ app, page }) => {
  await app.open('index')
  const balance = page.getByRole('region', { name: '本月收支' }).getByRole('button', { name: '结余' })
  await expect(balance).toContainText(/\d\.\d\d/)
  const amount = (await balance.locator('b').textContent())!.replaceAll(',', '')
  await balance.click()
  await expect(page.getByRole('heading', { name: '月报表' })).toBeVisible()
  await expect(page.getByText('账单结余(元)').locator('..')).toContainText(amount)
})

test('a reply that arrives after signing out isn’t stored', async ({ app, page }) => {
  let sendReply = () => {}
  await page.route('**/UserService.ashx', async (route) => {
    if (!route.request().postData()?.includes('GetCompanyVipInfo')) return route.fallback()
    await new Promise<void>((done) => (sendReply = done))
    await route.fallback()
  })
  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '设置中心' }).first().click()
  await page.getByRole('button', { name: '退出当前账号' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'login')
  const late = page.waitForResponse(
    (response) => !!response.request().postData()?.includes('GetCompanyVipInfo'),
  )
  sendReply()
  await late
  expect(await app.stored('vip_info')).toBeNull()
})

test('a user sees only the functions that his rights allow', async ({ app, page }) => {
  await app.open('index', {}, { as: 'clerk' })
  const tiles = page.getByRole('region', { name: '常用功能' })
  await expect(tiles.getByRole('button', { name: '支付账户' })).toBeVisible()
  await expect(tiles.getByRole('button', { name: '员工管理' })).toBeHidden()
  await expect(page.getByRole('region', { name: '本月收支' })).toContainText('收入')
  await expect(page.getByRole('region', { name: '往来余额' })).toBeHidden()

  await page.getByRole('button', { name: '功能', exact: true }).click()
  await expect(page.getByRole('button', { name: '来往单位' })).toBeVisible()
  await expect(page.getByRole('button', { name: '应收款', exact: true })).toBeHidden()
  await page.getByRole('button', { name: '系统设置' }).click()
  await expect(page.getByRole('button', { name: '默认数据设置' })).toBeVisible()
  await expect(page.getByRole('button', { name: '子账号管理' })).toBeHidden()
})

test('the quick-add panel opens only forms that the user has the right to use', async ({ app, page }) => {
  await app.open('index', {}, { as: 'clerk' })
  const panel = page.getByRole('dialog', { name: '快速记账' })
  await page.getByRole('button', { name: '快速记账' }).click()
  await panel.getByRole('button', { name: '应收记账' }).click()
  await expect(app.toast).toHaveText('暂无添应收款权限')
  await expect(panel).toBeHidden()

  await page.getByRole('button', { name: '快速记账' }).click()
  await panel.getByRole('button', { name: '收入记账' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'addIncomeBill')
})

test('a user who may only view records can open them, but no form that he couldn’t save', async ({
  app,
  page,
}) => {
  await app.restrictClerk({ payment_account: { show: 1, view: 1 } })
  await app.open('handlingChargeManage', {}, { as: 'clerk' })
  await page.getByRole('button', { name: '新增手续费' }).click()
  await expect(app.toast).toHaveText('暂无该权限')
  await expect(app.top).toHaveAttribute('data-page', 'handlingChargeManage')
  await page.getByText('收款码').click()
  await expect(app.top).toHaveAttribute('data-page', 'editorHandlingCharge')
  await expect(page.getByRole('button', { name: '保存' })).toBeHidden()
})

test('the menu shows templates, hides locked areas, and opens the requested area', async ({ app, page }) => {
  const templates = Array.from({ length: 14 }, (_, index) => ({
    id: index + 1,
    module_name: `日报${index + 1}`,
  }))
  app.answer('GetReportModuleList', { ReportModuleList: templates })
  app.answer('GetBookTopNavigationList', {
    top_nav_list: [{ nav_name: 'member', nav_title: '会员', is_lock: '1' }],
  })
  await app.open('moreFunctionManage')
  const bars = page.getByRole('navigation', { name: '功能分类' })
  await expect(bars.getByRole('button', { name: '会员' })).toBeHidden()
  await bars.getByRole('button', { name: '工作汇报' }).click()
  await page.getByRole('button', { name: '日报14' }).click()
  await expect(page).toHaveURL(/reportList\?module_id=14&module_name=/)

  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '系统设置' }).click()
  await expect(bars.getByRole('button', { name: '系统设置' })).toHaveAttribute('aria-current', 'true')
})

test('a tile opens its area of the menu, even if the menu’s data arrives later', async ({ app, page }) => {
  const tile = (name: string) => app.top.getByRole('button', { name, exact: true })
  const bar = (name: string) =>
    page.getByRole('navigation', { name: '功能分类' }).getByRole('button', { name, exact: true })
  app.answer('GetAppFunctionList', {
    function_list: [
      { module_id: '1701000', module_name: '统计报表' },
      { module_id: '2101000', module_name: '生产' },
      { module_id: '1401004', module_name: '备用金' },
    ],
  })
  const releases = ['GetReportModuleList', 'GetWorkflowModuleMenu', 'GetBookTopNavigationList'].map(
    (action) => app.hold(action),
  )
  await page.setViewportSize({ width: 390, height: 420 })
  await app.open('index')
  await tile('统计报表').click()
  await expect(bar('统计报表')).toHaveAttribute('aria-current', 'true')
  for (const release of releases) release()
  await app.skip(0)
  await expect(bar('统计报表')).toHaveAttribute('aria-current', 'true')
  await expect(bar('统计报表')).toBeInViewport({ ratio: 1 })

  await page.getByRole('button', { name: '首页' }).click()
  await tile('生产').click()
  await expect(bar('生产')).toHaveAttribute('aria-current', 'true')
  // Other tiles open a page.
  await page.getByRole('button', { name: '首页' }).click()
  await tile('备用金').click()
  await expect(app.top).toHaveAttribute('data-page', 'workerLoanManage')
})
