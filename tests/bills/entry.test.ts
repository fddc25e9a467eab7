import type { Page } from '@playwright/test'
import type { PageName } from '../../src/shell/pages'
import { type App, expect, test, today } from '../app'

const button = (page: Page, name: string | RegExp, exact = typeof name === 'string') =>
  page.getByRole('button', { name, exact })
const save = (page: Page) => button(page, '保存').click()
const selectCategory = (page: Page, name: string) => page.getByRole('radio', { name }).click()
async function selectCounterparty(page: Page, name: string) {
  await button(page, /^来往单位/).click()
  await page.getByRole('link', { name }).click()
}

/** Opens an entry page with the settings that the home tab stores: the user's defaults and the book's switches. */
async function openEntryPage(
  app: App,
  name: PageName,
  query: Record<string, string | number> = {},
  switches = {},
) {
  const { VipInfo } = await app.ask('UserService', 'GetCompanyVipInfo')
  const { BookInfo } = await app.ask('UserService', 'GetBookInfo')
  await app.store('vip_info', VipInfo)
  await app.store('customDataInfo', { ...BookInfo, ...switches })
  await app.open(name, query)
}

/** Waits until a new bill is saved and its page is closed. Returns the request. */
async function expectSaved(app: App, action: 'SaveIncome' | 'SaveExpenditure', text = '添加账单成功') {
  await expect(app.toast).toHaveText(text)
  await app.skip()
  return app.sent(action).at(-1)!
}

test('enters an expense with four taps and an amount', async ({ app, page }) => {
  await app.open('index')
  const todayExpense = page.getByText('今日支出').locator('..')
  const before = await todayExpense.textContent()
  await button(page, '快速记账').click()
  await button(page, '支出记账').click()
  for (const key of ['1', '2', '9', '删除', '8', '.', '5']) await button(page, key).click()
  await expect(page.getByLabel('支出金额')).toHaveValue('128.5')
  await selectCategory(page, '办公费')
  await save(page)

  const bill = await expectSaved(app, 'SaveExpenditure')
  expect(bill).toMatchObject({
    money: '128.5',
    category_name: '办公费',
    category_id2: '0',
    paytype_name: '现金',
    expenditure_date: today,
    sponsor_name: '公司',
    payee_id: '0',
    is_petty_cash_offset: '2',
    is_duplicate_bill_judgment: '1',
    attach_id: '',
    attach_filepath: '',
  })
  for (const absent of ['expenditureId', 'relation_id', 'charge_amount', 'is_receivablepayable_offset'])
    expect(bill).not.toHaveProperty(absent)
  await expect(app.top).toHaveAttribute('data-page', 'index')
  await expect(todayExpense).not.toHaveText(before!)
})

test('enters an income with a handling charge, a settled debt and custom fields @remote', async ({
  app,
  page,
}) => {
  app.answer('GetCustomerList', {
    RecordCount: 2,
    CustomerList: [
      { id: 7, customer_name: '云杉咖啡', balance: 1000, have_payee_project: 1 },
      { id: 8, customer_name: '海棠花艺', balance: 0, have_payee_project: 0 },
    ].map((party) => ({ ...party, customer_type_name: '客户', category_name: '普通' })),
  })
  await openEntryPage(app, 'addIncomeBill')
  await page.getByLabel('收入金额').fill('200')
  await selectCategory(page, '服务收入')
  await button(page, /^二级分类/).click()
  await button(page, /安装维修/).click()
  await button(page, /^支付账户/).click()
  await button(page, '微信').click()
  const charge = page.getByLabel('手续费金额')
  await expect(charge).toHaveValue('0.76')
  await expect(page.getByText('手续费 = 收款金额 x 0.0038')).toBeVisible()
  await charge.fill('500')
  await charge.blur()
  await expect(charge).toHaveValue('200')
  await page.getByLabel('收入金额').fill('300')
  await app.skip(100)
  await expect(charge).toHaveValue('1.14')

  // The counterparty's debts are settled by default. If the user switches this off, it stays off.
  const offset = page.getByRole('switch', { name: '抵消应收款' })
  await selectCounterparty(page, '云杉咖啡')
  await expect(offset).toBeChecked()
  await offset.click()
  await selectCounterparty(page, '云杉咖啡')
  await expect(offset).not.toBeChecked()
  await selectCounterparty(page, '海棠花艺')
  await expect(offset).toBeHidden()
  await selectCounterparty(page, '云杉咖啡')
  await expect(offset).toBeChecked()
  // It also stays on if the amount is corrected to more than the debts.
  await page.getByLabel('收入金额').fill('1200')
  await expect(offset).toBeChecked()
  await page.getByLabel('收入金额').fill('300')
  await page.getByLabel('收入金额').press('Enter')
  await app.skip(100)

  await button(page, /^更多/).click()
  await page.getByLabel('收据编号').fill('318')
  app.answer('SaveIncome', {})
  await save(page)
  const bill = await expectSaved(app, 'SaveIncome')
  expect(bill).toMatchObject({
    category_name: '服务收入',
    category_name2: '安装维修',
    paytype_name: '微信',
    charge_amount: '1.14',
    payee_id: '7',
    is_receivablepayable_offset: '1',
  })
  expect(Number(bill.charge_id)).toBeGreaterThan(0)
  expect(Object.entries(bill).find(([name]) => name.startsWith('cf_'))?.[1]).toBe('318')
})

