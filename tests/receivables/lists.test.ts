import type { PageName } from '../../src/shell/pages'
import { button, expect, test } from '../app'
import { createDebt } from './debts'

test('searches and sorts balances, and hides those that are settled', async ({ app, page }) => {
  await createDebt(app, 'Payable', 1200, { party: '恒信纸业' })
  await createDebt(app, 'Payable', 300, { party: '星河印刷' })
  await createDebt(app, 'Payable', -300, { party: '星河印刷' })
  await app.open('payBill')
  const rows = app.top.getByRole('link')
  await expect(rows).toHaveText([/星河印刷\s*0\.00/, /恒信纸业\s*1200\.00/])
  await expect(app.top.getByText('应付余额 :1200.00(元)')).toBeVisible()

  await button(page, '不显示余额为0').click()
  await expect(rows).toHaveCount(1)
  await expect.poll(() => app.stored('pay_select_no_balance')).toBe(1)
  const lastRequest = () => app.sent('GetPayableCustomerList').at(-1)!
  for (const sort_order of ['3', '2', undefined]) {
    await button(page, /^排序/).click()
    await expect.poll(() => lastRequest().sort_order).toBe(sort_order)
  }
  await page.getByPlaceholder('请输入搜索关键词').fill('星河')
  await page.getByText('搜索', { exact: true }).click()
  await expect(page.getByText('暂无数据')).toBeVisible()
  expect(lastRequest()).toMatchObject({ keyword: '星河', un_show_zero: '1' })
})

test('without the right to add debts, the buttons only show a message', async ({ app, page }) => {
  await app.open('receivableBill', {}, { as: 'clerk' })
  for (const [name, sentFields] of [
    ['添加应收款', '暂无添应收款权限'],
    ['收回应收款', '暂无收回应收款权限'],
    ['对冲预收款', '暂无该权限'],
  ] as const) {
    await button(page, name).click()
    await expect(app.toast).toHaveText(sentFields)
  }
  await expect(app.top).toHaveAttribute('data-page', 'receivableBill')
})

test("lists of debts start in the company's order, and each tab keeps its own order", async ({
  app,
  page,
}) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', 500)
  await app.store('erpSetInfo', { receivable_payable_sort_field: 2, receivable_payable_sort_type: 1 })
  await app.open('receivableBillList', { payee_id, payee_name })
  const orders = (action: string) => app.sent(action).map(({ sort_order }) => sort_order)
  await expect(app.top.getByRole('link')).toHaveText([/应收剩余 : 500\.00.*备注: 春季备货待处理/s])
  await button(page, '录入时间').click()
  await button(page, /^倒序/).click()
  await page.getByRole('tab', { name: '已收款明细' }).click()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await page.getByRole('tab', { name: '应收款明细' }).click()
  await expect(app.top.getByRole('link')).toHaveCount(1)
  expect(orders('GetReceivableList')).toEqual(['4', '1', '3', '4'])
  expect(orders('GetReceivableIncomeList')).toEqual(['1'])

  await button(page, '收回应收款').click()
  await expect(app.top).toHaveAttribute('data-page', 'checkReceivablePay')
})

test('shows no balance instead of 0 if the debts of a customer can’t be loaded', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', 500)
  for (const [route, action, text, balance] of [
    ['receivableBillList', 'GetReceivableList', '剩余金额(元)', '500.00'],
    ['receivableBill', 'GetReceivableCustomerList', '应收余额', '500.00'],
  ] as const) {
    app.fail(action)
    await app.open(route, { payee_id, payee_name })
    const figures = app.top.locator('dl, header').filter({ hasText: text })
    const retry = button(page, '加载失败,点此重试')
    await expect(retry).toBeVisible()
    await expect(figures).toContainText('--')
    await expect(figures).not.toContainText('0')
    app.restore(action)
    await retry.click()
    await expect(figures).toContainText(balance)
  }
})

test('shows a message if there is no open amount to collect', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', -20)
  await app.open('receivableBillList', { payee_id, payee_name })
  await expect(app.top.getByRole('link')).toHaveText([/应收剩余 : -20\.00/])
  await button(page, '收回应收款').click()
  await expect(app.toast).toHaveText('该来往单位可收回的应款为0')
})

test('the balances reload if a debt was entered while the debts of a customer were still opening', async ({
  app,
  page,
}) => {
  await createDebt(app, 'Receivable', 500)
  await app.open('receivableBill')
  let ledgerArrives = () => {}
  const late = new Promise<void>((done) => (ledgerArrives = done))
  await page.route('**/assets/receivableBillList*', async (route) => {
    await late
    await route.continue()
  })
  const balance = app.top.getByRole('link', { name: '晨光文具店' })
  await balance.click()
  await expect(app.top).toHaveAttribute('data-page', 'receivableBillList')
  await createDebt(app, 'Receivable', 70)
  await app.store('sync_receivable', 1) // as another window does, but this one isn't notified
  ledgerArrives()
  await expect(app.top.getByRole('link')).toHaveCount(2)
  await page.goBack()
  await expect(balance).toHaveText(/570\.00/)
})

const session = [
  'action',
  'userId',
  'encryptKey',
  'book_id',
  'appAccount',
  'appPassword',
  'apptype',
  'version',
  'service',
]

for (const [name, query, lastRequest] of [
  ['payAllBillList', {}, { payee_id: '' }],
  [
    'payAllBillList',
    {
      is_search: 1,
      selectKey: '',
      start_time: '2026-03-01',
      payee_id: 0,
      project_id: 5,
      pay_bill_type_id: 7,
    },
    { start_time: '2026-03-01', project_id: '5', category_id: '7' },
  ],
  [
    'receivableAllBillList',
    { is_search: 1, selectKey: '纸', receivable_type_id: 7 },
    { keyword: '纸', category_id: '7' },
  ],
  ['searchReceivableBillList', { project_id: 0, payee_project_id: 8 }, { payee_project_id: '8' }],
] satisfies [PageName, Record<string, string | number>, object][])
  test(`${name} sends the criteria of its query: ${JSON.stringify(query)}`, async ({ app }) => {
    await app.open(name, query)
    const action = name.includes('eceivable') ? 'GetReceivableList' : 'GetPayableList'
    await expect.poll(() => app.sent(action).length).toBe(1)
    const [sent] = app.sent(action)
    const fields = Object.entries(sent!).filter(([field]) => !session.includes(field))
    expect(Object.fromEntries(fields)).toEqual({ pageSize: '20', pageIndex: '1', ...lastRequest })
  })

test('a statement shows the settled and written-off amount of each debt', async ({ app, page }) => {
  const { id, payee_id, payee_name } = await createDebt(app, 'Receivable', 500)
  const names = { category_type: 'incometype' }
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', names)
  const accounts = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  await app.ask('FinanceService', 'SaveIncome', {
    money: 300,
    bad_amount: 50,
    income_date: '2026-03-05',
    category_id: CategoryList[0].category_id,
    paytype_id: accounts.CategoryList[0].category_id,
    payee_id,
    relation_id: id,
    relation_type: 1,
  })
  await app.open('receivableBillList', { payee_id, payee_name })
  await button(page, '对账单').click()
  await expect(app.top.getByText('已收金额(元) :250.00')).toBeVisible()
  await expect(app.top.getByText('坏账金额(元) :50.00')).toBeVisible()
  await expect(app.top.getByText('2026-03-02 货款')).toBeVisible()
})
