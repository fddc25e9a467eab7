import { button, enter, expect, test, typeAmount } from '../app'
import { saveDocuments } from '../sales/documents'

test('a purchase can be paid from an advance or from petty cash, but not from both', async ({
  app,
  page,
}) => {
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 1, pageIndex: 1 })
  const [{ id: employee_id, real_name }] = EmployeeList
  const { ids } = await saveDocuments(app, 'purchase', { employee_id })
  app.answer('GetPreReceivePayBalance', { Balance: '50.00' })
  app.answer('GetLoanList', { total_torepaid_amount: '40.00' })
  app.answer('PurchasePayment', {})
  await enter(app, 'editorPurchaseOrderFinance', { purchaseId: ids[0]!, op_type: 1 })
  await expect(page.getByText(`${real_name}备用金余额 : 40.00`)).toBeVisible()

  const advance = page.getByRole('switch', { name: '抵扣预付货款' })
  const pettyCash = page.getByRole('switch', { name: '抵扣备用金' })
  await pettyCash.click()
  await expect(app.top).toContainText('应付余额 :60.00')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('请输入金额') // a 0 has to be typed
  await typeAmount(page, '本次实付', '30')
  await expect(page.getByText('本次实付 30元,抵扣备用金 40元，应付款 30元')).toBeVisible()
  await advance.click()
  await expect(pettyCash).not.toBeChecked()
  await expect(app.top).toContainText('应付余额 :20.00')
  await advance.click()
  await expect(page.getByText('输入实付金额，剩余未支付款项将自动记入应付款账户')).toBeVisible()
  await expect(app.top).toContainText('应付余额 :70.00')
  await pettyCash.click()
  // If the balances can't be loaded again, the selection stays.
  app.refuse('PurchasePayment', '请稍后再试')
  app.fail('GetLoanList')
  await button(page, '保存').click()
  await expect.poll(() => app.sent('GetLoanList')).toHaveLength(2)
  await app.skip(0)
  await expect(pettyCash).toBeChecked()
  // If part of the balance was used meanwhile, the page shows the new balance.
  app.refuse('PurchasePayment', '金额不能大于备用金余额25.00')
  app.answer('GetLoanList', { total_torepaid_amount: '25.00' })
  await button(page, '保存').click()
  await expect(page.getByText('本次实付 30元,抵扣备用金 25元，应付款 45元')).toBeVisible()
  app.answer('PurchasePayment', {})
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  expect(app.sent('PurchasePayment').slice(1)).toMatchObject([
    { amount: '30', is_pre_amount_offset: '0', is_petty_cash_offset: '1', petty_cash_amount: '40' },
    { petty_cash_amount: '25', category_name: '采购进货' },
  ])
})

test("the refund of a return can't use an advance and has no handling charge", async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'purchase', { op_type: 2 })
  app.answer('GetPreReceivePayBalance', { Balance: '50.00' })
  await enter(app, 'editorPurchaseOrderFinance', { purchaseId: ids[0]!, op_type: 2 })
  await typeAmount(page, '本次实退', '100')
  await expect(app.top).toContainText('应退余额 :0.00')
  await expect(page.getByRole('switch', { name: /抵扣|手续费/ })).toHaveCount(0)
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作成功')
  const [sent] = app.sent('PurchasePayment')
  expect(sent).toMatchObject({ op_type: '2', amount: '100', is_petty_cash_offset: '0' })
  expect(sent).not.toHaveProperty('is_pre_amount_offset')
  expect(app.sent('GetAccountPeriod')).toMatchObject([{ account_period_type: '1' }])
})

test("several accounts together can't pay more than the purchase costs", async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'purchase')
  await enter(app, 'editorPurchaseOrderFinance', { purchaseId: ids[0]!, op_type: 1 })
  await page.getByRole('switch', { name: '多账户收款' }).click()
  await page.getByLabel('金额').first().fill('100.5')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('账户总额不能大于100')
})

test('an amount stays visible above the number keys, also in landscape and on half a screen', async ({
  app,
  page,
}) => {
  const { ids } = await saveDocuments(app, 'purchase')
  const amount = page.getByLabel('本次实付')
  const isSeen = (box: Element) => {
    const { left, bottom } = box.getBoundingClientRect()
    return document.elementFromPoint(left + 4, bottom - 4) === box
  }
  for (const [width, height, besideKeyboard = height] of [
    [412, 400],
    [800, 280],
    [800, 280, 90],
  ] as const) {
    await enter(app, 'editorPurchaseOrderFinance', { purchaseId: ids[0]!, op_type: 1 })
    await page.setViewportSize({ width, height: besideKeyboard })
    await amount.click()
    await page.setViewportSize({ width, height })
    await expect(page.getByRole('group', { name: '数字键盘' })).toBeVisible()
    await expect.poll(() => amount.evaluate(isSeen), `${width}x${height}, was ${besideKeyboard}`).toBe(true)
  }
})