test('a form that was left open overnight gets the new date, unless the bill was begun or has a chosen date', async ({
  app,
  page,
}) => {
  const date = button(page, /^账单日期/)
  const amount = page.getByLabel('收入金额')
  await openEntryPage(app, 'addIncomeBill')
  await expect(date).toContainText('2026-03-18')
  await app.skip(15 * 3600_000)
  await amount.fill('5')
  await expect(date).toContainText('2026-03-19')
  await app.skip(24 * 3600_000)
  await amount.fill('6')
  await expect(date).toContainText('2026-03-19')

  await page.reload()
  await expect(date).toContainText('2026-03-20')
  await date.click()
  await page.locator('.van-picker-column').nth(2).getByText('19', { exact: true }).click()
  await button(page, '确认').click()
  await app.skip(24 * 3600_000)
  await amount.fill('5')
  await expect(date).toContainText('2026-03-19')
})

test('a form that was left open overnight keeps a date that the user has confirmed', async ({
  app,
  page,
}) => {
  const date = button(page, /^账单日期/)
  const amount = page.getByLabel('支出金额')
  await openEntryPage(app, 'addSpendBill', { declare_id: 5, relation_type: 12 })
  await expect(date).toContainText('2026-03-18')
  await app.skip(15 * 3600_000)
  await date.click()
  await expect(date).toContainText('2026-03-19')
  await page.locator('.van-picker-column').nth(2).getByText('18', { exact: true }).click()
  await button(page, '确认').click()
  await amount.fill('5')
  await expect(date).toContainText('2026-03-18')

  await page.reload()
  await expect(date).toContainText('2026-03-19')
  await date.click()
  await button(page, '确认').click()
  await app.skip(24 * 3600_000)
  await amount.fill('5')
  await expect(amount).toHaveValue('5')
  await expect(date).toContainText('2026-03-19')
})

test('a form that was left open overnight keeps its date, whatever the user entered first', async ({
  app,
  page,
}) => {
  const date = button(page, /^(账单日期|开始时间)/)
  const beginnings = [
    () => selectCategory(page, '服务收入'),
    async () => {
      await selectCounterparty(page, '云杉咖啡')
      await expect(button(page, /^来往单位/)).toContainText('云杉咖啡')
    },
    async () => {
      await button(page, /^更多/).click()
      await page.getByLabel('收据编号').fill('318')
    },
    async () => {
      await page.getByRole('radio', { name: '分期分摊' }).click()
      await button(page, /^分摊周期/).click()
      await button(page, '季度').click()
    },
    async () => {
      await page.getByRole('radio', { name: '多账户' }).click()
      await page.getByText('收入合计').click()
      await page.getByLabel('金额').first().fill('20')
    },
  ]
  for (const [index, begin] of beginnings.entries()) {
    await openEntryPage(app, 'addIncomeBill')
    await expect(button(page, /^支付账户/)).toContainText('现金')
    await button(page, '完成').click()
    await begin()
    await app.skip(24 * 3600_000)
    if (await date.isHidden()) await button(page, '返回').click()
    await page.keyboard.press('Shift')
    await expect(date).toContainText(`2026-03-${18 + index}`)
  }
})

test('a default date changes neither at midnight nor because of defaults that arrive late', async ({
  app,
  page,
}) => {
  const date = button(page, /^账单日期/)
  const release = app.hold('GetCategoryList')
  await openEntryPage(app, 'addIncomeBill')
  await button(page, '完成').click()
  release()
  await expect(button(page, /^支付账户/)).toContainText('现金')
  await app.skip(15 * 3600_000)
  await page.keyboard.press('Shift')
  await expect(date).toContainText('2026-03-19')

  await app.skip(22.9 * 3600_000)
  await page.reload()
  await expect(date).toContainText('2026-03-19')
  await app.skip(600_000)
  await page.getByLabel('收入金额').fill('5')
  await expect(date).toContainText('2026-03-19')
})

