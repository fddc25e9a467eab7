import { button, enter, expect, test, today, typeAmount } from '../app'
import { saveDocuments } from './documents'

test('a sale is closed with money and an advance, and its page shows the open amount', async ({
  app,
  page,
}) => {
  const { ids, payee_id } = await saveDocuments(app, 'sales')
  const advance = { add_type: 'pre_receive', payee_id, amount: 50, date: '2026-03-01', paytype_id: 1 }
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  await app.ask('FinanceService', 'SavePreReceivable', {
    ...advance,
    paytype_id: CategoryList[0].category_id,
  })
  await enter(app, 'erpSalesOrderDetail', { id: ids[0]!, op_type: 1 })
  await button(page, '财务处理').click()
  await expect(app.top).toContainText('应收余额 :100.00')

  await button(page, '保存').click()
  await expect(app.toast).toHaveText('请输入金额')
  await typeAmount(page, '本次实收', '30')
  await page.getByRole('switch', { name: '抵扣预收货款' }).click()
  await expect(page.getByText('本次实收 30元,抵扣预收货款 50元，应收款 20元')).toBeVisible()
  await expect(app.top).toContainText('应收余额 :70.00')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('SalesPayment')).toMatchObject([
    {
      salesId: `${ids[0]}`,
      amount: '30',
      is_pre_amount_offset: '1',
      offset_preamount: '50',
      category_name: '销售出货',
      paytype_list: '[]',
    },
  ])
  for (const flag of ['update_purchase_list', 'sync_income_bill', 'sync_receivable', 'advance_sync'])
    expect(await app.stored(flag)).toBe(1)

  await app.skip()
  await expect(app.top).toContainText('已收金额80.00')
  await expect(app.top).toContainText('应收余额: 20.00元')
  await expect(app.top).toContainText('已成交')

  // The bill can't settle anything else.
  const bill = page.locator('.van-cell-group', { hasText: '30.00元' }).getByRole('button', { name: '查看' })
  await bill.last().click()
  await expect(app.top).toHaveAttribute('aria-label', '收入账单详情')
  await expect(button(page, '提醒')).toBeVisible()
  await expect(button(page, '收回应收款')).toHaveCount(0)
})

test('an advance that covers the whole sale hides the payment fields, unless money is paid, too @remote', async ({
  app,
  page,
}) => {
  const { ids } = await saveDocuments(app, 'sales', {}, {})
  app.answer('GetPreReceivePayBalance', { Balance: '100.00' })
  app.answer('SalesPayment', {})
  const cover = page.getByRole('switch', { name: '抵扣预收货款' })
  const amount = page.getByLabel('本次实收', { exact: true })
  const open = (salesId: number) => enter(app, 'editorSalesOrderFinance', { salesId, op_type: 1 })

  await open(ids[0]!)
  await cover.click()
  await expect(amount).toBeHidden()
  await expect(page.getByText('支付账户')).toBeHidden()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')

  await open(ids[1]!)
  await typeAmount(page, '本次实收', '40')
  await cover.click()
  await amount.fill('')
  await expect(amount).toBeVisible() // somebody is typing
  await typeAmount(page, '本次实收', '60')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('SalesPayment').map((sent) => [sent.amount, sent.is_pre_amount_offset])).toEqual([
    ['0', '1'],
    ['60', '1'],
  ])
})

test('a payment over several accounts has a handling charge for each of them', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'sales')
  await enter(app, 'editorSalesOrderFinance', { salesId: ids[0]!, op_type: 1 })
  await typeAmount(page, '本次实收', '5')
  await page.getByRole('switch', { name: '手续费' }).click()
  await page.getByRole('switch', { name: '多账户收款' }).click()
  await page.goBack()
  await expect(app.top).toContainText('选择账户并填写金额')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('请输入金额')

  await page.getByText('选择账户并填写金额').click()
  const money = page.getByLabel('金额')
  await money.nth(0).fill('60')
  await money.nth(1).fill('40')
  await page.getByRole('switch', { name: '手续费' }).first().click()
  await page.getByLabel('手续费金额').fill('1.2')
  await button(page, '保存').click()
  await expect(app.top).toContainText('100.00 元/手续费: 1.2')
  await expect(page.getByText('支付账户')).toBeHidden()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  const [sent] = app.sent('SalesPayment')
  expect(sent).toMatchObject({ amount: '100' })
  expect(sent).not.toHaveProperty('charge_amount')
  const parts = JSON.parse(sent!.paytype_list!) as { money: number; charge_amount: number }[]
  expect(parts.map((part) => [Number(part.money), Number(part.charge_amount)])).toEqual([
    [60, 1.2],
    [40, 0],
  ])
})

test('a date taken over from another record is marked until it is changed', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'sales', {}, { order_status: 0 })
  const [order, quotation] = ids as [number, number]
  const open = (salesId: number) => enter(app, 'editorSalesOrderFinance', { salesId, op_type: 1 })

  await open(order)
  await expect(button(page, /^账期/)).toContainText('2026-04-09')
  await expect(button(page, '账单日期 2026-03-10')).toContainText('原单日期')
  await button(page, '账单日期 2026-03-10').click()
  await page.locator('.van-picker-column').nth(2).getByText('18', { exact: true }).click()
  await button(page, '确认').click()
  await expect(button(page, `账单日期 ${today}`)).not.toContainText('原单日期')
  await expect(button(page, /^账期/)).toContainText('2026-04-17')
  await typeAmount(page, '本次实收', '40')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('SalesPayment')).toMatchObject([{ date: today, account_period: '2026-04-17' }])

  // A quotation becomes a sale today.
  await open(quotation)
  await expect(button(page, `账单日期 ${today}`)).toBeVisible()
})
