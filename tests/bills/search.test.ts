import { type App, expect, test } from '../app'

/** Returns the page in front and its query, in order. */
const openedPage = async ({ page, top }: App, name: string) => {
  await expect(top).toHaveAttribute('data-page', name)
  return Object.fromEntries(new URL(page.url()).searchParams)
}

const nothing = {
  selectBillSponsorId: '0',
  selectKey: '',
  selectBillSpendId: '0',
  start_time: '',
  end_time: '',
  payee_id: '0',
  paytype_id: '0',
  status: '0',
  project_id: '0',
  payee_project_id: '0',
  category_id2: '0',
  start_amount: '',
  end_amount: '',
  start_time1: '',
  end_time1: '',
  department_id: '0',
  is_need_invoice: '-1',
}

test('the bill search sends the selected criteria, and empty values for the others', async ({
  app,
  page,
}) => {
  await app.open('billSearchDetail', { searchType: 2 })
  const row = (label: string) => page.getByRole('button', { name: new RegExp(`^${label} `) })
  const search = page.getByRole('button', { name: '搜索支出账单' })
  const pick = async (label: string, choice: string) => {
    await row(label).click()
    await app.top.getByRole(/单位|项目/.test(label) ? 'link' : 'button', { name: choice }).click()
    await expect(row(label)).toHaveAccessibleName(new RegExp(choice))
  }

  await search.click()
  expect(Object.entries(await openedPage(app, 'searchSpendBill'))).toEqual(Object.entries(nothing))
  await page.goBack()

  await page.getByPlaceholder('请输入支出账单关键词').fill('a&b=50% #1?')
  await page.getByLabel('起始金额').fill('12.5x')
  await expect(row('二级分类')).toBeHidden()
  await pick('支出分类', '差旅费')
  await pick('二级分类', '住宿')
  await pick('关联项目', '花艺市集')
  await pick('关联部门', '市场部')
  await pick('来往单位', '云杉咖啡')
  await row('子单位').click()
  await app.top.getByText('城东店').click()
  await row('支付账户').click()
  await page.getByRole('button', { name: '预付账户' }).click()
  await row('审核状态').click()
  await page.getByRole('button', { name: '审核通过' }).click()

  await search.click()
  const selected = await openedPage(app, 'searchSpendBill')
  expect(selected).toMatchObject({
    selectKey: 'a&b=50% #1?',
    start_amount: '12.5',
    paytype_id: '-2',
    status: '3',
    is_need_invoice: '-1',
  })
  for (const id of ['selectBillSpendId', 'category_id2', 'project_id', 'department_id', 'payee_project_id'])
    expect(Number(selected[id]), id).toBeGreaterThan(0)
  await page.goBack()

  // Another counterparty clears the sub-unit, and another category the subcategory.
  await pick('来往单位', '通达物流')
  await expect(row('子单位')).toHaveAccessibleName('子单位 请选择子单位')
  await pick('来往单位', '海棠花艺')
  await expect(row('子单位')).toBeHidden()
  await pick('支出分类', '办公费')
  await expect(row('二级分类')).toBeHidden()

  await page.getByRole('button', { name: '重置' }).click()
  await expect(app.toast).toHaveText('重置成功')
  for (const label of ['支出分类', '经手人', '支付账户', '审核状态', '来往单位'])
    await expect(row(label)).toHaveAccessibleName(`${label} 请选择${label}`)
  await search.click()
  expect(await openedPage(app, 'searchSpendBill')).toEqual(nothing)
})

test('income and expense bills share their search criteria, except for the advance account', async ({
  app,
  page,
}) => {
  await app.open('billSearchDetail', { searchType: 1 })
  const account = page.getByRole('button', { name: /^支付账户/ })
  const choose = async (name: string) => {
    await account.click()
    await page.getByRole('button', { name, exact: true }).click()
  }
  await choose('预收账户')
  await page.getByRole('tab', { name: '支出账单' }).click()
  await expect(account).toHaveAccessibleName('支付账户 全部')
  await choose('微信')
  await page.getByRole('tab', { name: '收入账单' }).click()
  await expect(account).toHaveAccessibleName('支付账户 微信')

  await page.getByRole('button', { name: /^收入分类/ }).click()
  await page.getByRole('button', { name: '服务收入' }).click()
  await page.getByRole('button', { name: '搜索收入账单' }).click()
  const criteria = await openedPage(app, 'searchIncomeBill')
  expect(Number(criteria.selectBillIncomeId)).toBeGreaterThan(0)
  expect(criteria).not.toHaveProperty('selectBillSpendId')
  await expect(app.top.getByRole('link').first()).toContainText('服务收入')
})

const flows = {
  selectKey: '春',
  start_time: '',
  end_time: '',
  payee_id: '0',
  project_id: '0',
  is_search: '1',
}
for (const [searchType, title, list, category] of [
  [1, '应收款总流水搜索', 'receivableAllBillList', { receivable_type_id: '0' }],
  [2, '应付款总流水搜索', 'payAllBillList', { pay_bill_type_id: '0' }],
  [3, '预收款总流水搜索', 'advanceAllDetailList', {}],
  [4, '预付款总流水搜索', 'prepayAllDetailList', {}],
] as const)
  test(`${title} opens the list with the criteria`, async ({ app, page }) => {
    await app.open('allWaterBillSearch', { searchType })
    await expect(page.getByText(title)).toBeVisible()
    await page.getByPlaceholder('请输入账单关键词').fill('春')
    await page.keyboard.press('Enter')
    expect(await openedPage(app, list)).toEqual({ ...flows, ...category })
  })