test("pays a bill from the counterparty's advance", async ({ app, page }) => {
  await app.store('erpSetInfo', { income_expenditure_offset_receivable_payable: 0 })
  await openEntryPage(app, 'addSpendBill')
  await page.getByLabel('支出金额').fill('50')
  await selectCategory(page, '办公费')
  const charge = page.getByRole('switch', { name: '手续费' })
  await charge.click()
  await button(page, /^支付账户/).click()
  await page.getByText('预付账户', { exact: true }).click()
  await expect(charge).toBeHidden()
  await save(page)
  await expect(app.toast).toHaveText('请选择来往单位')

  const party = { id: 7, customer_name: '恒信纸业', balance: 80, have_payee_project: 0 }
  app.answer('GetCustomerList', { RecordCount: 1, CustomerList: [party] })
  await selectCounterparty(page, '恒信纸业')
  await expect(page.getByText(/剩余可预付货款消费金额/)).toBeVisible()
  expect(app.sent('GetCustomerList').at(-1)).toMatchObject({ add_type: 'refund_pre_pay_consume' })
  // The advance's balance disappears if another account is selected.
  const choose = async (account: string) => {
    await button(page, /^支付账户/).click()
    await page.getByText(account, { exact: true }).click()
  }
  await choose('现金')
  await expect(page.getByText(/剩余可预付货款消费金额/)).toBeHidden()
  await choose('预付账户')
  app.answer('SaveExpenditure', {})
  await save(page)
  expect(await expectSaved(app, 'SaveExpenditure')).toMatchObject({ paytype_id: '-2', payee_id: '7' })
})

test('after saving, the form is empty for the next bill, and similar bills are listed', async ({
  app,
  page,
}) => {
  const DuplicateBillList = [
    { id: 9, date: today, amount: 88, paytype_name: '现金', sponsor_name: '公司', detail: '' },
  ]
  app.refuse('SaveIncome', '已有相似的账单', { DuplicateRecordCount: 1, DuplicateBillList })
  await openEntryPage(app, 'addIncomeBill')
  const amount = page.getByLabel('收入金额')
  await amount.fill('88')
  await selectCategory(page, '销售收入')
  await page.getByLabel('备注').fill('门店')
  const next = button(page, '保存再记一笔')
  await next.click()
  const dialog = page.getByRole('dialog').filter({ hasText: '可能重复记账' })
  await expect(dialog).toContainText('备注: 暂无备注')
  await dialog.getByRole('button', { name: /查看/ }).click()
  await expect(app.top).toHaveAttribute('data-page', 'billDetail')
  await page.goBack()

  app.restore('SaveIncome')
  await dialog.getByRole('button', { name: '仍然保存' }).click()
  await expect(app.toast).toHaveText('添加账单成功')
  const [first, second] = app.sent('SaveIncome')
  expect(second).toEqual({ ...first, is_duplicate_bill_judgment: '0' })
  await expect(dialog).toBeHidden()

  await expect(amount).toHaveValue('')
  await expect(amount).toBeFocused()
  await expect(page.getByLabel('备注')).toHaveValue('')
  await amount.fill('5')
  await selectCategory(page, '销售收入')
  await next.click()
  await expect(app.toast).toHaveText('支付账户不能为空')
})

test('a save is booked once even if its reply is lost', async ({ app, page }) => {
  await openEntryPage(app, 'addSpendBill')
  await page.getByLabel('支出金额').fill('36.6')
  await selectCategory(page, '办公费')
  const total = async () => (await app.ask('FinanceService', 'GetExpenditureList')).RecordCount
  const before = await total()
  const lose = async () => {
    app.lose('SaveExpenditure')
    await save(page)
    await expect(app.toast).toHaveText('网络连接失败,请检查网络')
    app.restore('SaveExpenditure')
  }

  await lose()
  await save(page)
  await expect(app.toast).toHaveText('添加账单成功')
  expect(await total()).toBe(before + 1)

  // Values that were changed since are saved as another bill.
  await openEntryPage(app, 'addSpendBill')
  await page.getByLabel('支出金额').fill('36.6')
  await selectCategory(page, '工资')
  await lose()
  await page.getByLabel('支出金额').fill('36.7')
  await save(page)
  await expect(app.toast).toHaveText('刚才的操作其实已经成功,请返回核对')
  expect(await total()).toBe(before + 2)
})

test('Back closes the number keys first, then the form', async ({ app, page }) => {
  await app.open('index')
  await button(page, '快速记账').click()
  await button(page, '收入记账').click()
  await button(page, '5').click()
  await page.goBack()
  await expect(page.getByRole('group', { name: '数字键盘' })).toBeHidden()
  const amount = page.getByLabel('收入金额')
  await expect(amount).toHaveValue('5')

  // A tap into the amount puts the cursor at its end.
  await amount.fill('1755.3')
  await amount.blur()
  await amount.click({ position: { x: 30, y: 20 } })
  await button(page, '删除').click()
  await expect(amount).toHaveValue('1755.')
  await page.goBack()
  await page.goBack()
  await expect(app.top).toHaveAttribute('data-page', 'index')
})

test('the form stays in place when its empty amount loses the focus', async ({ app, page }) => {
  await app.open('addIncomeBill')
  await expect(button(page, '完成')).toBeVisible()
  const category = page.getByRole('radio', { name: '销售收入' })
  const before = await category.boundingBox()
  await button(page, '完成').click()
  expect(await category.boundingBox()).toEqual(before)
})

