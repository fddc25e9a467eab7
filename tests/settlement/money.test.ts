import { button, enter, expect, expectChecks, pickDay, test, today } from '../app'
import { createDebt } from '../receivables/debts'

test('settles several debts with one receipt, and empties the form for the next one @remote', async ({
  app,
  page,
}) => {
  const ids: number[] = []
  for (const amount of [50, 30, 20]) ids.push((await createDebt(app, 'Receivable', amount)).id)

  await enter(app, 'addReceiveDebtBill')
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('输入金额不能为0')
  await button(page, /^来往单位/).click()
  await app.top.getByText('晨光文具店').click()
  await expect(app.top.getByText('100 (元)')).toBeVisible()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('收款项不能为空')
  const boxes = page.getByLabel('本次核销', { exact: true })
  await page.getByLabel('自动核销总额').fill('130')
  await expect(page.getByLabel('自动核销总额')).toHaveValue('100')
  await page.getByLabel('自动核销总额').fill('60')
  expect(await boxes.evaluateAll((all) => all.map((box) => (box as HTMLInputElement).value))).toEqual([
    '50',
    '10',
    '0',
  ])
  await boxes.nth(1).fill('31')
  await expect(boxes.nth(1)).toHaveValue('30')
  await boxes.nth(1).fill('12.5')
  await button(page, '保存').click()

  await expect(button(page, '来往单位 晨光文具店(核销金额:62.5元)')).toBeVisible()
  await expectChecks(app, page, '保存提交', [
    ['账单日期不能为空', () => pickDay(page, '账单日期')],
    ['收入分类不能为空', () => page.getByRole('radio', { name: '收回应收款' }).click()],
  ])
  await button(page, '保存再记').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('ReceiveDebt')).toMatchObject([
    {
      cancellation_ids: ids.join(),
      cancellation_amount: '50,12.5,0',
      money: '62.5',
      amount: '62.5',
      income_date: today,
      paytype_name: '现金',
    },
  ])
  await expect(button(page, '来往单位 请选择来往单位')).toBeVisible()
  await expect(app.top.getByText('0.00 元')).toBeVisible()
  const { CustomerList } = await app.ask('FinanceService', 'GetReceivableCustomerList')
  expect(CustomerList).toMatchObject([{ final_balance: '37.50' }])
})

test('a payment for one counterparty returns to the updated list of its debts', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Payable', 500, { party: '恒信纸业' })
  await enter(app, 'payBillList', { payee_id, payee_name })
  await button(page, '偿还应付款').click()
  await button(page, '全部核销').click()
  await button(page, '下一步').click()
  await app.skip(600)
  await expect(button(page, '来往单位 恒信纸业(核销金额:500元)')).toBeVisible()
  await button(page, /^来往单位/).click()
  await page.getByLabel('本次核销', { exact: true }).fill('200')
  await button(page, '保存').click()
  await expect(app.top.getByText('200 元')).toBeVisible()

  await pickDay(page, '账单日期')
  await page.getByRole('radio', { name: '偿还应付款' }).click()
  await page.getByRole('switch', { name: '手续费' }).click()
  await page.getByLabel('手续费金额').fill('2')
  await button(page, '保存提交').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('PayDebt')).toMatchObject([{ money: '200', charge_amount: '2', payee_id: `${payee_id}` }])
  await app.skip()
  await expect(app.top.getByText('应付剩余 : 300.00')).toBeVisible()
  await page.getByText('已付款明细').click()
  await app.top.getByRole('link').click()
  await expect(app.top.getByText('本次核销: 200.00元')).toBeVisible()
})

test('an approved bill settles open debts up to its amount', async ({ app, page }) => {
  const { id, payee_id } = await createDebt(app, 'Receivable', 500)
  await createDebt(app, 'Receivable', 40)
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { status: 3 })
  const { id: incomeId } = IncomeList[0]
  await app.ask('FinanceService', 'SaveIncome', { incomeId, payee_id, money: 120 })
  await app.open('billDetail', { id: incomeId, bill_type: 0 })
  await button(page, '收回应收款').click()
  await expect(app.top.getByText('可核销金额')).toBeVisible()
  await page.getByLabel('本次核销', { exact: true }).first().fill('130')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('核销列表项总额不能大于可核销总额')
  await button(page, '全部').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('操作账单成功')
  expect(app.sent('ReceiveDebtByIncome')).toMatchObject([
    { income_id: `${incomeId}`, cancellation_ids: `${id}`, cancellation_amount: '120' },
  ])
  await expect(app.top.getByText('本次核销: 120.00元')).toBeVisible()
})
