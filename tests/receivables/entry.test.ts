import type { Page } from '@playwright/test'
import { button, enter, expect, expectChecks, pickDay, test, today, typeAmount } from '../app'
import { addGoods } from '../products/goods'
import { createDebt } from './debts'

test('enters a receivable for the selected counterparty, and empties the form for the next one', async ({
  app,
  page,
}) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', 500)
  await enter(app, 'receivableBillList', { payee_id, payee_name }, { is_date_today: 0 })
  await button(page, '添加应收款').click()
  await expectChecks(app, page, '保存', [
    ['输入金额不能为0', () => typeAmount(page, '应收款金额', '1200.5')],
    ['请选择应收款类型', () => page.getByRole('radio', { name: '服务费' }).click()],
    ['账单日期不能为空', () => pickDay(page, '账单日期')],
  ])
  // The counterparty has a credit period of 30 days.
  await expect(button(page, '账期 2026-04-17')).toBeVisible()
  await button(page, '保存再记一笔').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('SaveReceivable')).toMatchObject([
    {
      payee_id: `${payee_id}`,
      amount: '1200.5',
      category_name: '服务费',
      date: today,
      account_period: '2026-04-17',
    },
  ])
  expect(app.sent('SaveReceivable')[0]).not.toHaveProperty('receivableId')
  await expect(button(page, '来往单位 请选择来往单位')).toBeVisible()
  await expect(page.getByLabel('应收款金额')).toHaveValue('')

  // If the date is selected before the counterparty, the service fills in the due date. A removed one stays empty.
  // The credit period of another counterparty doesn't apply, but a date that the user has chosen does.
  const selectPayee = async (name = payee_name) => {
    await button(page, /^来往单位/).click()
    await page.getByRole('link', { name }).click()
  }
  const pickBillDate = () => pickDay(page, '账单日期')
  const startWithOtherPayee = async () => {
    await selectPayee('悦读书屋')
    await pickBillDate()
    await expect(button(page, '账期 2026-04-02')).toBeVisible()
  }
  const removeDueDate = () => page.getByRole('button', { name: '清除账期' }).click()
  for (const steps of [
    [pickBillDate, selectPayee],
    [selectPayee, pickBillDate, removeDueDate],
    [startWithOtherPayee, selectPayee],
    [startWithOtherPayee, () => pickDay(page, '账期'), selectPayee],
  ]) {
    await typeAmount(page, '应收款金额', '300')
    await page.getByRole('radio', { name: '服务费' }).click()
    for (const step of steps) await step()
    await button(page, '保存再记一笔').click()
    await expect(page.getByLabel('应收款金额')).toHaveValue('')
  }
  const { ReceivableList } = await app.ask('FinanceService', 'GetReceivableList', { payee_id })
  const dueDates = ReceivableList.map((row: { account_period: string }) => row.account_period)
  expect(dueDates.slice(0, 4)).toEqual(['2026-04-02', '2026-04-17', '', '2026-04-17'])

  await button(page, '返回').click()
  await expect(app.top.getByText('2900.50').first()).toBeVisible()
  await button(page, '返回').click()
})

test('a payable made from an outsourcing task keeps its counterparty and task', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Payable', 800, { party: '恒信纸业' })
  const { ids } = await addGoods(app, { 纸箱: {} })
  const { id: declare_id } = await app.ask('ProductionService', 'outsourcing_save', {
    task_id: 0,
    task_name: '纸箱印字',
    payee_id,
    planned_completion_date: today,
    product_data: [{ product_id: ids['纸箱'], unit: '个', quantity: 100, unit_price: 0.6 }],
    status: 2,
  })
  const task = { id: 0, payee_id, payee_name, have_payee_project: 0, declare_id, relation_type: 4 }
  await enter(app, 'addPayBill', task, { is_date_today: 1 })
  await expect(page.getByLabel('详细事项')).toHaveValue('[委外加工]')
  await typeAmount(page, '应付款金额', '-60')
  await page.getByRole('radio', { name: '费用' }).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('添加成功')
  const [sent] = app.sent('SavePayable')
  expect(sent).toMatchObject({ relation_id: `${declare_id}`, relation_type: '4', amount: '-60', date: today })
  expect(await app.stored('sync_out_task_detail')).toBe(1)

  const { PayableList } = await app.ask('FinanceService', 'GetPayableList', { payee_id })
  await app.open('addPayBill', { id: PayableList[0].id })
  await expect(page.getByText('编辑应付款')).toBeVisible()
  await app.top.getByText(payee_name).click()
  await expect(app.top).toHaveAttribute('data-page', 'addPayBill')
  await typeAmount(page, '应付款金额', '-70')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('添加成功')
  await app.skip()
  const changed = await app.ask('FinanceService', 'GetPayableInfo', { payableId: PayableList[0].id })
  expect(changed.PayableInfo).toMatchObject({ amount: '-70.00', relation_type: 4, remark: '[委外加工]' })
})