test('a finger that scrolls closes the number keys, but not a mouse while the user types', async ({
  app,
  page,
}) => {
  await app.open('addIncomeBill')
  await button(page, '5').click()
  const amount = page.getByLabel('收入金额')
  await amount.hover()
  await page.mouse.wheel(0, 200)
  await page.keyboard.type('6')
  await expect(amount).toHaveValue('56')
  await amount.dispatchEvent('touchmove')
  await expect(page.getByRole('group', { name: '数字键盘' })).toBeHidden()
})

test('edits, corrects and copies a bill', async ({ app, page }) => {
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { status: 3, pageSize: 100 })
  const { id } = IncomeList.find((bill: any) => bill.charge_amount > 0 && bill.category_name === '销售收入')
  const info = async () => (await app.ask('FinanceService', 'GetIncomeInfo', { incomeId: id })).IncomeInfo
  const before = await info()

  await openEntryPage(app, 'addIncomeBill', { id })
  await expect(page.getByLabel('收入金额')).toHaveValue(`${before.money}`)
  await expect(page.getByLabel('手续费金额')).toHaveValue(`${before.charge_amount}`)
  await page.getByRole('switch', { name: '手续费' }).click()
  await save(page)
  expect(await expectSaved(app, 'SaveIncome', '更新账单成功')).toMatchObject({ incomeId: `${id}` })
  expect(await info()).toMatchObject({
    ...Object.fromEntries(
      ['money', 'date', 'category_id', 'paytype_id', 'payee_id', 'sponsor_id', 'detail', 'answers'].map(
        (name) => [name, before[name]],
      ),
    ),
    charge_amount: '0.00',
  })

  await openEntryPage(app, 'addIncomeBill', { id, correction: 1 })
  await button(page, /^收入分类/).click()
  await expect(app.toast).toHaveText('更正功能不能修改分类信息')
  await page.getByLabel('收入金额').fill('7')
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  expect(await info()).toMatchObject({ money: '7.00', category_id: before.category_id })

  // The copy needs another customer if this one was disabled.
  await app.ask('CustomerService', 'SaveCustomer', { customerId: before.payee_id, status: 2 })
  await openEntryPage(app, 'addIncomeBill', { id, copy: 1 })
  await expect(page.getByLabel('收入金额')).toHaveValue('7.00')
  await save(page)
  const copy = { incomeId: '0', money: '7.00', payee_id: '0', payee_name: '' }
  expect(await expectSaved(app, 'SaveIncome', '更新账单成功')).toMatchObject(copy)
  const { RecordCount } = await app.ask('FinanceService', 'GetIncomeList', { start_amount: 7, end_amount: 7 })
  expect(RecordCount).toBe(2)
})

/** Enters receivables of 500 yuan. Returns a function that reads what the customers still owe, in yuan. */
async function enterReceivables(app: App, customers: string[]) {
  const [category] = (
    await app.ask('CategoryService', 'GetCategoryList', { category_type: 'receivabletype' })
  ).CategoryList
  const findCustomer = async (keyword: string) =>
    (await app.ask('FinanceService', 'GetCustomerList', { add_type: 'receive_debt', keyword }))
      .CustomerList[0]
  for (const name of customers) {
    const { id: payee_id } = await findCustomer(name)
    const debt = { payee_id, category_id: category.category_id, amount: 500, date: today }
    await app.ask('FinanceService', 'SaveReceivable', debt)
  }
  return () => Promise.all(customers.map(async (name) => Number((await findCustomer(name)).balance)))
}

test('a receipt over two accounts settles the whole debt of a customer who was selected first', async ({
  app,
  page,
}) => {
  const readDebts = await enterReceivables(app, ['云杉咖啡'])
  await openEntryPage(app, 'addIncomeBill')
  await selectCounterparty(page, '云杉咖啡')
  await page.getByRole('radio', { name: '多账户' }).click()
  const offset = page.getByRole('switch', { name: '抵消应收款' })
  await expect(offset).not.toBeChecked()
  await button(page, /^收入合计/).click()
  for (const [account, amount] of [
    ['现金', '400'],
    ['微信', '100'],
  ] as const) {
    const card = page.getByRole('group', { name: account })
    await card.getByLabel('金额', { exact: true }).fill(amount)
    await card.getByRole('button', { name: /^分类/ }).click()
    await button(page, /利息收入/).click()
  }
  await save(page)
  await expect(offset).toBeChecked()
  await save(page)
  await expectSaved(app, 'SaveIncome')
  expect(await readDebts()).toEqual([0])
})

