import { expect, test } from '../app'

test('the picker returns the counterparty, and its balance if the page below needs it', async ({
  app,
  page,
}) => {
  await app.open('commonSelectCustomer', { comeType: 3, add_type: 'refund_pre_receive' })
  await page.getByRole('link', { name: '晨光文具店' }).click()
  await expect(app.toast).toHaveText('剩余金额为0')
  await expect(app.top).toHaveAttribute('data-page', 'commonSelectCustomer')

  const row = {
    id: 5,
    customer_name: '晨光文具店',
    balance: '120.50',
    balance_toaudit: '8.00',
    have_payee_project: 0,
  }
  app.answer('GetCustomerList', { RecordCount: 1, CustomerList: [row] })
  await app.open('commonSelectCustomer', { comeType: 1, add_type: 'receive_debt' })
  await expect(page.getByText('应收款余额 : 120.50')).toBeVisible()
  await expect(page.getByText('待审核金额 : 8.00')).toBeVisible()
  await page.getByRole('link', { name: '晨光文具店' }).click()
  await expect(app.top).toHaveAttribute('data-page', 'checkReceivablePay')
  expect(new URL(page.url()).search).toBe(
    `?${new URLSearchParams({ comeType: '1', payee_id: '5', payee_name: '晨光文具店' })}`,
  )
})

test('the picker starts with suppliers only, if the company has set that', async ({ app, page }) => {
  await app.store('vip_info', { payee_selector_type: 2 })
  await app.open('commonSelectCustomer', { comeType: 0, default_type: 2 })
  await expect(page.getByRole('button', { name: '供应商' })).toBeVisible()
  await expect(page.getByRole('link', { name: '恒信纸业' })).toBeVisible()
  await expect(page.getByRole('link', { name: '晨光文具店' })).toBeHidden()

  await page.getByPlaceholder('请输入搜索关键词').fill('物流')
  await page.getByRole('button', { name: '搜索' }).click()
  await expect(page.getByRole('link')).toHaveCount(1)

  await page.getByRole('button', { name: '供应商' }).click()
  await page.getByRole('option', { name: '全部标签' }).click()
  await expect.poll(() => app.sent('GetCustomerList').length).toBe(3)

  const [first, search, all] = app.sent('GetCustomerList')
  expect(first).toMatchObject({ default_customer_type: '供应商' })
  expect(search!.default_customer_type).toBeUndefined()
  expect(Number(search!.customer_type)).toBeGreaterThan(0)
  expect(all).not.toHaveProperty('customer_type')
})

test("requests the first page by the tag's name and further pages by its id", async ({ app, page }) => {
  await app.store('vip_info', { payee_selector_type: 2 })
  app.answer('GetCustomerList', ({ pageIndex }) => ({
    RecordCount: 21,
    CustomerList: Array.from({ length: pageIndex === '1' ? 20 : 1 }, (_, place) => ({
      id: Number(pageIndex) * 100 + place,
      customer_name: `供应商 ${pageIndex}-${place + 1}`,
    })),
  }))
  await app.open('commonSelectCustomer', { comeType: 0, default_type: 2 })
  await expect(page.getByRole('button', { name: '供应商' })).toBeVisible()
  await page.getByText('供应商 1-20').scrollIntoViewIfNeeded()
  await expect(page.getByText('供应商 2-1')).toBeVisible()
  const [, further] = app.sent('GetCustomerList')
  expect(Number(further!.customer_type)).toBeGreaterThan(0)
  expect(further).not.toHaveProperty('default_customer_type')
})