test('shows the instalments of a debt before it is saved', async ({ app, page }) => {
  await enter(app, 'addReceivableBill', { id: 0 }, { is_date_today: 1, project_id: 0 })
  await button(page, '完成').click()
  await page.getByRole('radio', { name: '分期' }).click()
  await expectChecks(app, page, '预览分期', [
    ['输入金额不能为0', () => typeAmount(page, '应收款金额', '9000')],
    ['请选择应收款类型', () => page.getByRole('radio', { name: '货款' }).click()],
    [
      '请选择来往单位',
      async () => {
        await button(page, /^来往单位/).click()
        await page.getByRole('link', { name: /云杉咖啡/ }).click()
      },
    ],
    ['首期账期不能为空', () => pickDay(page, '首期账期')],
    ['请选择分摊期数', () => page.getByLabel('分期期数').fill('121')],
    ['分摊期数不能大于120', () => page.getByLabel('分期期数').fill('12')],
  ])
  await page.getByRole('switch', { name: '账单日期逐期顺延' }).click()
  await button(page, '预览分期').click()
  await expect(app.top).toHaveAttribute('data-page', 'receivableDividePeriodDetail')
  expect(await app.stored('divideBaseData')).toMatchObject({
    dividePeriodValue: 1,
    dividePeriodName: '月',
    dividePeriodNum: '12',
    bill_date_chage: 1,
    money: '9000',
    category_name: '货款',
    payee_name: '云杉咖啡',
    date: today,
    account_period: today,
    attributeFormData: [],
  })
  expect(app.sent('SaveReceivable')).toEqual([])
})

/** Selects an option in the panel of a row. */
async function selectOption(page: Page, row: string, option: string) {
  await button(page, new RegExp(`^${row}`)).click()
  await button(page, option).last().click()
}

test('the four tabs share their fields', async ({ app, page }) => {
  await enter(app, 'addBill', { bill_type: 2 })
  await expectChecks(app, page, '保存收应收款', [
    ['输入金额不能为0', () => page.getByRole('tab', { name: '应付款', exact: true }).click()],
  ])
  await page.getByLabel('应付款:').fill('45')
  await page.getByLabel('详细事项').fill('补记运费')
  await expectChecks(app, page, '保存应付款', [
    ['请选择应付款类型', () => selectOption(page, '应付款类别', '费用')],
    [
      '请选择来往单位',
      async () => {
        await button(page, /^来往单位/).click()
        await page.getByRole('link', { name: /通达物流/ }).click()
      },
    ],
    ['日期不能为空', () => pickDay(page, '日期')],
  ])
  // The tabs share their values. A payment that settles nothing is rejected.
  await page.getByRole('tab', { name: '付应付款' }).click()
  await expect(button(page, '来往单位 通达物流')).toBeVisible()
  await expect(page.getByLabel('详细事项')).toHaveValue('补记运费')
  await button(page, '保存付应付款').click()
  await expect(app.toast).toHaveText('输入金额不等于核销金额')
  await page.getByRole('tab', { name: '应付款', exact: true }).click()
  await button(page, '保存应付款').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('SavePayable')).toMatchObject([
    { amount: '45', category_name: '费用', date: today, remark: '补记运费' },
  ])
})

test('the short form settles the selected debts', async ({ app, page }) => {
  const { id } = await createDebt(app, 'Receivable', 500)
  await enter(app, 'addBill', { bill_type: 2 })
  await button(page, /^来往单位/).click()
  await app.top.getByRole('link', { name: /晨光文具店/ }).click()
  await page.getByLabel('本次核销', { exact: true }).fill('120')
  await button(page, '保存').click()
  await expect(button(page, '来往单位 晨光文具店(核销金额:120元)')).toBeVisible()
  await expectChecks(app, page, '保存收应收款', [
    ['日期不能为空', () => pickDay(page, '日期')],
    ['收入项目不能为空', () => selectOption(page, '收入', '收回应收款')],
    ['支付账户不能为空', () => selectOption(page, '支付账户', '现金')],
    ['经手人不能为空', () => selectOption(page, '经 手 人', '公司')],
  ])
  await button(page, '保存收应收款').click()
  await expect(app.toast).toHaveText('添加成功')
  const { ReceivableInfo } = await app.ask('FinanceService', 'GetReceivableInfo', { receivableId: id })
  expect(ReceivableInfo.amount_balance).toBe('380.00')
})

test('correcting a debt keeps its counterparty, but can clear the sub-unit', async ({ app, page }) => {
  const { payee_id } = await createDebt(app, 'Receivable', 100)
  await app.ask('CustomerService', 'SaveProject', { payee_id, project_name: '城东店', status: 1 })
  const { ProjectList } = await app.ask('CustomerService', 'GetProjectList', { payee_id })
  const { id } = await createDebt(app, 'Receivable', 300, { payee_project_id: ProjectList[0].id })
  await enter(app, 'addReceivableBill', { id, correction: 1 })
  await app.top.getByText('城东店').click()
  await expect(app.top).toHaveAttribute('data-page', 'addReceivableBill')
  await button(page, '清除子单位').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('编辑成功')
  expect(app.sent('SaveReceivable')).toMatchObject([{ payee_id: `${payee_id}`, payee_project_id: '0' }])
})