test('a receipt that exceeds the debts settles them only if it has the category for that', async ({
  app,
  page,
}) => {
  const readDebts = await enterReceivables(app, ['云杉咖啡'])
  await openEntryPage(app, 'addIncomeBill')
  await page.getByLabel('收入金额').fill('503')
  await selectCategory(page, '收回应收款')
  await selectCounterparty(page, '云杉咖啡')
  const offset = page.getByRole('switch', { name: '抵消应收款' })
  await expect(offset).toBeChecked()
  await selectCategory(page, '服务收入')
  await expect(offset).not.toBeChecked()
  await selectCategory(page, '收回应收款')
  await save(page)
  await expectSaved(app, 'SaveIncome')
  expect(await readDebts()).toEqual([0])
})

test('a copied receipt settles debts if the first one did, and a corrected one those of its new customer', async ({
  app,
  page,
}) => {
  const readDebts = await enterReceivables(app, ['云杉咖啡', '海棠花艺'])
  await openEntryPage(app, 'addIncomeBill')
  await page.getByLabel('收入金额').fill('100')
  await selectCategory(page, '销售收入')
  await selectCounterparty(page, '云杉咖啡')
  await save(page)
  await expectSaved(app, 'SaveIncome')
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { sort_order: 1 })
  const { id } = IncomeList[0]

  await openEntryPage(app, 'addIncomeBill', { id, copy: 1 })
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  expect(await readDebts()).toEqual([300, 500])

  await openEntryPage(app, 'addIncomeBill', { id })
  await selectCounterparty(page, '海棠花艺')
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  expect(await readDebts()).toEqual([400, 400])

  // The bill has settled nothing, so its copy for the same customer doesn't either.
  const offset = page.getByRole('switch', { name: '抵消应收款' })
  await openEntryPage(app, 'addIncomeBill')
  await page.getByLabel('收入金额').fill('80')
  await selectCategory(page, '销售收入')
  await selectCounterparty(page, '云杉咖啡')
  await offset.click()
  await save(page)
  await expectSaved(app, 'SaveIncome')
  const { IncomeList: bills } = await app.ask('FinanceService', 'GetIncomeList', { sort_order: 1 })
  await openEntryPage(app, 'addIncomeBill', { id: bills[0].id, copy: 1 })
  await expect(offset).not.toBeChecked()
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  expect(await readDebts()).toEqual([400, 400])
  await openEntryPage(app, 'addIncomeBill', { id: bills[0].id, copy: 1 })
  await selectCounterparty(page, '海棠花艺')
  await expect(offset).toBeChecked()
})

test("a stored receipt keeps the debts that it has settled, unless the user doesn't want that", async ({
  app,
  page,
}) => {
  const readDebts = await enterReceivables(app, ['云杉咖啡'])
  await openEntryPage(app, 'addIncomeBill')
  await page.getByLabel('收入金额').fill('300')
  await selectCategory(page, '销售收入')
  await selectCounterparty(page, '云杉咖啡')
  await save(page)
  await expectSaved(app, 'SaveIncome')
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { sort_order: 1 })
  const { id } = IncomeList[0]

  const offset = page.getByRole('switch', { name: '抵消应收款' })
  await openEntryPage(app, 'addIncomeBill', { id })
  await expect(offset).toBeChecked()
  await page.getByLabel('收入金额').fill('200')
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  expect(await readDebts()).toEqual([300])

  await openEntryPage(app, 'addIncomeBill', { id })
  await offset.click()
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  expect(await readDebts()).toEqual([500])
  await openEntryPage(app, 'addIncomeBill', { id })
  await expect(offset).toBeHidden()
})

test('saves pictures and files with a bill, and shows them again', async ({ app, page }) => {
  await openEntryPage(app, 'addSpendBill')
  await page.getByLabel('支出金额').fill('36')
  await selectCategory(page, '办公费')
  await button(page, /^更多/).click()
  const attach = async (control: RegExp, name: string) => {
    const chooser = page.waitForEvent('filechooser')
    await button(page, control).click()
    const pixel =
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
    const mimeType = name.endsWith('png') ? 'image/png' : 'application/pdf'
    await (await chooser).setFiles({ name, mimeType, buffer: Buffer.from(pixel, 'base64') })
  }
  await attach(/添加图片/, '小票.png')
  await attach(/文件选择/, '合同,甲方.pdf')
  await expect(page.getByText('上传成功')).toBeVisible()
  await expect(page.getByText('上传中')).toBeHidden()
  await save(page)
  await expectSaved(app, 'SaveExpenditure')

  const { ExpenditureList } = await app.ask('FinanceService', 'GetExpenditureList', { sort_order: 1 })
  const { id } = ExpenditureList[0]
  const files = async () => {
    const { ExpenditureInfo } = await app.ask('FinanceService', 'GetExpenditureInfo', { expenditureId: id })
    return ExpenditureInfo.attach_list.map(({ file_name }: { file_name: string }) => file_name)
  }
  expect(await files()).toEqual(['小票.png', '合同，甲方.pdf'])
  await app.open('addSpendBill', { id })
  await expect(button(page, '查看图片1')).toBeVisible()
  await save(page)
  await expectSaved(app, 'SaveExpenditure', '更新账单成功')
  expect(await files()).toEqual(['小票.png', '合同，甲方.pdf'])
})

