import { expect, test } from '../app'

test("a debt that another user has deleted can't be edited and isn't shown as settled", async ({
  app,
  page,
}) => {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', {})
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'receivabletype',
  })
  const { id } = await app.ask('FinanceService', 'SaveReceivable', {
    payee_id: CustomerList[0].id,
    amount: 500,
    category_id: CategoryList[0].category_id,
    date: '2026-03-01',
  })
  await app.open('rapBillDetail', { billType: 0, id })
  await expect(page.getByText('500.00').first()).toBeVisible()
  await app.ask('FinanceService', 'DeleteReceivable', { receivableId: id })
  await page.getByRole('button', { name: '编辑' }).click()
  await expect(page.getByText('该数据已被删除')).toBeVisible()
  await expect(app.top.getByRole('button', { name: /保存/ })).toHaveCount(0)
  await app.open('rapBillDetail', { billType: 0, id })
  await expect(page.getByText('该数据已删除')).toBeVisible()
  await expect(page.getByText('已处理')).toHaveCount(0)
})
