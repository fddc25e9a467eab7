import { button, enter, expect, test, typeAmount } from '../app'
import { saveDocuments } from '../sales/documents'

test('a user who may settle sales can collect the open amount of a closed sale', async ({ app, page }) => {
  const { ids } = await saveDocuments(app, 'sales')
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'paytype' })
  const paid = { salesId: ids[0], amount: 30, paytype_id: CategoryList[0].category_id, date: '2026-03-10' }
  await app.ask('StockService', 'SalesPayment', paid)
  await app.restrictClerk({ stock_sale_list: { show: 1, view: 1, payment: 1 } })
  await app.store('UserInfo', await app.signIn('clerk'))

  await enter(app, 'erpSalesOrderDetail', { id: ids[0]!, op_type: 1 })
  const owed = page.locator('.van-cell-group', { hasText: '应收余额: 70.00元' })
  await owed.getByRole('button', { name: '查看' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'rapBillDetail')
  await button(page, '转为收入').click()
  await expect(page.getByLabel('收入金额')).toHaveValue('70.00')
  await expect(button(page, '保存再记一笔')).toHaveCount(0)
  await page.getByRole('radio', { name: '收回应收款' }).click()
  await typeAmount(page, '收入金额', '70.01')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('金额不能大于应收款余额70.00')
  await typeAmount(page, '收入金额', '50')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('添加账单成功')
  await app.skip()

  await expect(app.top).toContainText('本次核销: 50.00元')
  await button(page, '查看收入账单').click()
  await expect(app.top).toHaveAttribute('data-page', 'billDetail')
  await expect(app.top).toContainText('50.00')
  for (const name of ['编辑', '删除', '复制']) await expect(button(page, name)).toHaveCount(0)
  await button(page, '返回').click()
  await button(page, '返回').click()
  await expect(app.top).toContainText('应收余额: 20.00元')
})