test('the calculator fills in the amount, and keeps its calculation until the bill is saved', async ({
  app,
  page,
}) => {
  await app.store('caculator_top', '7 + 7')
  await openEntryPage(app, 'addIncomeBill')
  const amount = page.getByLabel('收入金额')
  const calculator = page.getByRole('region', { name: '计算器' })
  const work = async (keys: string) => {
    await button(page, '计算器').click()
    for (const key of keys) await calculator.getByRole('button', { name: key, exact: true }).click()
    await calculator.getByRole('button', { name: '保存' }).click()
    await expect(calculator).toBeHidden()
  }
  await work('20÷3')
  await expect(amount).toHaveValue('6.67')
  await work('－9')
  await expect(app.toast).toHaveText('收入不能小于0')
  await work('C1÷0')
  await expect(amount).toHaveValue('6.67')

  await button(page, '计算器').click()
  await expect(calculator.getByLabel('算式')).toHaveText('1 ÷ 0')
  await page.mouse.click(200, 100)
  await expect(calculator).toBeVisible()
  await page.goBack()
  await expect(calculator).toBeHidden()
  await expect(app.top).toHaveAttribute('data-page', 'addIncomeBill')
})

test("a bill that couldn't be loaded can't be saved", async ({ app, page }) => {
  await openEntryPage(app, 'addSpendBill', { id: 1 })
  await expect(page.getByText('数据不存在或已被删除')).toBeVisible()
  await expect(button(page, '保存')).toBeHidden()
})

const debt = {
  amount: 500,
  amount_balance: 300,
  date: '2026-02-01',
  remark: '二月货款',
  project_id: 0,
  project_name: '',
  payee_id: 7,
  payee_name: '云杉咖啡',
  attach_list: [
    { attach_id: 5, file_name: 'a.png', file_path: '/files/a.png', file_size: 3, file_ext: 'png' },
  ],
  attribute_list: [{ field_title: '收据编号', field_value: '77' }],
}

test('converts a receivable to an income, less the written-off part', async ({ app, page }) => {
  app.answer('GetReceivableInfo', { ReceivableInfo: debt })
  app.answer('SaveIncome', {})
  const link = { bill_type: 0, declare_id: 40, relation_type: 1 }
  await openEntryPage(app, 'addIncomeBill', {
    ...link,
    bill_money: 500,
    bill_payee_id: 7,
    bill_payee_name: '云杉咖啡',
  })
  await expect(page.getByLabel('收入金额')).toHaveValue('300')
  await expect(page.getByLabel('收据编号')).toHaveValue('77')
  await expect(button(page, '账单日期 2026-02-01')).toContainText('原单日期')
  await page.getByText('云杉咖啡').click()
  await button(page, /^关联项目/).click()
  await expect(app.top).toHaveAttribute('data-page', 'commonSelectProject')
  await page.goBack()

  await button(page, /^坏账/).click()
  const dialog = page.getByRole('dialog').filter({ hasText: '坏账金额' })
  await dialog.getByLabel('金额').fill('301')
  await dialog.getByRole('button', { name: '确认' }).click()
  await expect(app.toast).toHaveText('坏账金额不能大于实收金额')
  await dialog.getByLabel('金额').fill('80')
  await dialog.getByRole('button', { name: '确认' }).click()
  await expect(button(page, /^坏账/)).toContainText('本次实收: 220元, 坏账金额: 80 元')
  await selectCategory(page, '销售收入')
  await save(page)
  expect(await expectSaved(app, 'SaveIncome')).toMatchObject({
    relation_id: '40',
    relation_type: '1',
    money: '300',
    bad_amount: '80',
    income_date: '2026-02-01',
    attach_id: '0',
    attach_filepath: '/files/a.png',
  })
  expect(await app.stored('sync_receivable')).toBe(1)
})

test("a copy of a bill that settled a debt isn't linked to the debt", async ({ app, page }) => {
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { status: 3 })
  const { id } = IncomeList[0]
  const { IncomeInfo } = await app.ask('FinanceService', 'GetIncomeInfo', { incomeId: id })
  app.answer('GetIncomeInfo', { IncomeInfo: { ...IncomeInfo, relation_type: 1, relation_id: 40 } })
  for (const [copy, address] of [
    ['', /commonSelectPayType$/],
    ['1', /show_other=1$/],
  ] as const) {
    await openEntryPage(app, 'addIncomeBill', { id, copy })
    await button(page, /^支付账户/).click()
    await expect(page).toHaveURL(address)
  }
})

