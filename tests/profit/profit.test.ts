import { type App, button, enter, expect, expectChecks, pickDay, test, typeAmount } from '../app'
import { saveDocuments, findCounterpartyId } from '../sales/documents'

/** Creates a closed sale of two keyboards at 50 yuan. */
async function sold(app: App) {
  const { ids } = await saveDocuments(app, 'sales')
  const salesId = ids[0]!
  await app.ask('StockService', 'SalesPayment', { salesId, amount: 0 })
  return { salesId }
}
const sheet = async (app: App, fields: object) =>
  (await app.ask('StockService', 'GetSalesProfitInfo', { ...fields })).SalesProfitInfo

test('the detail page of a sale opens its profit, and each figure opens its records', async ({
  app,
  page,
}) => {
  const { salesId } = await sold(app)
  await enter(app, 'erpSalesOrderDetail', { id: salesId, op_type: 1 })
  await button(page, '更多').click()
  await button(page, '成本利润核算').click()
  await expect(app.top).toContainText('总收入(100.00)')
  const basis = page.getByRole('switch', { name: '含税' })
  app.refuse('SaveSalesProfit', '单据已封账')
  await basis.click()
  await expect(app.toast).toHaveText('单据已封账')
  await expect(basis).toBeChecked()
  app.restore('SaveSalesProfit')
  await basis.click()
  await expect(app.top).not.toContainText('税额')
  expect(await sheet(app, { salesId })).toMatchObject({ profit_include_tax: 2 })

  await button(page, /采购成本/)
    .first()
    .click()
  await app.top.getByText('静音键盘').click()
  await page.getByLabel('采购价', { exact: true }).fill('0')
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('采购价必须大于0')
  await page.getByLabel('采购价', { exact: true }).fill('20')
  await button(page, '确定').click()
  await expect(app.top).toContainText('采购合计: 40')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  await app.skip()
  await expect(app.top).toContainText('总支出(40.00)')
})

test('added and removed links stay while a linked record is open, and are saved together', async ({
  app,
  page,
}) => {
  const { salesId } = await sold(app)
  const payee_id = await findCounterpartyId(app, '晨光文具店')
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'payabletype',
  })
  const common = { payee_id, category_id: CategoryList[0].category_id, date: '2026-03-10' }
  const owed = [3, 2, 1].map((amount) => ({ ...common, amount }))
  const [stored, ...others] = await Promise.all(
    owed.map((debt) => app.ask('FinanceService', 'SavePayable', debt)),
  )
  const relation_data = [{ relation_id: stored.id }]
  await app.ask('StockService', 'SaveSalesRelation', { salesId, relation_type: 3, relation_data })
  await enter(app, 'commonProfitsOtherCost', { salesId, op_type: 3 })
  const rows = app.top.locator('.list-item')
  await expect(rows).toHaveCount(1)
  await button(page, '删除').click()
  for (const amount of ['2.00', '1.00', '2.00']) {
    await button(page, '+ 关联应付款').click()
    await app.top.getByText(`应付总额 : ${amount}`).click()
  }
  await expect(app.top).toContainText('共2条')
  await rows.first().click()
  await expect(app.top).toHaveAttribute('aria-label', '应付款详情')
  await app.store('sync_pay', 1)
  await page.goBack()
  await expect(app.top).toContainText('共2条')
  await button(page, '保 存').click()
  await expect(app.toast).toHaveText('成功')
  const saved = await app.ask('StockService', 'GetSalesRelation', { salesId, relation_type: 3 })
  const ids = saved.SalesRelationList.map(({ relation_id }: { relation_id: number }) => relation_id)
  expect(ids).toEqual(others.map(({ id }: { id: number }) => id))
})

test('a commission is entered as an amount or a rate, and one save includes both tabs', async ({
  app,
  page,
}) => {
  const { salesId } = await sold(app)
  await enter(app, 'erpSalesCommission', { salesId, op_type: 1 })
  await app.top.getByText('静音键盘').click()
  await page.getByLabel('提成比率').fill('8')
  await expect(page.getByLabel('销售提成金额')).toHaveValue('8')
  await page.getByLabel('销售提成金额').fill('333')
  await page.getByLabel('安装费比率').click()
  await expect(page.getByLabel('销售提成金额')).toHaveValue('100')
  await expect(page.getByLabel('提成比率')).toHaveValue('100')
  await page.getByLabel('提成比率').fill('12.5')
  await button(page, /^销售员/).click()
  await app.top.getByText('江晚').click()
  await expect(app.top).toContainText('江晚')
  await button(page, '保存').click()
  await app.skip()
  await expect(app.top).toContainText('销售提成金额 :12.5')

  await page.getByRole('tab', { name: '其他提成' }).click()
  await button(page, '添加提成').click()
  await expectChecks(app, page, '保 存', [
    ['输入金额不能为0', () => typeAmount(page, '金额', '30')],
    ['提交日期不能为空', () => pickDay(page, '日期')],
    [
      '请选择提成分类',
      async () => {
        await button(page, /^提成分类/).click()
        await page.getByRole('button', { name: '销售提成' }).click()
      },
    ],
    [
      '请选择经手人',
      async () => {
        await button(page, /^经手人/).click()
        await app.top.getByText('公司').click()
      },
    ],
    [
      '请选择员工',
      async () => {
        await button(page, /^员工/).click()
        await app.top.getByText('江晚').click()
      },
    ],
  ])
  await button(page, '保 存').click()
  await expect(app.top).toContainText('总共条数 1')
  await page.getByRole('tab', { name: '自动结算提成' }).click()
  await page.getByRole('tab', { name: '其他提成' }).click()
  await expect(app.top).toContainText('总共条数 1')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(await sheet(app, { salesId })).toMatchObject({ sales_commission_amount: '42.50' })
})

test('commissions that another user has added meanwhile are shown and can be changed', async ({
  app,
  page,
}) => {
  const { salesId } = await sold(app)
  await enter(app, 'erpSalesCommission', { salesId, op_type: 1 })
  await expect(app.top).toContainText('静音键盘')
  const { EmployeeList } = await app.ask('EmployeeService', 'GetEmployeeList', { pageSize: 1 })
  const given = { employee_id: EmployeeList[0].id, amount: 5, date: '2026-03-18', category_name: '其他' }
  await app.ask('StockService', 'SaveSalesOtherCommission', { salesId, commission_data: [given, given] })
  await page.getByRole('tab', { name: '其他提成' }).click()
  await expect(app.top).toContainText('总共条数 2')
  await button(page, '删除').first().click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(await sheet(app, { salesId })).toMatchObject({ sales_commission_amount: '5.00' })
})
