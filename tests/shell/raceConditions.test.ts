import { expect, test } from '../app'

// Users who are faster than the app, and Back.

for (const [form, row, choice, ...asks] of [
  ['editorCustomer', '分类', '普通', 'CustomerService', 'GetCustomerList', 'GetCustomerInfo'],
  ['addIncomeBill', '支付账户', '微信', 'FinanceService', 'GetIncomeList', 'GetIncomeInfo'],
] as const)
  test(`a choice isn’t lost if the form or its record loads later: ${form}`, async ({ app, page }) => {
    const [service, listAction, infoAction] = asks
    const reply = await app.ask(service, listAction, { pageSize: 9, pageIndex: 1 })
    const records: any[] = reply.CustomerList ?? reply.IncomeList
    const { id } = records.find((each) => ![each.category_name, each.paytype_name].includes(choice))
    const chosen = page.getByRole('button', { name: new RegExp(`^${row}`) })
    await app.open('index')
    await app.open(form, { id })
    await expect(chosen).not.toHaveAccessibleName(/请选择/)
    await expect(chosen).not.toHaveAccessibleName(`${row} ${choice}`)
    await chosen.click()
    await expect(app.top).not.toHaveAttribute('data-page', form)

    let formArrives = () => {}
    const late = new Promise<void>((done) => (formArrives = done))
    await page.route(`**/assets/${form}*`, async (route) => {
      await late
      await route.continue()
    })
    const recordArrives = app.hold(infoAction)
    await page.reload()
    await app.top.getByText(choice, { exact: true }).click()
    await expect(app.top).toHaveAttribute('data-page', form)
    formArrives()
    await expect.poll(() => app.sent(infoAction)).toHaveLength(2)
    recordArrives()
    await expect(chosen).toHaveAccessibleName(`${row} ${choice}`)
  })

test('ignores the second of two quick taps', async ({ app, page }) => {
  app.answer('GetCategoryList', ({ category_type }) => ({
    CategoryList: Array.from({ length: 20 }, (_, at) => ({
      id: at + 1,
      category_id: at + 1,
      category_name: `${category_type}${at + 1}`,
      is_default: at ? 0 : 1,
    })),
    RecordCount: 20,
  }))
  await app.open('index')
  await app.open('addSpendBill')
  await page.getByLabel('支出金额').fill('12')
  await page.getByLabel('支出金额').press('Enter')
  const { x, y } = (await page.getByRole('button', { name: '保存', exact: true }).boundingBox())!
  await page.getByRole('button', { name: /^经手人/ }).click()
  await expect(page.getByText('sponsor15')).toBeVisible()
  await page.touchscreen.tap(x + 9, y + 9)
  // On a busy machine the second tap comes late, so the guard has to last longer.
  const longerGuard = await page.addStyleTag({ content: '.tap-guard { animation-duration: 60s !important }' })
  await page.waitForTimeout(120)
  await page.touchscreen.tap(x + 9, y + 9)
  await expect(app.top).toHaveAttribute('data-page', 'addSpendBill')
  await expect(page.getByRole('button', { name: /^经手人 sponsor/ })).not.toHaveAccessibleName(
    '经手人 sponsor1',
  )
  await page.waitForTimeout(200)
  expect(await app.toast.count()).toBe(0)
  // A moment later taps count again.
  await longerGuard.evaluate((style) => (style as Element).remove())
  await page.getByRole('button', { name: '保存', exact: true }).click()
  await expect(app.toast).toHaveText(/时间不能为空|不存在/)
})

test('after a reload, the page below loads only when it is shown', async ({ app, page }) => {
  await app.open('department')
  await page.getByRole('button', { name: '行政部' }).click()
  await page.reload()
  await page.waitForLoadState('networkidle')
  await expect(app.top).toHaveAttribute('data-page', 'editorDepartment')
  expect(app.sent('GetDepartmentList')).toHaveLength(1)
  await page.goBack()
  await expect.poll(() => app.sent('GetDepartmentList')).toHaveLength(2)
})

test('Back closes a menu but not its page', async ({ app, page }) => {
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { pageSize: 1, pageIndex: 1 })
  await app.open('billDetail', { bill_type: 0, id: IncomeList[0].id })
  const menu = page.getByRole('menu')
  await page.getByRole('button', { name: '分享' }).click()
  await expect(menu).toBeVisible()
  await page.goBack()
  await expect(menu).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'billDetail')
})

test('Back closes the scanner over a tab page and stays in the app', async ({ app, page }) => {
  await app.open('index')
  await page.getByRole('button', { name: '快速记账' }).click()
  await page.getByRole('button', { name: '扫码登录' }).click()
  const scanner = page.getByRole('dialog', { name: '扫码' })
  await expect(scanner).toBeVisible()
  await page.goBack()
  await expect(scanner).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'index')
})