test('petty cash pays an expense claim up to its balance', async ({ app, page }) => {
  const claim = { ...debt, money: 300, detail: '出差', petty_cash_amount: 500, payee_project_id: 4 }
  const filed = { category_id: 12, category_name: '差旅费', category_id2: 13, category_name2: '住宿' }
  app.answer('GetReimbursementInfo', {
    reimbursementInfo: { ...claim, ...filed, payee_project_name: '城东店' },
  })
  app.answer('SaveExpenditure', {})
  await openEntryPage(
    app,
    'addSpendBill',
    { bill_type: 1, declare_id: 41, relation_type: 2 },
    { is_petty_cash_offset: 1 },
  )
  const account = button(page, /^支付账户/)
  await account.click()
  await expect(app.toast).toHaveText('备用金账户不可编辑')
  const pettyCash = page.getByRole('switch', { name: '备用金抵扣' })
  await pettyCash.click()
  await expect(account).toContainText('请选择')
  await pettyCash.click()
  await expect(account).toContainText('备用金账户')

  // Other pickers don't clear the sub-unit.
  await button(page, /^经手人/).click()
  await button(page, /公司/).click()
  await expect(page.getByText('城东店')).toBeVisible()
  // If another user has used the petty cash meanwhile, the user has to decide again.
  app.refuse('SaveExpenditure', '金额不能大于备用金余额120.00', { petty_cash_amount: 120 })
  await save(page)
  await expect(page.getByText('备用金余额: 120')).toBeVisible()
  await expect(pettyCash).not.toBeChecked()
  await expect(account).toContainText('请选择')
  app.answer('SaveExpenditure', {})
  await account.click()
  await button(page, /^现金/).click()
  await pettyCash.click()
  await save(page)
  const last = await expectSaved(app, 'SaveExpenditure')
  expect(app.sent('SaveExpenditure')).toMatchObject([
    { paytype_id: '-3', petty_cash_amount: '300' },
    { paytype_name: '现金', petty_cash_amount: '120' },
  ])
  expect(last).toMatchObject({
    relation_id: '41',
    relation_type: '2',
    is_petty_cash_offset: '1',
    category_name2: '住宿',
    payee_project_id: '4',
  })
})

test('an expense paid by petty cash keeps that payment when it is edited', async ({ app, page }) => {
  const bill = { money: '80.00', category_id: 3, category_name: '差旅费', paytype_id: -3, sponsor_id: 6 }
  const names = { paytype_name: '备用金账户', sponsor_name: '公司', detail: '', tags: '', attach_list: [] }
  const paid = { relation_type: 2, expenditure_date: today, petty_cash_list: [{ money: 80 }] }
  app.answer('GetExpenditureInfo', { ExpenditureInfo: { ...bill, ...names, ...paid } })
  app.answer('SaveExpenditure', {})
  await openEntryPage(app, 'addSpendBill', { id: 12 })
  // The form still shows what petty cash has paid, even if none is left.
  app.refuse('SaveExpenditure', '金额不能大于备用金余额95.00', { petty_cash_amount: 95 })
  await save(page)
  await expect(app.toast).toHaveText('金额不能大于备用金余额95.00')
  await expect(page.getByText('备用金已抵扣: 80')).toBeVisible()
  await expect(page.getByRole('switch', { name: '备用金抵扣' })).toBeChecked()
  app.answer('SaveExpenditure', {})
  await save(page)
  const sent = await expectSaved(app, 'SaveExpenditure', '更新账单成功')
  expect(sent).toMatchObject({ expenditureId: '12', paytype_id: '-3', is_petty_cash_offset: '1' })
  expect(sent).not.toHaveProperty('relation_id')
})

test('splits an income over two accounts', async ({ app, page }) => {
  await openEntryPage(app, 'addIncomeBill')
  await page.getByRole('radio', { name: '多账户' }).click()
  await save(page)
  await expect(app.toast).toHaveText('请选择收款账户')

  await button(page, /^收入合计/).click()
  const fill = async (account: string, amount: string, category: string) => {
    const card = page.getByRole('group', { name: account })
    await card.getByLabel('金额', { exact: true }).fill(amount)
    await card.getByRole('button', { name: /^分类/ }).click()
    await button(page, new RegExp(category)).click()
  }
  await fill('现金', '100.10', '销售收入')
  await fill('微信', '50.05', '利息收入')
  await save(page)
  await expect(button(page, /^收入合计/)).toContainText('150.15')
  // When the split is opened again, it is unchanged.
  await button(page, /^收入合计/).click()
  await expect(page.getByRole('group', { name: '微信' }).getByLabel('金额', { exact: true })).toHaveValue(
    '50.05',
  )
  await save(page)
  await save(page)
  const bill = await expectSaved(app, 'SaveIncome')
  expect(bill).toMatchObject({
    money: '150.15',
    category_id: '0',
    category_name: '多类别',
    category_name2: '',
  })
  for (const absent of ['paytype_id', 'charge_amount', 'incomeId']) expect(bill).not.toHaveProperty(absent)
  expect(JSON.parse(bill.paytype_list!)).toMatchObject([
    { paytype_name: '现金', money: '100.1', category_name: '销售收入' },
    { paytype_name: '微信', money: '50.05', category_name: '利息收入', charge_amount: 0.19 },
  ])

  // An edited bill keeps its accounts. A copy needs a new one.
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { start_amount: 150.15 })
  const { id } = IncomeList.find((bill: any) => bill.category_name === '多类别')
  await app.open('addIncomeBill', { id })
  await button(page, /^支付账户/).click()
  await expect(app.toast).toHaveText('多账户不可编辑支付账户')
  await page.getByLabel('备注').fill('周末')
  await save(page)
  await expectSaved(app, 'SaveIncome', '更新账单成功')
  await app.open('addIncomeBill', { id, copy: 1 })
  await save(page)
  await expect(app.toast).toHaveText('收入分类不能为空')
})

