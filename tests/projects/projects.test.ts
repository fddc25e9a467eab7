import { expect, test, today } from '../app'

test('a new project is listed first', async ({ app, page }) => {
  await app.open('projectManage')
  await page.getByRole('button', { name: '新增项目' }).click()
  const save = page.getByRole('button', { name: '保存', exact: true })
  await page.getByLabel('项目名称').fill('春季展销')
  await save.click()
  await expect(app.toast).toHaveText('请选择项目开始时间')
  for (const end of ['开始', '结束']) {
    await page.getByRole('button', { name: `选择${end}时间` }).click()
    await page.getByRole('button', { name: '确认' }).click()
  }
  await save.click()
  await app.skip()
  await expect(app.top.getByRole('link').first()).toHaveText(/春季展销.*0\.00/s)
})

test("a bill entered from a project's ledger belongs to the project", async ({ app, page }) => {
  await app.store('vip_info', (await app.ask('UserService', 'GetCompanyVipInfo')).VipInfo)
  await app.ask('ProjectService', 'SaveProject', { project_name: '春季展销', position: 2 })
  await app.open('projectManage')
  await page.getByRole('button', { name: '财务明细' }).first().click()
  await expect(app.top.getByText('收入总额: 0.00')).toBeVisible()
  await page.getByRole('button', { name: '新增收入' }).click()
  await page.getByLabel('收入金额').fill('880')
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByRole('radio', { name: '销售收入' }).click()
  await page.getByRole('button', { name: /^支付账户/ }).click()
  await page.getByText('对公账号').click()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText('添加账单成功')
  await app.skip()
  await expect(app.top.getByText('收入总额: 880.00')).toBeVisible()
  await page.getByRole('button', { name: '总利润(元)' }).click()
  await expect(app.top.getByText('880.00收入')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()

  // Each tab shows only its own records, also while they are loading.
  const arrive = app.hold('GetExpenditureList')
  await page.getByRole('tab', { name: '支出' }).click()
  await expect(app.top.getByText('正在加载')).toBeVisible()
  await expect(app.top.getByRole('link')).toHaveCount(0)
  arrive()
  await page.getByRole('tab', { name: '收入' }).click()

  // A later change of the bill shows on all pages below.
  await app.top.getByRole('link', { name: /销售收入/ }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await app.skip()
  await expect(app.top.getByText('收入总额: 0.00')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(app.top.getByRole('link').first()).toHaveText(/春季展销.*项目利润 :\s*0\.00/s)
})

test('a default project that was stopped no longer reaches the next form', async ({ app, page }) => {
  const period = { begin_date: '2026-03-01', end_date: '2026-03-31' }
  const { id } = await app.ask('ProjectService', 'SaveProject', { project_name: '春季展销', ...period })
  await app.ask('UserService', 'SaveUserSetting', { project_id: id })
  await app.store('vip_info', (await app.ask('UserService', 'GetCompanyVipInfo')).VipInfo)
  expect(await app.stored('vip_info')).toMatchObject({ project_id: id })
  await app.open('editorProject', { id })
  await page.getByRole('radio', { name: '停用' }).click()
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect.poll(() => app.stored('vip_info')).toMatchObject({ project_id: 0 })
})

test('a budget is saved once the user has confirmed it', async ({ app, page }) => {
  await app.open('budgetManage')
  const card = app.top.getByRole('link').first()
  await card.click({ position: { x: 60, y: 12 } }) // the name
  await page.getByLabel('预算金额', { exact: true }).fill('50000')
  await page.getByRole('button', { name: '取消' }).click()
  await expect(app.top.getByText('预算金额 : 0').first()).toBeVisible()
  await page.getByRole('button', { name: '编辑' }).first().click()
  await page.getByLabel('预算金额', { exact: true }).fill('1000.5')
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('设置成功')
  await expect(app.top.getByText('预算金额 : 1000.5').first()).toBeVisible()

  // A budget that another user has changed meanwhile isn't overwritten.
  const { BudgetList } = await app.ask('ProjectService', 'GetBudgetList')
  await page.getByRole('button', { name: '编辑' }).first().click()
  await page.getByLabel('预算金额', { exact: true }).fill('7')
  await app.ask('ProjectService', 'SaveProject', { project_name: '春季展销', position: 2 })
  await app.ask('ProjectService', 'SaveBudget', { project_id: BudgetList[0].project_id, amount: 300 })
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '重新加载' }).click()
  await expect(app.top.getByText('预算金额 : 300').first()).toBeVisible()
})

test('each tab loads its own records, by the selected kind of date', async ({ app, page }) => {
  await app.open('projectStatisticalDetail', { project_id: 3, project_name: '花房' })
  app.answer('GetProjectInfo', { project_include_inoutbound: 0, total_payroll_timework: '12.00' })
  app.refuse('GetIncomeList', '系统繁忙')
  await page.getByRole('radio', { name: '按支付日期' }).click()
  await expect(app.top.getByText('收入总额: 0.00')).toBeVisible()
  await expect(page.getByRole('tab')).toHaveCount(9)
  expect(app.sent('GetIncomeList').at(-1)).toMatchObject({ project_detail_show_type: '2', project_id: '3' })

  await page.getByRole('button', { name: '筛选' }).click()
  await page.getByRole('radio', { name: '录入日期' }).click()
  await page.getByRole('button', { name: '选择开始时间' }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('button', { name: '开始统计' }).click()
  await page.getByRole('tab', { name: '计时工资' }).click()
  await expect(app.top.getByText('未关联计时总额: 12.00')).toBeVisible()
  await expect(page.getByRole('button', { name: /^新增/ })).toBeHidden()
  const [asked] = app.sent('GetTimeworkListByUserId')
  expect(asked).toMatchObject({ status: '2', start_time1: '2026-03-18' })
  expect(asked).not.toHaveProperty('start_time')

  await page.getByRole('tab', { name: '支出' }).click()
  const sort = page.getByRole('button', { name: /^账单日期排序/ })
  await sort.click()
  await sort.click()
  await expect
    .poll(() => app.sent('GetExpenditureList').map(({ sort }) => sort))
    .toEqual([undefined, '3', '2'])
})

test('a deleted record disappears from the money flow of its project', async ({ app, page }) => {
  const { id } = await app.ask('ProjectService', 'SaveProject', { project_name: '春季展销', position: 2 })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  await app.ask('FinanceService', 'SaveExpenditure', {
    money: 45.67,
    expenditure_date: today,
    paytype_id: CategoryList[0].category_id,
    project_id: id,
  })
  await app.open('projectProfitsList', { project_id: id })
  await app.top.getByRole('link', { name: /45\.67/ }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('账单删除成功')
  await app.skip()
  await expect(app.top).toHaveAttribute('data-page', 'projectProfitsList')
  await expect(app.top.getByText('45.67')).toHaveCount(0)
})

test('a tab without the right to see it shows a message, not an empty list', async ({ app, page }) => {
  app.refuse('GetIncomeList', '暂无该权限')
  await app.open('projectStatisticalDetail', { project_id: 0, project_name: '新店' })
  await expect(app.top.getByText('暂无该权限').first()).toBeVisible()
  await expect(page.getByText('暂无数据')).toBeHidden()
})