test('splits an expense over periods and opens its instalments', async ({ app, page }) => {
  await openEntryPage(app, 'addSpendBill')
  await page.getByRole('radio', { name: '分期分摊' }).click()
  await page.getByLabel('支出金额').fill('1200')
  await selectCategory(page, '房租水电')
  await button(page, /^分摊周期/).click()
  await button(page, '季度').click()
  await page.getByLabel('分摊期数').fill('4')
  await button(page, '预览分摊').click()
  await expect(app.top).toHaveAttribute('data-page', 'spendDividePeriodDetail')
  expect(await app.stored('divideBaseData')).toMatchObject({
    dividePeriodValue: 3,
    dividePeriodName: '季度',
    dividePeriodNum: '4',
    money: '1200',
    expenditure_date: today,
    category_name: '房租水电',
    paytype_name: '现金',
    tags: '',
    attributeFormData: [],
  })
})

test('a bill has up to three tags, and new tags can be added', async ({ app, page }) => {
  await openEntryPage(app, 'addIncomeBill')
  await page.getByLabel('收入金额').fill('30')
  await selectCategory(page, '销售收入')
  await button(page, /^更多/).click()
  await button(page, /^账单标签/).click()
  const tag = (name: string) => page.getByRole('checkbox', { name })
  await tag('活动季').click()
  await button(page, '添加标签').click()
  await button(page, '新增').click()
  await page.getByLabel('名 称').fill('加急')
  await save(page)
  await app.skip()
  await button(page, '返回').click()

  await button(page, /^账单标签/).click()
  for (const name of ['加急', '重点客户', '待补票据']) await tag(name).click()
  await expect(app.toast).toHaveText('最多只能选择3个信息')
  await tag('待补票据').click()
  await button(page, '确定').click()
  await save(page)
  expect(await expectSaved(app, 'SaveIncome')).toMatchObject({ tags: '重点客户,活动季,加急' })
})

test('the short form changes only its own fields', async ({ app, page }) => {
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { status: 3, pageSize: 100 })
  const { id, charge_amount, payee_id } = IncomeList.find((bill: any) => bill.charge_amount > 0)
  await app.open('editorIncomeBill', { id })
  const amount = page.getByLabel('收入:')
  await amount.fill('0')
  await button(page, /保 存/).click()
  await expect(app.toast).toHaveText('输入金额不能为0')
  await amount.fill('90')
  await button(page, /^账单标签/).click()
  for (const tag of ['重点客户', '待补票据', '活动季'])
    await page.getByRole('checkbox', { name: tag }).setChecked(true)
  await button(page, '确定').click()
  await button(page, /保 存/).click()
  await expect(app.toast).toHaveText('更新账单成功')
  const { IncomeInfo } = await app.ask('FinanceService', 'GetIncomeInfo', { incomeId: id })
  expect(IncomeInfo).toMatchObject({
    money: '90.00',
    charge_amount,
    payee_id,
    tags: '重点客户,待补票据,活动季',
  })
})

test('highlights the row of a field that fails a check', async ({ app, page }) => {
  const lastLit = () =>
    page.evaluate(
      () =>
        document
          .getAnimations()
          .map(({ effect }) => effect as KeyframeEffect)
          .findLast((effect) => effect.getKeyframes().some((frame) => frame.backgroundColor))
          ?.target!.textContent.replaceAll(/\s/g, '') ?? '',
    )
  const expectLit = async (message: string, row: RegExp) => {
    await save(page)
    await expect(app.toast).toHaveText(message)
    await expect.poll(lastLit).toMatch(row)
  }
  for (const [name, what] of [
    ['addIncomeBill', '收入'],
    ['addSpendBill', '支出'],
  ] as const) {
    await openEntryPage(app, name)
    await expectLit('输入金额不能为0', new RegExp(`^${what}金额`))
    await page.getByLabel(`${what}金额`).fill('20')
    await expectLit(`${what}分类不能为空`, /全部分类$/)
  }
  await page.getByRole('radio', { name: '多账户' }).click()
  await expectLit('请选择收款账户', /^支出合计/)

  await app.open('transferPayType')
  await expectLit('输入转账金额不能为0', /^金额/)
})
